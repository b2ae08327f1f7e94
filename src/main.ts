import { createApp } from 'vue'
import App from './App.vue'
import { connectBackButton } from './platform/backButton'
import { noteForegroundReturn } from './platform/page'
import { handleMissingCode, lookForNewBuild } from './newBuild'
import { registerPages, navigateTo, reLaunch } from './platform/stack'
import { storage } from './platform/storage'
import { reportErrors } from './errors'
import { onForeground, launch } from './launch'
import { firstPage, pages, signInPage } from './pages'
import './theme.css'

declare global {
  /** Opens a page by its path. Only defined in browser tests, which set `delayPace`. */
  var openPage: typeof navigateTo | undefined
  /** The storage of this tab. Only defined in browser tests, too. */
  var tabStorage: typeof storage | undefined
}
if (globalThis.delayPace) Object.assign(globalThis, { openPage: navigateTo, tabStorage: storage })

registerPages(pages)
const app = createApp(App)
reportErrors(app)
handleMissingCode()
connectBackButton()
reLaunch(storage.get('userToken') ? firstPage : signInPage)
app.mount('#app')

launch()
onForeground()
document.addEventListener('visibilitychange', () => {
  if (document.visibilityState !== 'visible') return
  onForeground()
  noteForegroundReturn()
  lookForNewBuild()
})

import { createApp } from 'vue'
import App from './App.vue'
import { connectBackButton } from './platform/backButton'
import { showAgain } from './platform/page'
import { explainMissingCode, lookForNewBuild } from './newBuild'
import { knowPages, navigateTo, reLaunch } from './platform/stack'
import { storage } from './platform/storage'
import { reportErrors } from './errors'
import { comeToFront, launch } from './launch'
import { firstPage, pages, signInPage } from './pages'
import './theme.css'

declare global {
  /** Opens a page by its path, for browser tests: there only when they have set the pace of the delays. */
  var openPage: typeof navigateTo | undefined
  /** The same for what this tab has stored. */
  var tabStorage: typeof storage | undefined
}
if (globalThis.delayPace) Object.assign(globalThis, { openPage: navigateTo, tabStorage: storage })

knowPages(pages)
const app = createApp(App)
reportErrors(app)
explainMissingCode()
connectBackButton()
reLaunch(storage.get('userToken') ? firstPage : signInPage)
app.mount('#app')

launch()
comeToFront()
document.addEventListener('visibilitychange', () => {
  if (document.visibilityState !== 'visible') return
  comeToFront()
  showAgain()
  lookForNewBuild()
})

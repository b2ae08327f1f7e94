import { quitApplication } from '@/platform/backButton'
import { showToast } from '@/platform/dialogs'
import { usePage } from '@/platform/page'
import { after, delays } from '@/platform/timing'

/** For a page that has nothing below it: the back key never leaves it, and quits the application when pressed twice. */
export function quitOnSecondBack(): void {
  let pressed = false
  usePage().onBack(() => {
    if (pressed) quitApplication()
    else showToast('再按一次退出应用', delays.quitPress)
    pressed = true
    after(delays.quitPress, () => (pressed = false))
    return true
  })
}

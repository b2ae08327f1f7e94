import { quitApplication } from '@/platform/backButton'
import { showToast } from '@/platform/dialogs'
import { usePage } from '@/platform/page'
import { after, delays } from '@/platform/timing'

/** For the first page in the stack: pressing the back key twice quits the application. */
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

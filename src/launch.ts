import { getAction } from './common/http/interface'
import { syncAccountPeriodCache } from './common/utils/dateFormatter'
import { checkVersionCode } from './common/utils/update'
import { emit } from './platform/events'
import { connectHandset } from './platform/scanner'
import { storage } from './platform/storage'

/** Once, when the application starts. */
export function launch(): void {
  storage.set('ai-message', [])
  if (!storage.get('pdaAction')) storage.set('pdaAction', 'android.intent.action.SCANRESULT')
  if (!storage.get('pdaValue')) storage.set('pdaValue', 'value')
  connectHandset()
  if (storage.get('userToken')) getSystemNotice()
}

/** Home shows the notices; asked for at once, they tell early whether the session still holds. */
const getSystemNotice = () =>
  getAction('/sys/annountCement/getAccountBeyond', { pageSize: 2, pageNo: 1 }).catch(() => undefined)

/** At the start, and each time the application returns to the foreground. */
export function comeToFront(): void {
  emit('showMidButton', false)
  checkVersionCode()
  syncAccountPeriodCache()
}

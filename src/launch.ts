import { getAction } from './common/http/interface'
import { syncAccountPeriodCache } from './common/utils/dateFormatter'
import { checkVersionCode } from './common/utils/update'
import { emit } from './platform/events'
import { connectHandset } from './platform/scanner'
import { storage } from './platform/storage'

/** Runs once, when the application starts. */
export function launch(): void {
  storage.set('ai-message', [])
  if (!storage.get('pdaAction')) storage.set('pdaAction', 'android.intent.action.SCANRESULT')
  if (!storage.get('pdaValue')) storage.set('pdaValue', 'value')
  connectHandset()
  if (storage.get('userToken')) getSystemNotice()
}

/**
 * Checks early whether the session is still valid: if not, the request opens the sign-in page. The notices themselves
 * are ignored here, since the home page loads its own.
 */
const getSystemNotice = () =>
  getAction('/sys/annountCement/getAccountBeyond', { pageSize: 2, pageNo: 1 }).catch(() => undefined)

/** Runs at the start, and each time the application returns to the foreground. */
export function onForeground(): void {
  emit('showMidButton', false)
  checkVersionCode()
  syncAccountPeriodCache()
}

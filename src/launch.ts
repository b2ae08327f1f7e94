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
}

/** At the start, and each time the application returns to the foreground. */
export function comeToFront(): void {
  emit('showMidButton', false)
  checkVersionCode()
  syncAccountPeriodCache()
}

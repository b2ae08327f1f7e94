import type { App } from 'vue'
import { RequestFailed, SignedOut } from './common/http/interface'
import { showToast } from './platform/dialogs'

function report(error: unknown): void {
  if (error instanceof SignedOut) return
  if (error instanceof RequestFailed) return showToast(error.message)
  console.error(error)
}

/** Handles errors that no caller has caught: shows the user why a request failed, and logs all others. */
export function reportErrors(app: App): void {
  app.config.errorHandler = report
  addEventListener('unhandledrejection', (event) => {
    event.preventDefault()
    report(event.reason)
  })
}

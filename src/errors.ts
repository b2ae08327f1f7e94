import type { App } from 'vue'
import { RequestFailed, SignedOut } from './common/http/interface'
import { showToast } from './platform/dialogs'

function report(error: unknown): void {
  if (error instanceof SignedOut) return
  if (error instanceof RequestFailed) return showToast(error.message)
  console.error(error)
}

/** A call to the server that nobody caught tells the user why it failed. */
export function reportErrors(app: App): void {
  app.config.errorHandler = report
  addEventListener('unhandledrejection', (event) => {
    event.preventDefault()
    report(event.reason)
  })
}

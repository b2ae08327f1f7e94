import { createApp } from 'vue'
import { platformName } from './device'
import { withLoading } from './dialogs'
import { emitToTop, on } from './events'
import { currentPage } from './page'
import { topPage } from './stack'
import { storage } from './storage'
import { after, delays } from './timing'

/** Covers the screen until a code is scanned, chosen or typed; nothing when the user leaves. */
export async function scanWithCamera(): Promise<string | undefined> {
  const { default: CameraScanner } = await withLoading(import('./CameraScanner.vue'))
  const place = document.querySelector('#app')!.appendChild(document.createElement('div'))
  return new Promise((resolve) => {
    const layer = createApp(CameraScanner, {
      onLeave(code?: string) {
        layer.unmount()
        place.remove()
        resolve(code)
      },
    })
    layer.provide(currentPage, topPage.value!)
    layer.mount(place)
  })
}

let guarded = false

function passOn(code?: string): void {
  if (guarded) return
  guarded = true
  after(delays.scanGuard, () => (guarded = false))
  emitToTop('scanCodeByPda', { code })
}

const figureField = '[inputmode=decimal], [inputmode=numeric], [type=number]'
const shortestRetailBarcode = 8

/** A code typed into a text field is wanted there; one typed into a price or a quantity never is. */
const isScan = (field: Element, typed: string) =>
  !field.matches(':read-write') || (field.matches(figureField) && typed.length >= shortestRetailBarcode)

let typed = ''
let valueBefore = ''
let lastKey = 0

/** A handset types its code faster than any hand, and ends with Enter. */
function readKey(event: KeyboardEvent): void {
  const field = event.target as HTMLInputElement
  if (event.timeStamp - lastKey > delays.scannerKey) {
    typed = ''
    valueBefore = field.value
  }
  lastKey = event.timeStamp
  // A browser that fills a form in by itself reports keys without a name.
  if (event.key?.length === 1) typed += event.key
  if (event.key !== 'Enter' || !typed || !isScan(field, typed)) return
  event.preventDefault()
  if (field.value !== valueBefore) {
    field.value = valueBefore
    field.dispatchEvent(new Event('input', { bubbles: true }))
  }
  passOn(typed)
  typed = ''
}

let action: string | undefined
const registerAction = () => void (action = storage.get('pdaAction'))

/** Brings the scans of a handset to the page in front. */
export function connectHandset(): void {
  addEventListener('keydown', readKey)
  registerAction()
  on('scanCodeChange', registerAction)
}

/** What an Android handset broadcasts; no browser hears it, tests send it here. */
export function simulateBroadcast(sent: string, extras: Record<string, string>): void {
  if (platformName() === 'android' && sent === action) passOn(extras[storage.get<string>('pdaValue') ?? ''])
}

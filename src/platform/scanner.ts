import { createApp } from 'vue'
import { platformName } from './device'
import { withLoading } from './dialogs'
import { answer, emitToTop, on } from './events'
import { currentPage } from './page'
import { topPage } from './stack'
import { storage } from './storage'
import { after, delays } from './timing'

/** Opens the full-screen scanner. Resolves with the scanned or typed code, or undefined if the user cancels. */
export async function scanWithCamera(): Promise<string | undefined> {
  const { default: CameraScanner } = await withLoading(import('./CameraScanner.vue'))
  const container = document.querySelector('#app')!.appendChild(document.createElement('div'))
  return new Promise((resolve) => {
    const scanner = createApp(CameraScanner, {
      onLeave(code?: string) {
        if (code) lastCode = code
        scanner.unmount()
        container.remove()
        resolve(code)
      },
    })
    scanner.provide(currentPage, topPage.value!)
    scanner.mount(container)
  })
}

/** If the page in front takes no scans, as a list of partners, the bill below it tells the user that the goods are missing. */
export function sendToPage(code?: string): void {
  if (!emitToTop('scanCodeByPda', { code })) answer(topPage.value!, 'scanMissed', { code })
}

/** A number field for refunds has the text keyboard, because that has a minus, but is marked as typed by now. */
const figureField = '[data-typed], [inputmode=decimal], [inputmode=numeric], [type=number]'
/** A field that holds one code, such as a serial number: a scan replaces what stands in it. */
const codeField = '[data-code]'
/** A person can press two keys and Enter at almost the same time, but not more. */
const shortestCode = 3
/** Almost all amounts are shorter, and some keyboards insert them at once, as after handwriting. */
const shortestBarcode = 8

/** Whether typed keys are a barcode for the page. In a text field they stay as text; a number field wants none. */
const isScan = (field: Element, typed: string) =>
  !field.matches(':read-write') || (field.matches(figureField) && typed.length >= shortestCode)

const isWholeField = (field: Element, typed: string) => field.matches(codeField) && typed.length >= shortestCode

let typed = ''
let valueBefore = ''
let wasTyped = false
/** The last code from a typing scanner or the camera. A field that holds nothing else is scanned anew. */
let lastCode = ''
/** Whether Enter has ended the code. */
let ended = false
let lastKey = 0
let isKeyTold = false

/** Unless `isTyped`, a number field only shows the value again: who scans has not entered its discount once more. */
function enter(field: HTMLInputElement, value: string, isTyped = true): void {
  field.value = value
  field.dispatchEvent(new Event('input', { bubbles: true }))
  if (!isTyped) delete field.dataset.typed
  field.dispatchEvent(new Event('change', { bubbles: true }))
}

/** Begins a new code, unless the event follows the one before faster than a person types. */
function beginOrContinue({ target, timeStamp, key }: KeyboardEvent): void {
  const field = target as HTMLInputElement
  // Some scanners press Enter later. It still ends the code, or it would tap the button that has the focus, or make a
  // quantity out of a barcode. In a number field, a person may have pressed it after an amount.
  const shortest = field.matches(figureField) ? shortestBarcode : shortestCode
  const mayBeLate = key === 'Enter' && typed.length >= shortest && (isScan(field, typed) || isWholeField(field, typed))
  if (timeStamp - lastKey > (mayBeLate ? delays.second : delays.scannerKey) || (ended && key !== 'Enter')) {
    typed = ''
    ended = false
    valueBefore = field.value
    wasTyped = field.matches('[data-typed]')
  }
  lastKey = timeStamp
}

/**
 * Many Android handsets insert the code, whole or in characters, after a key without a name. Only keys tell when something
 * was typed: a busy page gets the insertions of a person all at once.
 */
function readInsertion({ inputType, data }: InputEvent): void {
  // A word that the keyboard of the phone completes has another type.
  if (!isKeyTold && inputType === 'insertText' && data) typed += data
}

/** Recognises a barcode scanner that acts as a keyboard: it types faster than a person, and ends with Enter. */
function readKey(event: KeyboardEvent): void {
  const field = event.target as HTMLInputElement
  beginOrContinue(event)
  // Autofill of the browser sends key events without `key`.
  isKeyTold = event.key?.length === 1
  // A space within a code, such as a part number, would tap the button that has the focus.
  if (event.key === ' ' && typed && !field.matches(':read-write')) event.preventDefault()
  if (isKeyTold) typed += event.key
  if (event.key !== 'Enter' || !typed) return
  // Some scanners press Enter twice. The second one would tap the button that has the focus.
  if (ended) return event.preventDefault()
  ended = true
  const isRepeated = valueBefore === lastCode
  lastCode = typed
  if (!isScan(field, typed)) {
    // In other text fields, too, a code that is scanned over the one before replaces it. Else both would become one.
    if (isWholeField(field, typed) || (isRepeated && !field.matches(figureField))) enter(field, typed)
    return
  }
  event.preventDefault()
  // What was typed before counts now, or a scan of the same goods would be added to the former quantity.
  if (field.value !== valueBefore) enter(field, valueBefore, wasTyped)
  sendToPage(typed)
}

/** The Android broadcast that reports scans. The user can change it in the settings. */
let action: string | undefined
const registerAction = () => void (action = storage.get('pdaAction'))

/** Sends codes from a barcode scanner or PDA to the page in front. */
export function connectHandset(): void {
  // Before the field itself, which may be left with Enter and would then enter the code.
  addEventListener('keydown', readKey, { capture: true })
  addEventListener('beforeinput', readInsertion)
  registerAction()
  on('scanCodeChange', registerAction)
}

/** Whether broadcasts are ignored, shortly after an accepted one. */
let ignoring = false

/** Handles the broadcast with which an Android PDA reports a scan. Browsers do not receive it; tests call this. */
export function simulateBroadcast(sent: string, extras: Record<string, string>): void {
  if (platformName() !== 'android' || sent !== action || ignoring) return
  ignoring = true
  after(delays.scanGuard, () => (ignoring = false))
  sendToPage(extras[storage.get<string>('pdaValue') ?? ''])
}

/*
 * Feeds made-up key, insertion and broadcast events to the scanner code, and checks which codes
 * are sent and what stays in the field. The stubbed addEventListener keeps the real listeners in a
 * record, from which the helpers call them with plain objects. The stamps in these objects decide
 * where a keyed code begins, while fake timers drive the guard after a broadcast. The scanner's
 * state outlives each test, so the stamps run on from one test to the next.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { emit, on } from './events'
import { connectHandset, simulateBroadcast } from './scanner'
import { storage } from './storage'

const received: { code?: string }[] = []
// Registered without a page, so it gets scans only while no page is in front: both sides of the
// comparison are then undefined.
on('scanCodeByPda', (scan: { code?: string }) => void received.push(scan))
const listeners: Record<string, (event: object) => void> = {}

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('navigator', { userAgent: 'Android' })
  vi.stubGlobal('addEventListener', (type: string, listener: () => void) => (listeners[type] = listener))
  storage.set('pdaAction', 'scan.old')
  storage.set('pdaValue', 'value')
  connectHandset()
  received.length = 0
  // Ends a pending broadcast guard, which would swallow the first broadcast of the next test.
  return () => vi.runAllTimers()
})

/** The properties of an input field that the scanner uses. */
const field = (kind: 'none' | 'text' | 'code' | 'figure', value = '') => ({
  value,
  dataset: {},
  dispatchEvent: vi.fn(),
  matches: (selector: string) =>
    selector === ':read-write' ? kind !== 'none' : kind === (selector === '[data-code]' ? 'code' : 'figure'),
})

let time = 1000
function type(target: ReturnType<typeof field>, text: string, gap: number, late = gap) {
  time += 1000
  for (const key of [...text, 'Enter']) {
    listeners.keydown({ key, target, timeStamp: (time += key === 'Enter' ? late : gap), preventDefault() {} })
    if (key !== 'Enter') target.value += key
  }
}

/** Inserts a code as Android handsets do, without telling its keys. */
const inserted =
  (partsOf: (text: string) => string[]) =>
  (target: ReturnType<typeof field>, text: string, gap: number, late = gap) => {
    time += 1000
    for (const data of partsOf(text)) {
      // This key names no single character, so the scanner takes the text from the insertion that
      // follows.
      listeners.keydown({ key: 'Unidentified', target, timeStamp: (time += gap) })
      listeners.beforeinput({ inputType: 'insertText', data, target, timeStamp: time })
      target.value += data
    }
    listeners.keydown({ key: 'Enter', target, timeStamp: (time += late), preventDefault() {} })
  }
const roads = [
  ['typed', type],
  ['inserted at once', inserted((text) => [text])],
  ['inserted in characters', inserted((text) => [...text])],
] as const

// At 90 ms each key begins a new code, so Enter finds no code to end. The 15 is fast enough, but
// its two characters are one short of a code.
test.each([
  { kind: 'none', text: 'A-01', gap: 10, scans: ['A-01'], value: 'A-01' },
  { kind: 'none', text: '6901234567892', gap: 90, scans: [], value: '6901234567892' },
  { kind: 'text', text: '6901234567892', gap: 10, scans: [], value: '6901234567892' },
  { kind: 'figure', text: '6901234567892', gap: 10, scans: ['6901234567892'], value: '' },
  { kind: 'figure', text: 'W71275', gap: 10, scans: ['W71275'], value: '' },
  { kind: 'figure', text: '12.5', gap: 90, scans: [], value: '12.5' },
  { kind: 'figure', text: '15', gap: 10, scans: [], value: '15' },
] as const)('$text typed every $gap ms into a $kind field', ({ kind, text, gap, scans, value }) => {
  const target = field(kind)
  type(target, text, gap)
  expect(received.map(({ code }) => code)).toEqual(scans)
  if (kind !== 'none') expect(target.value).toBe(value)
})

test.each(roads)('scans that are %s while the page is busy, and reach it all at once, count each', (_, scan) => {
  for (const code of ['SN1', 'SN1', 'SN2']) scan(field('none'), code, 10)
  expect(received.map(({ code }) => code)).toEqual(['SN1', 'SN1', 'SN2'])
})

test.each(roads.flatMap(([way, scan]) => [10, 70, 400].map((late) => [way, late, scan] as const)))(
  'a scan that is %s into a quantity field, with Enter after %s ms, restores the previous quantity, and enters it',
  (_, late, scan) => {
    // The field holds 126901234567892 when Enter comes, and the scanner puts the 12 back. With 13
    // characters, the code may wait for a late Enter.
    const quantity = field('figure', '12')
    scan(quantity, '6901234567892', 10, late)
    expect(received).toEqual([{ code: '6901234567892' }])
    expect(quantity.value).toBe('12')
    expect(quantity.dispatchEvent.mock.calls.map(([{ type }]) => type)).toEqual(['input', 'change'])
  },
)

test('an amount that a keyboard inserts at once, as after handwriting, is no scan', () => {
  const amount = field('figure')
  // Seven characters are one short of the eight for which a number field accepts a late Enter, so
  // after 400 ms they no longer count.
  inserted((text) => [text])(amount, '1280.50', 10, 400)
  expect(received).toEqual([])
  expect(amount.value).toBe('1280.50')
})

test.each(roads)('a code that is %s over another one replaces it, but is added to typed text', (_, scan) => {
  const text = field('text')
  for (const code of ['SN1', 'SN1', 'SN2']) scan(text, code, 10)
  expect(text.value).toBe('SN2')
  // The field now differs from the last code, SN2, so SN3 is not taken as its replacement.
  text.value += ','
  scan(text, 'SN3', 10)
  expect(text.value).toBe('SN2,SN3')
})

test.each(roads)('a code that is %s into a field for one code replaces what stands in it', (_, scan) => {
  const serial = field('code', 'ZD20001')
  for (const late of [10, 400]) {
    scan(serial, 'ZD20009', 10, late)
    expect(serial.value).toBe('ZD20009')
    // Slow keys never add up to three characters, so they stay appended, and the next round must
    // replace them too.
    type(serial, '123', 90)
    expect(serial.value).toBe('ZD20009123')
  }
})

test('an amount of which a busy page hears late is no scan', () => {
  const amount = field('figure')
  const start = (time += 1000)
  for (const data of '12.50') {
    listeners.keydown({ key: 'Unidentified', target: amount, timeStamp: (time += 150) })
    // The insertions share one late stamp, but the scanner measures only the keys, 150 ms apart,
    // and begins anew at each.
    listeners.beforeinput({ inputType: 'insertText', data, target: amount, timeStamp: start + 2000 })
    amount.value += data
  }
  listeners.keydown({ key: 'Enter', target: amount, timeStamp: (time += 150) })
  expect(received).toEqual([])
  expect(amount.value).toBe('12.50')
})

test.each([10, 70, 400])(
  'neither a space within a code nor an Enter %s ms after it taps the button in focus',
  (late) => {
    const tapped: string[] = []
    const press = (key: string, wait = 10) => {
      let isPrevented = false
      const preventDefault = () => (isPrevented = true)
      listeners.keydown({ key, target: field('none'), timeStamp: (time += wait), preventDefault })
      if (!isPrevented && [' ', 'Enter'].includes(key)) tapped.push(key)
    }
    for (const key of '0 986 49') press(key)
    // The first Enter ends the code even when late; the second is prevented because the code has
    // ended.
    for (const key of ['Enter', 'Enter']) press(key, late)
    expect(tapped).toEqual([])
    expect(received).toEqual([{ code: '0 986 49' }])
    press(' ', 1000)
    press('Enter', 1000)
    expect(tapped).toEqual([' ', 'Enter'])
  },
)

test('scans within 150 ms of an accepted one are ignored, and do not extend this time', () => {
  for (const [code, wait] of [
    ['a', 100],
    ['b', 60],
    ['c', 0],
  ] as const) {
    // The codes are sent at 0, 100 and 160 ms. Had b restarted the guard, c would be ignored too.
    simulateBroadcast('scan.old', { value: code })
    vi.advanceTimersByTime(wait)
  }
  expect(received).toEqual([{ code: 'a' }, { code: 'c' }])
})

test('a changed broadcast action applies after the event of the settings page', () => {
  storage.set('pdaAction', 'scan.new')
  // The stored action is read only on connecting and on the event, so scan.old still applies here.
  simulateBroadcast('scan.new', { value: 'early' })
  emit('scanCodeChange')
  simulateBroadcast('scan.old', { value: 'old' })
  simulateBroadcast('scan.new', { other: 'no code' })
  expect(received).toEqual([{ code: undefined }])
})

/*
 * Drives the serial number picker, and the page that renames serial numbers, against an app
 * running in the test's own process. A test stocks drills through an audited receipt, opens a
 * page, then types keywords, ticks numbers and compares the list or the choice. Where a bad
 * connection matters, globalThis.fetch is swapped by hand, which decides whether the full list or
 * a search gets its reply first. The working fetch is read after stockDrills has signed in, and
 * the replacements pass requests on to it.
 */
import SerialAdjustment from '@/pages/serial/serial.vue'
import SerialPicker from '@/pages/selectSerial/selectSerial.vue'
import type { BillEditor } from '@/features/bill/editor'
import type { GoodsBill } from '@/features/lines/definition'
import type { SerialAdjustmentLine } from '@/features/stock/serialAdjustment'
import { emitToTop } from '@/platform/events'
import { delays } from '@/platform/timing'
import { open, run, settled, signIn } from '@/testing/phone'
import { billTypes, commandCodes } from '@rules/bill/numbers'
import type { SerialNumber } from '@rules/goods/types'
import { expect, test, vi } from 'vitest'
import { nextTick, type Ref } from 'vue'
import { startSession } from '../../access/users'
import { createApp } from '../../app'
import { serialsIn } from '../../ledger/serials'
import { bill, createBusiness, line } from '../../testing'

/**
 * What the tests reach of the picker. The refs come unwrapped by nobody, so writing keywords.value
 * has the same effect as typing.
 */
interface Picker {
  keywords: Ref<string>
  serialList: Ref<SerialNumber[]>
  chosen: Ref<SerialNumber[]>
  toggle(serial: SerialNumber): void
  selectMany(command: { id: string; text: string }): void
  confirm(): Promise<void>
}

/** Signs the owner of a business in that has drills with these serial numbers. Returns the id of the goods. */
async function stockDrills(serialNumberList: Omit<SerialNumber, 'id'>[]): Promise<string> {
  const shop = createBusiness()
  const goodsId = shop.addGoods('电钻', { specialFunctionType: '2' })
  // The quantity is the number of serial numbers: four of them make a line of 4 drills at 5.
  const received = bill(shop.addPartner('甲'), [
    line(goodsId, serialNumberList.length, 5, { side: 'in', serialNumberList }),
  ])
  // The tests look for these numbers in stock, so the receipt has to be booked and not just saved.
  shop.command(shop.save(billTypes.receipt, received).id, commandCodes.audit)
  const app = createApp('')
  // Requests go straight into the app, so no server has to listen.
  const send = (url: unknown, init?: RequestInit) => app.request(String(url), init) as Promise<Response>
  await signIn(shop.call.user, startSession(shop.call.user.id), shop.id, send)
  return goodsId
}

test('serial numbers that are searched and ticked one after another are all chosen', async () => {
  const goodsId = await stockDrills(['A1', 'A2', 'B1', 'B2'].map((hmxSerialNumber1) => ({ hmxSerialNumber1 })))
  const params = { goodsId, hmxStorehouseId: '1', from: 'serial' }
  const picker = await open<Picker>('/pages/selectSerial/selectSerial', params, SerialPicker)
  const chosen = () => picker.chosen.value.map(({ hmxSerialNumber1 }) => hmxSerialNumber1)
  // Waits for the reply, because the callers take the first entry of serialList right afterwards.
  async function search(text: string) {
    picker.keywords.value = text
    await settled()
  }
  // When B2 is ticked, A1 is no longer in the list. The choice must therefore not be derived from
  // what is listed.
  for (const number of ['A1', 'B2']) {
    await search(number)
    picker.toggle(picker.serialList.value[0])
  }
  expect(chosen()).toEqual(['A1', 'B2'])
  // This lists A1 and A2. Inverting drops A1 and adds A2, while B2 is not listed and keeps its
  // tick.
  await search('A')
  picker.selectMany({ id: 'others', text: '反选' })
  expect(chosen()).toEqual(['A2', 'B2'])
  // A1 is added last but comes first in the result, so the choice does not follow the order of
  // ticking.
  picker.selectMany({ id: 'all', text: '全选' })
  expect(chosen()).toEqual(['A1', 'A2', 'B2'])
})

test('a search that was scanned without a connection holds when the list arrives, and its late reply does not replace the list', async () => {
  const goodsId = await stockDrills(['A1', 'A2', 'B1'].map((hmxSerialNumber1) => ({ hmxSerialNumber1 })))
  const { fetch } = globalThis
  globalThis.fetch = () => Promise.reject(new TypeError('Failed to fetch'))
  // Shortens the wait before the page asks again for a list that it failed to read.
  delays.askAgain = 1
  const picker = await open<Picker>('/pages/selectSerial/selectSerial', { goodsId, hmxStorehouseId: '1' }, SerialPicker)
  // The list is read again before the search gets its reply.
  let answerSearch = () => {}
  // Stays pending until answerSearch is called, which holds back the reply to the search.
  const answered = new Promise<void>((resolve) => (answerSearch = resolve))
  globalThis.fetch = async (url, init) => {
    // A request with keywords waits here, while one for the full list passes at once.
    if (String(url).includes('keywords')) await answered
    return fetch(url, init)
  }
  picker.keywords.value = 'B1'
  // The reply to the search is still held back, so B1 alone can only come from the full list,
  // filtered by the page.
  await vi.waitFor(() => expect(picker.serialList.value).toMatchObject([{ hmxSerialNumber1: 'B1' }]))
  answerSearch()
  await settled()
  // Had the late reply replaced the full list, one number would be left here instead of three.
  picker.keywords.value = ''
  await settled()
  expect(picker.serialList.value).toHaveLength(3)
})

test('serial numbers that were chosen before stay chosen if the list could not be read and another one is searched', async () => {
  const goodsId = await stockDrills(['A1', 'A2', 'B1', 'B2'].map((hmxSerialNumber1) => ({ hmxSerialNumber1 })))
  // The page gets earlier choices as ids joined by commas, without the numbers themselves.
  const serialNumberId = serialsIn(goodsId, '1')
    .slice(0, 2)
    .map(({ id }) => id)
    .join()
  const { fetch } = globalThis
  // Fails a single request: it puts the working fetch back before it throws.
  globalThis.fetch = async () => {
    globalThis.fetch = fetch
    throw new TypeError('Failed to fetch')
  }
  const params = { goodsId, hmxStorehouseId: '1', from: 'serial', serialNumberId }
  const picker = await open<Picker>('/pages/selectSerial/selectSerial', params, SerialPicker)
  picker.keywords.value = 'B1'
  await settled()
  expect(picker.serialList.value).toHaveLength(1)
  picker.toggle(picker.serialList.value[0])
  // A1 and A2 were never listed for the user, yet they have to be in the choice with their
  // numbers, ahead of B1.
  await picker.confirm()
  expect(picker.chosen.value.map(({ hmxSerialNumber1 }) => hmxSerialNumber1)).toEqual(['A1', 'A2', 'B1'])
})

test('serial numbers that are searched one after another are found, though neither the list nor the first reply has come', async () => {
  const goodsId = await stockDrills(['A1', 'B1', 'C1'].map((hmxSerialNumber1) => ({ hmxSerialNumber1 })))
  const { fetch } = globalThis
  globalThis.fetch = () => Promise.reject(new TypeError('Failed to fetch'))
  const picker = await open<Picker>('/pages/selectSerial/selectSerial', { goodsId, hmxStorehouseId: '1' }, SerialPicker)
  // Searches get through from here on, but the full list still fails, so the page cannot filter by
  // itself.
  globalThis.fetch = (url, init) =>
    String(url).includes('keywords') ? fetch(url, init) : Promise.reject(new TypeError('Failed to fetch'))
  for (const number of ['A1', 'B1']) {
    picker.keywords.value = number
    // Lets the page notice the keywords without waiting for a reply. The search for B1 thus starts
    // while the one for A1 is under way.
    await nextTick()
  }
  await settled()
  expect(picker.serialList.value).toMatchObject([{ hmxSerialNumber1: 'B1' }])

  globalThis.fetch = fetch
  picker.keywords.value = ''
  // With the connection back, the page gets the full list by asking again, which takes an unknown
  // moment.
  await vi.waitFor(() => expect(picker.serialList.value).toHaveLength(3))
  await settled()
})

test('a piece that gets another first number keeps its second one, also if another piece is chosen for the line', async () => {
  const pairs = [
    { hmxSerialNumber1: 'A1', hmxSerialNumber2: 'A2' },
    { hmxSerialNumber1: 'B1', hmxSerialNumber2: 'B2' },
  ]
  const id = await stockDrills(pairs)
  type Adjustment = GoodsBill & { lines: SerialAdjustmentLine[] }
  type Page = { editor: BillEditor<Adjustment>; goChooseSerial(line: SerialAdjustmentLine): Promise<void> }
  const { editor, goChooseSerial } = await open<Page>('/pages/serial/serial', {}, SerialAdjustment)
  const { bill } = editor
  bill.value.hmxStorehouseId = '1'
  const [first] = serialsIn(id, '1')
  const drill = { id, goodsName: '电钻', specialFunctionType: '2', number: 2, serialNumberList: [first] }
  // Stands in for the page on which goods are chosen, and hands over the drill with A1 as its
  // serial number.
  emitToTop('billSelectGoods', [drill])
  await settled()
  expect(bill.value.lines).toMatchObject([{ beforeSerialNumberTwo: 'A2', afterSerialNumberTwo: 'A2' }])

  const [renamed] = bill.value.lines
  // Not awaited yet: the picker has to be run and confirmed first, or the test would wait forever.
  const chosen = goChooseSerial(renamed)
  const picker = await run<Picker>(SerialPicker)
  picker.toggle(picker.serialList.value.find(({ hmxSerialNumber1 }) => hmxSerialNumber1 === 'B1')!)
  picker.confirm()
  await chosen
  // Only the first number is typed. The second must be B2, from the piece just chosen, and not A2,
  // which the line had before.
  renamed.afterSerialNumberOne = 'C1'
  await editor.confirmSave()
  await editor.onToExamine()
  await settled()
  const inStock = serialsIn(id, '1').map(({ hmxSerialNumber1, hmxSerialNumber2 }) => [
    hmxSerialNumber1,
    hmxSerialNumber2,
  ])
  // A1 is back to being untouched, since the line has moved on to the other piece.
  expect(inStock.sort()).toEqual([
    ['A1', 'A2'],
    ['C1', 'B2'],
  ])
})

/*
 * Runs the stock count page against an in-process app with a faked date, mainly to check when it
 * asks about goods that moved during the count. openShop gives a shop with stock and a signed-in
 * phone, scanned begins a count, and finish saves it and carries it through the pre-audit. Tests
 * place sales before, between or after these steps by letting hours pass. The remaining tests
 * compare counts with the books, including negative stock, the turn of the year and serial
 * numbers.
 */
import { useBill } from '@/features/bill/editor'
import { useBillGoods } from '@/features/lines/billGoods'
import type { Command } from '@/features/bill/definition'
import { newLine } from '@/features/goods/pickedLine'
import { applyColorSizes, changeLine } from '@/features/lines/billLine'
import { compareWithBooks, confirm, differenceOf, preAudit, type Count } from '@/features/stock/count'
import StockCount from '@/pages/stockManage/stockBill/billInventoryOrder.vue'
import { modal } from '@/platform/dialogs'
import { answer, emitToTop } from '@/platform/events'
import { navigateBack, topPage } from '@/platform/stack'
import { messages, open, settled, signIn } from '@/testing/phone'
import { billKinds } from '@rules/bill/kinds'
import { billTypes, commandCodes } from '@rules/bill/numbers'
import { billStatus, preAudited } from '@rules/bill/types'
import { expect, onTestFinished, test, vi } from 'vitest'
import { watch, type Component } from 'vue'
import { startSession } from '../../access/users'
import { createApp } from '../../app'
import { settings } from '../../core/settings'
import { stockOf } from '../../ledger/stock'
import { bill, createBusiness, line } from '../../testing'
import { bills } from '../bill/store'

const { count, receipt, delivery } = billTypes
type Editor = ReturnType<typeof useBill<Count>>

// The phone is where the business is.
vi.stubEnv('TZ', settings.timeZone)

/**
 * Mounted within the page, so that the tests work on the same bill and goods list as the page
 * does.
 */
const Inside = { setup: () => ({ editor: useBill<Count>(), goods: useBillGoods() }) } as Component
const openPage = (id?: string) =>
  open<{ editor: Editor; goods: ReturnType<typeof useBillGoods> }>(billKinds[count].page, { id }, StockCount, {}, [
    Inside,
    {},
  ])
const openCount = async (id?: string) => (await openPage(id)).editor

/** A shop with five nails, and its owner's phone. `later` lets an hour pass. */
async function openShop() {
  // Only Date is faked, and it stands still until later moves it. Steps with no call of later
  // between them therefore happen at the same moment.
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const shop = createBusiness()
  shop.setParameter('allow_negative_inventory', '1')
  const app = createApp('')
  const send = (url: unknown, init?: RequestInit) => app.request(String(url), init) as Promise<Response>
  await signIn(shop.call.user, startSession(shop.call.user.id), shop.id, send)

  const goodsManyNorms = [{ id: '1', unit: '个', scale: 1, retailPrice: 3, barCode: '111' }]
  const nails = shop.addGoods('钉子', { barCodes: ' 111 ', goodsWarnings: [], goodsManyNorms })
  const partner = shop.addPartner('甲')
  const consent = { negativeInventory: true }
  function trade(kind: number, number: number) {
    const lines = [line(nails, number, 5, { side: kind === receipt ? 'in' : 'out' })]
    const { id } = shop.save(kind, bill(partner, lines, { isSupplement: false }), consent)
    shop.command(id, commandCodes.audit, consent)
  }
  const later = () => vi.setSystemTime(Date.now() + 3_600_000)
  trade(receipt, 5)
  return { shop, partner, nails, trade, later }
}

/** Starts a count by scanning the nails this many times. */
async function scanned(times: number): Promise<Editor> {
  const editor = await openCount()
  editor.bill.value.hmxStorehouseId = '1'
  await settled()
  for (; times; times--) emitToTop('scanCodeByPda', { code: '111' })
  await settled()
  return editor
}

/**
 * The pre-audit comes first whatever other commands are given. They are still tried if it is
 * declined, so callers check the returned status.
 */
async function finish({ bill, confirmSave, updateOrder }: Editor, ...commands: Command<Count>[]) {
  await confirmSave()
  for (const command of [preAudit, ...commands]) await updateOrder(command)
  await settled()
  return bill.value.status
}

async function copied(editor: Editor): Promise<Editor> {
  await editor.handleCopyBill()
  await settled()
  return editor
}

/**
 * Each road returns the editor with which the test goes on. It can differ from the one passed in,
 * since opening the saved bill mounts a new page.
 */
const roads: Record<string, (editor: Editor) => Promise<Editor>> = {
  'was just begun': async (editor) => editor,
  'was saved and opened again': async (editor) => {
    await editor.confirmSave()
    return openCount(editor.bill.value.id)
  },
  'is a copy of one that was not saved': copied,
  'is a copy of one that was confirmed': async (editor) => {
    await finish(editor, confirm)
    return copied(editor)
  },
}

test.each(Object.entries(roads))(
  'a stock count that %s asks if its goods were sold since they were counted',
  async (_, take) => {
    let editor = {} as Editor
    // Declines just the question about movements during the count and leaves other dialogs
    // unanswered.
    const answer = (question: typeof modal.value) => question?.content?.includes('盘点期间') && question.answer(false)
    // With a synchronous flush, the question is answered as soon as it is set. watch returns its
    // stop function, which then runs at the end of the test.
    onTestFinished(watch(modal, answer, { flush: 'sync' }))
    // The run without a later sale is the control: it has to pass without the question.
    for (const isSold of [false, true]) {
      const { trade, later } = await openShop()
      // This sale precedes the count, so it must not raise the question in either run.
      trade(delivery, 1)
      later()
      editor = await take(await scanned(3))
      later()
      if (isSold) trade(delivery, 1)
      later()
      // Clears what saving or copying has shown, so that only the messages of finish are examined.
      messages.length = 0
      // A declined question leaves the bill saved, so it has this status exactly if goods were
      // sold after the count.
      expect((await finish(editor)) === billStatus.saved, messages.join()).toBe(isSold)
      expect(messages.join().includes('盘点期间有出入库')).toBe(isSold)
    }
    // Who counts the goods again is not asked again.
    changeLine(editor.bill.value.lines[0], { number: 2 })
    expect(await finish(editor), messages.join()).toBeGreaterThan(billStatus.saved)
  },
)

type Page = Awaited<ReturnType<typeof openPage>>
/**
 * A way of counting consists of its name, the extra fields of the goods, the line fields that move
 * one given piece, and what the user does on the page to count pieces.
 */
type Ways = [
  string,
  record: object,
  piece: (number: string) => object,
  enter: (page: Page, pieces: string[]) => unknown,
]

const serial = (hmxSerialNumber1: string) => ({ hmxSerialNumber1 })

test.each<Ways>([
  ['by scanning', {}, () => ({}), () => emitToTop('scanCodeByPda', { code: '222' })],
  [
    'by colour and size',
    { specialFunctionType: '1', specialFunctionColorId: '1,2', specialFunctionSizeId: '3' },
    (colorId) => ({ attributeOrderInfoRequest: [{ goodsId: '2', colorId, sizeId: '3', number: 1 }] }),
    ({ editor }, colors) => {
      // Each colour contributes one piece in a single size, so the total equals the number of
      // colours.
      const sizeList = [{ sizeId: '3', sizeName: 'L', useNumber: 0, number: 1 }]
      const list = colors.map((colorId) => ({ colorId, colorName: colorId, sizeList }))
      applyColorSizes(editor.bill.value.lines[0], { goodsId: '2', list, totalNumber: colors.length })
    },
  ],
  [
    'by serial number',
    { specialFunctionType: '2' },
    (number) => ({ serialNumberList: [serial(number)] }),
    async ({ editor, goods }, numbers) => {
      // This promise waits for the answer of the page it opens. Awaiting it here would block the
      // test, so it is awaited after navigateBack has delivered the numbers.
      const entered = goods.lists[0].takeSerials(editor.bill.value.lines[0])
      await settled()
      navigateBack(answer(topPage.value!, 'visibleSerialLists', numbers.map(serial)))
      await entered
    },
  ],
])(
  'a stock count in two places asks about goods that were sold between them, also if it was saved there: %s',
  async (_, record, piece, enter) => {
    const { shop, partner, later } = await openShop()
    const goodsManyNorms = [{ id: '1', unit: '个', scale: 1, retailPrice: 3, barCode: '222' }]
    const goodsId = shop.addGoods('货', { barCodes: ' 222 ', goodsWarnings: [], goodsManyNorms, ...record })
    function move(kind: number, side: 'in' | 'out', number: string) {
      const moved = line(goodsId, 1, 5, { side, ...piece(number) })
      shop.command(shop.save(kind, bill(partner, [moved], { isSupplement: false })).id, commandCodes.audit)
    }
    // Two pieces come into stock, told apart by colour or serial number where the goods have them.
    for (const number of ['1', '2']) move(receipt, 'in', number)
    later()
    const first = await openPage()
    first.editor.bill.value.hmxStorehouseId = '1'
    // The scan creates the line that the colour and serial number ways fill in afterwards.
    emitToTop('scanCodeByPda', { code: '222' })
    await settled()
    await enter(first, ['1'])
    await settled()
    await first.editor.confirmSave()
    later()
    // The sale falls after the first place was saved and before the second is counted. If adding
    // the second part renewed the time of the whole line, the sale would seem older than the count
    // and no question would come.
    move(delivery, 'out', '1')
    later()
    const second = await openPage(first.editor.bill.value.id)
    await enter(second, ['1', '2'])
    await settled()
    await finish(second.editor)
    expect(messages).toContainEqual(expect.stringContaining('盘点期间有出入库或未审核的单据，库存可能重复增减：货'))
  },
)

test('a stock count asks about goods that were sold after they were picked, but before they were in the count', async () => {
  const { shop, trade, later } = await openShop()
  const { editor, goods } = await openPage()
  editor.bill.value.hmxStorehouseId = '1'
  later()
  // The goods are chosen in three steps: the chooser opens, the list is loaded, and the answer
  // comes back hours later.
  goods.goToChooseGoods(goods.lists[0])
  const [nails] = (await shop.ask('GET /hmxGoods/hmxGoods/listYouHua', { storehouseId: '1' })).records
  later()
  // Sold after the list was loaded but before the line reaches the bill. Going by the time of
  // arrival would miss this sale.
  trade(delivery, 2)
  later()
  const picked = newLine(nails, { selectNumber: 5, hmxStorehouseId: '1', specialColorSize: false })
  navigateBack(answer(topPage.value!, 'billSelectGoods', [picked]))
  await settled()
  await finish(editor)
  expect(messages).toContainEqual(expect.stringContaining('库存可能重复增减：钉子'))
})

test.each([0, 4])('a stock count corrects a book stock below zero: %s pieces are counted', async (counted) => {
  const { nails, trade, later } = await openShop()
  // Five pieces less eight leave -3 in the books, so counting 0 still needs a correction of 3, and
  // counting 4 needs one of 7.
  trade(delivery, 8)
  later()
  const editor = await scanned(1)
  // Replaces the scanned quantity. A line with 0 has to remain a finding and not be taken for an
  // empty one.
  changeLine(editor.bill.value.lines[0], { number: counted })
  later()
  expect(await finish(editor, confirm), messages.join()).toBe(billStatus.audited)
  expect(stockOf(nails, '1').number).toBe(counted)
})

test('a saved stock count is compared with the present books', async () => {
  const { trade } = await openShop()
  const editor = await scanned(4)
  // The books fall from 5 to 4 after the scans, which matches the 4 counted. Compared with the
  // books at the time of scanning, one piece would be missing.
  trade(delivery, 1)
  await editor.confirmSave()
  await settled()
  const { lines } = editor.bill.value
  expect(compareWithBooks(lines)(lines[0])).toEqual({ missing: 0, surplus: 0 })
})

test('the loss of a count has its date, also if it is confirmed in the next year', async () => {
  const { later } = await openShop()
  vi.setSystemTime('2026-12-31T20:00+08:00')
  const editor = await scanned(3)
  await finish(editor)
  // Forty hours lead from 20:00 on 31 December to noon on 2 January, so the confirmation falls in
  // the new year while both dates must stay in the old one.
  for (let hour = 0; hour < 40; hour++) later()
  await editor.updateOrder(confirm)
  const [{ date }] = bills.find({ kinds: [billTypes.loss], status: [billStatus.audited] })
  expect([date, editor.bill.value.date]).toEqual(['2026-12-31', '2026-12-31 20:00:00'])
})

test('one missing phone and another that is too many are both shown, before and after the pre-audit', async () => {
  const { shop, partner } = await openShop()
  const phones = shop.addGoods('手机', { specialFunctionType: '2' })
  const numbered = (...numbers: string[]) => ({
    serialNumberList: numbers.map((hmxSerialNumber1) => ({ hmxSerialNumber1 })),
  })
  const boxes = numbered('A', 'B')
  // Only B gets a second number.
  Object.assign(boxes.serialNumberList[1], { hmxSerialNumber2: 'B2' })
  const received = shop.save(receipt, bill(partner, [line(phones, 2, 900, { side: 'in', ...boxes })]))
  shop.command(received.id, commandCodes.audit)
  // B2 is the second number of B, so B counts as found, A is missing and C is surplus. The
  // quantity is 2 on both sides, so comparing totals would show no difference.
  const found = { goodsId: phones, number: 2, unitId: '1', ...numbered('B2', 'C') }
  const count = { hmxStorehouseId: '1', hmxCheckOrderInfoList: [found] }
  const editor = await openCount((await shop.ask('POST /hmxCheckOrder/hmxCheckOrder/add', count)).id)
  await settled()
  const { lines } = editor.bill.value
  expect(compareWithBooks(lines)(lines[0])).toEqual({ missing: 1, surplus: 1 })
  await editor.updateOrder(preAudit)
  // After the pre-audit the difference is taken from the line alone, without a comparison with the
  // other lines, and has to be the same.
  expect(differenceOf(editor.bill.value.lines[0])).toEqual({ missing: 1, surplus: 1 })
  expect(editor.bill.value.status).toBe(preAudited)
})

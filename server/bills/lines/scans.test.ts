/*
 * Opens the phone's pages in front of the server's app and acts on them faster than it replies.
 * Before each test a business is created and the user signed in with a `fetch` that passes
 * requests to the app and holds back the replies. Tests then emit scans, pick goods or type
 * without waiting, let everything settle, and compare the lines on the page, the messages shown
 * and the stored bills. The order of awaits is the substance of each test: an `await settled()`
 * added between two steps would remove the overlap that is tested.
 */
import { loadParameters } from '@/common/utils/accountBooks'
import type { BarcodeHint } from '@/common/utils/scanning'
import { useBill } from '@/features/bill/editor'
import { useBillGoods } from '@/features/lines/billGoods'
import UnknownBarcode from '@/features/goods/barcode-hint.vue'
import type { OpeningBill } from '@/features/opening/stock'
import { otherInbound, otherOutbound } from '@/features/stock/otherMoves'
import { overflow } from '@/features/stock/lossAndOverflow'
import LossOrOverflowBill from '@/features/stock/LossOrOverflowBill.vue'
import OtherMoveBill from '@/features/stock/OtherMoveBill.vue'
import TradeBill from '@/features/trade/TradeBill.vue'
import GoodsSelect from '@/pages/goods_info/goods_select.vue'
import OpeningStock from '@/pages/opening/qichukucun.vue'
import { definition as receipt } from '@/pages/purchaseBills/purchaseWarehousing/purchaseWarehousing'
import { definition as delivery } from '@/pages/salesBills/salesDelivery/salesDelivery'
import { definition as order } from '@/pages/salesBills/salesOrder/salesOrder'
import { loading } from '@/platform/dialogs'
import { emitToTop } from '@/platform/events'
import { pressBack, topPage } from '@/platform/stack'
import { messages, open, run, settled, signIn } from '@/testing/phone'
import { billTypes, commandCodes } from '@rules/bill/numbers'
import { billStatus, type TradeBill as Trade } from '@rules/bill/types'
import type { BarcodeData } from '@rules/goods/record'
import type { Goods, GoodsLine } from '@rules/goods/types'
import { beforeEach, expect, test, vi } from 'vitest'
import type { Component, Ref } from 'vue'
import { changeBookState } from '../../access/books'
import { startSession } from '../../access/users'
import { createApp } from '../../app'
import { formulas } from '../../records/formulas'
import { bill, createBusiness, line } from '../../testing'
import { bills } from '../bill/store'

/** A user goes on before a slow line has replied: he scans and picks goods, and types. */

const app = createApp('')
/**
 * Assigned in `beforeEach`, so tests and helpers can use it, but not the tables of `test.each`,
 * which are evaluated while the tests are still being collected.
 */
let shop: ReturnType<typeof createBusiness>
/** The end of the path whose replies are lost. */
let lost = ''

beforeEach(async () => {
  // A test that fails before it clears this itself would otherwise make the next one lose replies
  // too.
  lost = ''
  shop = createBusiness()
  shop.setParameter('enable_price_tracking', '1')
  shop.setParameter('allow_negative_inventory', '1')
  shop.addPartner('甲厂')
  // The order matters: the tests refer to 圆钉 as goods '1'. The id of each unit is the name of its
  // goods, which is why lines of nails below have the `unit_id` 圆钉.
  for (const [name, barCode] of [
    ['圆钉', '111'],
    ['合页', '222'],
  ])
    shop.addGoods(name, {
      barCodes: ` ${barCode} `,
      goodsWarnings: [],
      goodsManyNorms: [{ id: name, unit: '个', scale: 1, retailPrice: 3, presetBidPrice: 2, barCode }],
    })
  // The app handles the request before the delay begins, so a slow or lost reply still belongs to
  // work that the server has done.
  const send = async (url: unknown, init?: RequestInit) => {
    const reply = await app.request(String(url), init)
    // Tests that must act while a request is on its way wait 10 ms, half of this delay. Shortening
    // it would let the reply arrive first.
    await new Promise((resolve) => setTimeout(resolve, 20))
    if (!lost || !String(url).includes(lost)) return reply
    await new Promise((resolve) => setTimeout(resolve, 100))
    // `fetch` rejects with a `TypeError` when the network fails, so the page sees a lost
    // connection and not a refusal by the server.
    throw new TypeError('Failed to fetch')
  }
  // Comes last, so that the parameters and goods above exist before the phone sends its first
  // request.
  await signIn(shop.call.user, startSession(shop.call.user.id), shop.id, send as typeof fetch)
})

/**
 * What the tests use of the hint's component. The refs are handed over as they are, so their
 * values are read through `.value`.
 */
interface UnknownBarcodes extends BarcodeHint {
  choosing: Ref<boolean>
  barcodes: Ref<string[]>
  takeFirst(): string
  create(data: BarcodeData): void
}

/**
 * Emits all codes in the same tick, so the later ones arrive before any reply to the first. It
 * waits for nothing; callers await `settled()` before they look at the lines.
 */
const scan = (...codes: string[]) => codes.forEach((code) => emitToTop('scanCodeByPda', { code }))

/**
 * Placed within the page under test, because the composables have to run in the setup of a
 * component there to return the editor and goods of that page.
 */
const Inside = { setup: () => ({ editor: useBill<Trade>(), goods: useBillGoods() }) } as Component

async function openDelivery(params = {}) {
  const path = '/pages/salesBills/salesDelivery/salesDelivery'
  const inner: [Component, object] = [Inside, {}]
  return open<{ editor: ReturnType<typeof useBill<Trade>>; goods: ReturnType<typeof useBillGoods> }>(
    path,
    params,
    TradeBill,
    { definition: delivery },
    inner,
  )
}

/**
 * Partner and warehouse are filled in before anything is scanned, so that the scanned lines can
 * take the warehouse from the head.
 */
async function newDelivery() {
  const { editor } = await openDelivery()
  Object.assign(editor.bill.value, { hmxCompanyId: '1', hmxStorehouseId: '1' })
  return editor
}

test.each<[string, Component, object]>([
  ['delivery', TradeBill, delivery],
  ['receipt', TradeBill, receipt],
  ['other inbound bill', OtherMoveBill, otherInbound],
  ['other outbound bill', OtherMoveBill, otherOutbound],
  ['overflow', LossOrOverflowBill, overflow],
])('%s: every scan counts', async (_, component, definition) => {
  // The path is the same for all five rows; the component and its definition decide which kind of
  // bill is shown.
  const { editor } = await open<{ editor: ReturnType<typeof useBill<Trade>> }>(
    '/pages/salesBills/salesDelivery/salesDelivery',
    {},
    component,
    { definition },
    [Inside, {}],
  )
  Object.assign(editor.bill.value, { hmxCompanyId: '1', hmxStorehouseId: '1', hmxOutStorehouseId: '1' })
  // 111 is scanned three times, with 222 in between, so the nails must reach 3 on one line while
  // the lines keep the order of their first scan.
  scan('111', '222', '111', '111')
  await settled()
  const counted = editor.bill.value.lines.map(({ goodsName, number }) => [goodsName, number])
  expect([counted, messages]).toEqual([
    [
      ['圆钉', 3],
      ['合页', 1],
    ],
    [],
  ])
})

// The first scan adds a line with the quantity 0 and tells nothing. The second leaves it at 0 and
// asks for the details from which the quantity has to come.
test.each([
  ['1', '颜色尺码'],
  ['2', '序列号'],
])('another scan of goods with special function %s asks for their %s', async (specialFunctionType, counted) => {
  const goodsManyNorms = [{ id: '壳', unit: '个', scale: 1, retailPrice: 25, barCode: '333' }]
  shop.addGoods('手机壳', { barCodes: ' 333 ', goodsWarnings: [], goodsManyNorms, specialFunctionType })
  const editor = await newDelivery()
  scan('333')
  await settled()
  expect(messages).toEqual([])
  scan('333')
  await settled()
  expect(messages).toEqual([`手机壳没有增加，请补充${counted}`])
  expect(editor.bill.value.lines).toMatchObject([{ number: 0 }])
})

/** Delivers one piece of the first goods. Returns the id of the delivery. */
function sell(partner: string, price: number): string {
  // The goods may be sold here before any have been received, so there may be neither stock nor a
  // cost. Both saving and auditing need the consent.
  const consent = { negativeInventory: true, allowZeroCost: true }
  const sold = bill(partner, [line('1', 1, price, { unit: '个', unit_id: '圆钉' })])
  const { id } = shop.save(billTypes.delivery, sold, consent)
  shop.command(id, commandCodes.audit, consent)
  return id
}

test('goods in the cart of the picker are opened with the price of the partner, even at once', async () => {
  shop.addPartner('乙店')
  // The prices differ from each other and from the retail price of 3, so the 22 expected below can
  // come from the delivery to partner '2' alone.
  sell('1', 11)
  sell('2', 22)
  const params = { bid: 'sales', cid: '2', sid: '1', hmxOutStorehouseId: '1' }
  const picker = await open<{ add(goods: Goods): void; open(goods: Goods): void; sheetLine: { value?: GoodsLine } }>(
    '/pages/goods_info/goods_select',
    params,
    GoodsSelect,
  )
  const { records } = await shop.ask('GET /hmxGoods/hmxGoods/listYouHua', {
    pageNo: 1,
    pageSize: 10,
    storehouseId: '1',
  })
  const goods = records.find(({ goodsName }: Goods) => goodsName === '圆钉')
  picker.add(goods)
  // Opened in the same tick as it was added, while the price is still being asked for.
  picker.open(goods)
  // A late price would replace what the user types into the sheet.
  expect(picker.sheetLine.value).toBeUndefined()
  await settled()
  expect(picker.sheetLine.value).toMatchObject({ selectNumber: 1, salePrice: 22 })
})

test('goods that were picked for one warehouse are not raised while the list shows another', async () => {
  type Picker = { add(goods: Goods): void; cart: { value: GoodsLine[] }; storehouseId: { value: string } }
  const params = { bid: 'purchase', cid: '1', sid: '1' }
  const picker = await open<Picker>('/pages/goods_info/goods_select', params, GoodsSelect)
  const query = { pageNo: 1, pageSize: 10, storehouseId: '1' }
  const [goods] = (await shop.ask('GET /hmxGoods/hmxGoods/listYouHua', query)).records
  // The first round adds the goods for warehouse '1', the second is refused with the message, and
  // the third raises the first line to 2.
  for (const place of ['1', '2', '1']) {
    picker.storehouseId.value = place
    picker.add(goods)
  }
  await settled()
  expect(picker.cart.value).toMatchObject([{ hmxStorehouseId: '1', selectNumber: 2 }])
  expect(messages).toEqual([expect.stringContaining('请先确定，再为其他仓库选择')])
})

test('the back key ends the waiting for a price, but keeps the picked goods', async () => {
  const path = '/pages/goods_info/goods_select'
  const picker = await open<{
    add(goods: Goods): void
    open(goods: Goods): void
    cart: { value: GoodsLine[] }
    sheetLine: { value?: GoodsLine }
  }>(path, { bid: 'sales', cid: '1', sid: '1', hmxOutStorehouseId: '1' }, GoodsSelect)
  const { records } = await shop.ask('GET /hmxGoods/hmxGoods/listYouHua', {
    pageNo: 1,
    pageSize: 10,
    storehouseId: '1',
  })
  picker.add(records[0])
  // These goods are not in the cart; opening them starts the waiting that the back key has to end.
  picker.open(records[1])
  pressBack()
  // The picker is still the top page and the loading text is gone. `topPage` keeps paths without
  // the leading slash.
  expect([topPage.value!.path, loading.value]).toEqual([path.slice(1), ''])
  await settled()
  // The price has arrived by now, but must not open the sheet that the user has given up.
  expect([picker.cart.value.length, picker.sheetLine.value]).toEqual([1, undefined])
  picker.open(records[1])
  await settled()
  expect(picker.sheetLine.value).toMatchObject({ goodsName: records[1].goodsName })
  // Nothing is awaited this time, so the key leaves the picker, after a message about the unsaved
  // content.
  pressBack()
  await settled()
  expect(messages).toEqual([expect.stringContaining('有内容还未保存')])
  expect(topPage.value!.path).toBe('pages/home/home')
})

// The scans are one pack and two pieces. The delivery gets a line for each unit; the other bill
// keeps the pack and refuses each of the two pieces, hence the same message twice.
test.each([
  ['a delivery', TradeBill, delivery, { 包: 1, 个: 2 }, []],
  [
    'a bill that takes goods only once',
    OtherMoveBill,
    otherInbound,
    { 包: 1 },
    ['不能重复选择商品！', '不能重复选择商品！'],
  ],
])('%s: a scan counts in the scanned unit', async (_, component, definition, counted, told) => {
  const [piece, pack] = [
    { id: 'p', unit: '个', scale: 1, retailPrice: 3, barCode: '333' },
    { id: 'b', unit: '包', scale: 12, retailPrice: 30, barCode: '444' },
  ]
  shop.addGoods('螺母', { barCodes: ' 333 444 ', goodsWarnings: [], goodsManyNorms: [piece, pack] })
  const path = '/pages/salesBills/salesDelivery/salesDelivery'
  type Page = { editor: ReturnType<typeof useBill<Trade>> }
  const { editor } = await open<Page>(path, {}, component as Component, { definition }, [Inside, {}])
  Object.assign(editor.bill.value, { hmxCompanyId: '1', hmxStorehouseId: '1' })
  scan('444', '333', '333')
  await settled()
  const { lines } = editor.bill.value
  // Keyed by unit, so the order of the lines does not matter.
  expect(Object.fromEntries(lines.map(({ unit, number }) => [unit, number]))).toEqual(counted)
  expect(messages).toEqual(told)
})

test.each([
  ['a gift', { isGive: true }, {}],
  ['from another warehouse', {}, { hmxStorehouseId: '2' }],
])('goods whose line is %s get another line when they are scanned again', async (_, first, head) => {
  const editor = await newDelivery()
  scan('111')
  await settled()
  const { lines } = editor.bill.value
  Object.assign(lines[0], first)
  Object.assign(editor.bill.value, head)
  // Both scans must go to the same new line: it ends at 2 and the first line stays at 1.
  scan('111', '111')
  await settled()
  // Read after the head has changed: '1' in the row with the gift, '2' in the other.
  const { hmxStorehouseId } = editor.bill.value
  expect(lines).toMatchObject([
    { number: 1, hmxStorehouseId: '1', ...first },
    { number: 2, hmxStorehouseId, isGive: false },
  ])
})

test('a bill that takes goods only once refuses them for another warehouse, instead of counting them in the first', async () => {
  const { editor, goods } = await open<Awaited<ReturnType<typeof openDelivery>>>(
    '/pages/stockManage/stockBill/billOtherWarehousing',
    {},
    OtherMoveBill,
    { definition: otherInbound },
    [Inside, {}],
  )
  const head = { hmxCompanyId: '1', hmxStorehouseId: '1' }
  Object.assign(editor.bill.value, head)
  scan('111')
  await settled()
  // In warehouse '2' the scan is refused; back in '1' it counts on the existing line, which goes
  // from 1 to 2 with no second message.
  for (const hmxStorehouseId of ['2', '1']) {
    editor.bill.value.hmxStorehouseId = hmxStorehouseId
    scan('111')
    await settled()
  }
  expect(editor.bill.value.lines).toMatchObject([{ number: 2, hmxStorehouseId: '1' }])
  expect(messages).toEqual(['不能重复选择商品！'])
  expect(goods.lists[0].pickerParams()).toMatchObject({ isOnce: true })
})

test('while a chosen formula is on its way, neither another one can be chosen nor the bill saved', async () => {
  const { editor, goods } = await openDelivery()
  Object.assign(editor.bill.value, { hmxCompanyId: '1', hmxStorehouseId: '1' })
  scan('111')
  await settled()
  const { id, name } = formulas.add({ name: '体积', goodsId: '1' })
  // Not awaited, so the next line sees the loading text that keeps the user from choosing or
  // saving meanwhile.
  goods.updateFormulaList({ id, name, goodsId: '1' }, goods.lists[0])
  expect(loading.value).toBe('加载中...')
  await settled()
  expect([loading.value, editor.bill.value.lines]).toMatchObject(['', [{ formulaId: id, formulaName: name }]])
})

test('a bill is saved with all that was scanned before, also if a new one is shown afterwards', async () => {
  shop.setParameter('open_new_order_after_document_saved', '1')
  // The user was signed in before the parameter changed, so the phone has to load its parameters
  // again.
  await loadParameters()
  const editor = await newDelivery()
  scan('111')
  await settled()
  // No waiting here: saving itself has to wait until this scan has become a line.
  scan('222')
  await editor.confirmSave()
  await settled()
  // The page already shows the new, empty bill, so the saved lines are looked up in the store.
  expect(editor.bill.value.id).toBe('')
  expect(
    bills
      .find<Trade>({})
      .at(-1)!
      .lines.map(({ goodsName }) => goodsName),
  ).toEqual(['圆钉', '合页'])
})

test('unknown barcodes that are scanned one after another are all named, until each has its goods', async () => {
  const { editor, goods } = await openDelivery()
  Object.assign(editor.bill.value, { hmxCompanyId: '1', hmxStorehouseId: '1' })
  const hint = await run<UnknownBarcodes>(UnknownBarcode)
  goods.lists[0].hint.value = hint
  scan('901', '902', '903')
  await settled()
  // Each round takes the first barcode and opens the page for creating its goods, which hides the
  // hint. Going back shows it again with the rest, and after the third round it stays closed.
  for (const left of [['901', '902', '903'], ['902', '903'], ['903']]) {
    expect([hint.choosing.value, hint.barcodes.value]).toEqual([true, left])
    hint.create({ barcode: hint.takeFirst() })
    expect([hint.choosing.value, topPage.value!.params]).toEqual([false, { barCodeData: { barcode: left[0] } }])
    pressBack()
    await settled()
  }
  expect(hint.choosing.value).toBe(false)
})

test('a dialog tells that a scanned serial number has added nothing, though other goods are scanned after it', async () => {
  const phones = shop.addGoods('手机', { specialFunctionType: '2' })
  const serialNumberList = [{ hmxSerialNumber1: 'S1' }]
  const received = bill('1', [line(phones, 1, 900, { side: 'in', serialNumberList })])
  // The receipt is audited so that S1 is known as a serial number of the phone before it is
  // scanned.
  shop.command(shop.save(billTypes.receipt, received).id, commandCodes.audit)
  const editor = await newDelivery()
  // S1 stands between other scans, so its message must survive those that follow. The nails still
  // reach 2 and the hinges 1.
  scan('111', 'S1', '222', '111')
  await settled()
  expect(editor.bill.value.lines).toMatchObject([{ number: 2 }, { number: 1 }])
  expect(messages).toEqual(['扫描的商品没有加入 S1是手机的序列号'])
})

/** Else the audit of a sale would ask for their cost. */
function receiveNails() {
  const received = bill('1', [line('1', 10, 2, { side: 'in', unit: '个', unit_id: '圆钉' })])
  shop.command(shop.save(billTypes.receipt, received).id, commandCodes.audit)
}

test.each([
  ['saved', billStatus.saved, ['open_new_order_after_document_saved']],
  ['audited', billStatus.audited, ['verify_order_after_document_saved', 'open_new_order_after_document_verify']],
] as const)('the user is told if scanned goods come too late for a bill that is being %s', async (_, status, codes) => {
  receiveNails()
  for (const code of codes) shop.setParameter(code, '1')
  await loadParameters()
  const editor = await newDelivery()
  scan('111')
  await settled()
  const saving = editor.confirmSave()
  // Lets the save request leave, but ends before its reply, so the next scan falls in between.
  await new Promise((resolve) => setTimeout(resolve, 10))
  scan('222')
  await saving
  await settled()
  expect(editor.bill.value).toMatchObject({ id: '', lines: [] })
  expect(messages.at(-1)).toBe('合页没有加入单据，请重新扫描')
  expect(bills.find<Trade>({}).at(-1)).toMatchObject({ status, lines: [{ goodsName: '圆钉' }] })
})

test.each(['during the audit', 'when the connection is back'])(
  'the user is told if goods that are scanned %s come too late for a bill whose audit got no reply',
  async (when) => {
    receiveNails()
    const editor = await newDelivery()
    scan('111')
    await settled()
    await editor.confirmSave()
    // Set after the bill has been saved, so that the audit is what loses its reply. The server
    // still carries it out.
    lost = 'hmxSaleStorehouseOrder'
    const auditing = editor.onToExamine()
    await new Promise((resolve) => setTimeout(resolve, 10))
    if (when === 'during the audit') scan('111')
    await expect(auditing).rejects.toThrow('无法连接')
    await settled()
    if (when !== 'during the audit') scan('111')
    lost = ''
    // Nothing in the test asks for the bill again; the page has to find out by itself that it was
    // audited, which may take a while. The late scan is dropped, so the quantity stays 1.
    await vi.waitFor(() => expect(messages).toContain('单据已审核，之后的修改没有保存'), 10_000)
    expect(editor.bill.value).toMatchObject({ status: billStatus.audited, lines: [{ number: 1 }] })
  },
)
test('goods that are scanned while another bill is on its way to the page are added to that one', async () => {
  shop.setParameter('enable_price_tracking', '0')
  await loadParameters()
  const ordered = () => shop.save(billTypes.salesOrder, bill('1', [line('1', 1, 3, { unit: '个', unit_id: '圆钉' })]))
  const [older, newer] = [ordered(), ordered()]
  const path = '/pages/salesBills/salesOrder/salesOrder'
  const page = { definition: order }
  // Awaited only after the scans, which therefore arrive while the order is still being loaded.
  const opened = open<{ editor: ReturnType<typeof useBill<Trade>> }>(path, { id: newer.id }, TradeBill, page, [
    Inside,
    {},
  ])
  scan('222', '222')
  const { editor } = await opened
  const shown = () => [
    editor.bill.value.id,
    ...editor.bill.value.lines.map(({ goodsName, number }) => goodsName + number),
  ]
  expect(shown()).toEqual([newer.id, '圆钉1', '合页2'])
  await editor.confirmSave()
  // Not awaited either: the scan has to land on the older order, although the newer one is still
  // on the page when it comes.
  editor.switchoverBill(2)
  scan('222')
  await settled()
  expect(shown()).toEqual([older.id, '圆钉1', '合页1'])
})

test('a postscript that is typed on while its beginning is being stored is neither lost nor replaced', async () => {
  const { editor } = await openDelivery({ id: sell('1', 3) })
  for (const text of ['下午送', '下午送，带发票']) {
    editor.bill.value.postscript = text
    editor.updatePostScript()
  }
  // Typed without being stored, so the replies to the two updates must not overwrite it, while the
  // stored version still ends before it.
  editor.bill.value.postscript += '和'
  await settled()
  expect(editor.bill.value.postscript).toBe('下午送，带发票和')
  expect(editor.stored()).toMatchObject({ postscript: '下午送，带发票' })
  editor.updatePostScript()
  // The last update is still on its way when the audit is undone. Both must take effect: the full
  // text and the status `saved`. Without `question` the command runs unasked.
  await editor.updateOrder({ ...editor.definition.commands.unaudit!, question: undefined })
  await settled()
  expect(bills.get<Trade>(editor.bill.value.id)).toMatchObject({
    postscript: '下午送，带发票和',
    status: billStatus.saved,
  })
})

test('goods that are scanned while the opening stock is being saved or read are on its page', async () => {
  // The opening stock is entered while the account book is not yet opened.
  changeBookState({ opened: false })
  const { bill, onSubmit } = await open<{ bill: { value: OpeningBill }; onSubmit(): Promise<void> }>(
    '/pages/opening/qichukucun',
    {},
    OpeningStock,
  )
  bill.value.hmxStorehouseId = '1'
  scan('111')
  await settled()
  const saving = onSubmit()
  // Falls between the submission and its reply; the line must remain when the page takes over the
  // saved bill.
  scan('222')
  await saving
  await settled()
  const quantities = ({ lines }: OpeningBill) => lines.map(({ goodsName, number }) => [goodsName, number])
  expect(quantities(bill.value)).toEqual([
    ['圆钉', 1],
    ['合页', 1],
  ])

  const params = { billId: bill.value.id }
  const reopened = open<{ bill: { value: OpeningBill } }>('/pages/opening/qichukucun', params, OpeningStock)
  // Comes before the reopened page has read its bill, so the lines that are read must not replace
  // the scanned ones.
  scan('222')
  expect(quantities((await reopened).bill.value)).toEqual([
    ['圆钉', 1],
    ['合页', 1],
  ])
})

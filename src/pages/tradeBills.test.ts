/*
 * Checks the rules of purchase and sales bills without any page, by running the real definitions
 * against small bills built in memory. Tables of cases cover the refusal messages, what must be
 * chosen before goods are added, and what calling in another document brings. Two further tests
 * cover copying a bill. The helpers supply a valid bill, so a case states just what differs from
 * it. Permissions and settings are read from shared storage, so they are stored before the code
 * under test runs.
 */
import { firstRefusal } from '@/features/bill/checks'
import { copyOf, newBill } from '@/features/bill/state'
import type { Wire } from '@/features/bill/wire'
import { sysConfig } from '@/common/utils/session'
import type { EntryMethod } from '@/features/lines/definition'
import { readLine } from '@/features/lines/wire'
import type { TradeDefinition } from '@/features/trade/definition'
import { noLogistics } from '@/features/trade/requestParts'
import { sourcesOf } from '@/features/trade/sources'
import { billDefinitionOf } from '@/features/trade/editor'
import type { Permissions } from '@/common/utils/permissions'
import { storage } from '@/platform/storage'
import { blankTradeBill } from '@rules/bill/blank'
import type { Logistics, Side, TradeBill } from '@rules/bill/types'
import { beforeEach, expect, test } from 'vitest'
import { definition as purchaseExchange } from './purchaseBills/purchaseExchange/purchaseExchange'
import { definition as purchaseOrder } from './purchaseBills/purchaseOrder/purchaseOrder'
import { definition as receipt } from './purchaseBills/purchaseWarehousing/purchaseWarehousing'
import { definition as delivery } from './salesBills/salesDelivery/salesDelivery'
import { definition as salesExchange } from './salesBills/salesExchange/salesExchange'
import { definition as salesOrder } from './salesBills/salesOrder/salesOrder'
import { definition as salesReturn } from './salesBills/salesReturn/salesReturn'

beforeEach(() => storage.set('menuPermissions', ['查看商品成本价及经营数据']))

/**
 * Every price equals `salePrice` and the quantity is 1, so amounts in the cases can be added up by
 * hand. `more` is spread last and can override any of these fields.
 */
const line = (salePrice: number, side: Side = 'out', more: Wire = {}) =>
  readLine(
    {
      id: 'x',
      number: 1,
      salePrice,
      discountUnitPrice: salePrice,
      taxUnitPrice: salePrice,
      taxPrice: 0,
      allPrice: salePrice,
      ...more,
    },
    side,
  )
/**
 * A valid bill over 80 that passes the delivery checks as it stands. `given` comes last and
 * replaces whole fields, so a case with its own `lines` loses the default line.
 */
const bill = (given: Partial<TradeBill>): TradeBill => ({
  ...blankTradeBill(),
  ...newBill(),
  hmxCompanyId: '1',
  hmxStorehouseId: '1',
  hmxOutStorehouseId: '2',
  lines: [line(80)],
  ...given,
})
/**
 * Keeps the paid amount and its account equal, so that the checks for a missing account stay quiet
 * and the limits on the amount can be reached.
 */
const paying = (paid: number) => ({ paid, accounts: [{ bankId: '1', bankName: '现金', price: paid }] })
const carried = (given: Partial<Logistics>) => ({ logistics: { ...noLogistics(), ...given } })
/**
 * In a sales exchange the customer owes what goes out less what comes in: 300 in and 200 out give
 * -100, a refund. A purchase exchange counts the other way, so the same lines give 100 to pay.
 */
const exchanging = (comesIn: number, goesOut: number) => ({ lines: [line(comesIn, 'in'), line(goesOut)] })

// A row without a third element expects no refusal. The amounts sit just past a limit of 80: a
// rebate of 81 is too much, a rebate of 10 leaves 70 and refuses 75, and 50 paid plus 31 collected
// by the carrier makes 81. Where several fields are wrong, the message also fixes which check
// comes first.
test.each<[TradeDefinition, Partial<TradeBill>, string?]>([
  [delivery, {}],
  [delivery, { hmxCompanyId: '' }, '客户不能为空，请选择！'],
  [delivery, { hmxStorehouseId: '' }, '出货仓库不能为空，请选择！'],
  [delivery, { lines: [] }, '商品不能为空，请选择商品！'],
  [delivery, { lines: [line(1), line(1, 'out', { number: 0 })] }, '第2个商品数量不能为0！'],
  [
    delivery,
    { lines: ['手机', '相机'].map((goodsName) => line(1, 'out', { goodsName, specialFunctionType: '2' })) },
    '请补充手机，相机的序列号',
  ],
  [delivery, { rebate: 81 }, '整单优惠金额不能大于合计金额'],
  [delivery, { rebate: 10, paid: 75 }, '本次收款金额不能大于应付金额'],
  [delivery, { paid: 50 }, '本次收款金额不为0时账户信息不能为空'],
  [delivery, carried({ expressPrice: 5 }), '物流运费不为0，请选择物流公司！'],
  [delivery, carried({ expressPayPrice: 5 }), '代收金额不为0，请选择物流公司！'],
  [delivery, carried({ hmxExpressId: '1', expressPayPrice: 81 }), '物流代收金额不能大于应收金额'],
  [
    delivery,
    { ...paying(50), ...carried({ hmxExpressId: '1', expressPayPrice: 31 }) },
    '物流代收金额和本次收款金额不能大于应收金额',
  ],
  [salesOrder, paying(81), '预付定金不能大于应付金额'],
  [purchaseOrder, { paid: 30 }, '请选择付款账户！'],
  [salesExchange, {}, '请选择换入、换出商品'],
  [salesExchange, { ...exchanging(300, 200), ...paying(-100) }],
  [salesExchange, { ...exchanging(300, 200), ...paying(50) }, '本次收款不能大于应收金额'],
  [salesExchange, { ...exchanging(300, 200), ...paying(-150) }, '本次收款不能小于应收金额'],
  [salesExchange, { ...exchanging(80, 100), rebate: 30 }, '整单优惠金额不能大于合计金额'],
  [salesExchange, { ...exchanging(80, 100), rebate: 20, ...paying(30) }],
  [purchaseExchange, { hmxStorehouseId: '', hmxOutStorehouseId: '' }, '换入仓库不能为空，请选择！'],
  [purchaseExchange, { ...exchanging(300, 200), ...paying(120) }, '本次付款不能大于应付金额'],
])('a bill with a fault is refused with a message (%#)', async (definition, given, refusal) => {
  const may = { XinZeng: true } as Permissions
  expect(await firstRefusal(billDefinitionOf(definition).checks, bill(given), may)).toBe(refusal)
})

const nowhere = { hmxStorehouseId: '', hmxOutStorehouseId: '' }
const forNobody = { ...nowhere, hmxCompanyId: '' }

// Both partner and warehouse are missing in the `forNobody` rows, so their messages show which is
// asked for first, and this differs by entry method: for a delivery the picker asks for the
// customer, the camera for the warehouse. `false` means that adding is allowed.
test.each<[TradeDefinition, EntryMethod, Partial<TradeBill>, string | false]>([
  [delivery, 'picker', forNobody, '价格跟踪或折扣跟踪模式下请先选择客户！'],
  [delivery, 'camera', forNobody, '出库状态下请先选择出库仓库！'],
  [delivery, 'handset', nowhere, false],
  [salesReturn, 'picker', nowhere, false],
  [salesExchange, 'camera', nowhere, '请先选择入库仓库！'],
  [purchaseExchange, 'camera', forNobody, '价格跟踪或折扣跟踪模式下请先选择供应商'],
  [purchaseExchange, 'handset', nowhere, '请先选择换出仓库'],
])(
  'with price tracking, partner and warehouse must be chosen before the goods (%#)',
  ({ lists }, method, given, refusal) => {
    // Spreads the current settings first, so that price tracking is the one setting that changes.
    storage.set('sysConfigList', { ...sysConfig(), enable_price_tracking: true })
    // The first list of a sales exchange asks for the incoming warehouse, that of a purchase
    // exchange for the outgoing one.
    expect(lists[0].preventsAdding!(bill(given), method)).toBe(refusal)
  },
)

test('a copied bill has no ids, bill number, date, status or serial numbers of the original', () => {
  const serials = line(5, 'out', { specialFunctionType: '2', serialNumberId: '7', callDocumentId: '9' })
  const colors = line(5, 'out', { specialFunctionType: '1', attributeOrderInfoRequest: [{ id: '4', number: 1 }] })
  // The text `old` is planted here and in the logistics as a marker, to be searched for in the
  // written request below.
  const past = { id: '8', orderNumber: 'A1', status: 5, date: '2020-01-01', passthrough: { money: { id: 'old' } } }
  const audited = bill({
    ...past,
    lines: [serials, colors],
    ...carried({ passthrough: { hmxExpressDetailId: 'old' } }),
  })
  const copy = copyOf(audited, billDefinitionOf(delivery))
  expect(copy).toMatchObject({ id: '', orderNumber: '', status: 66, date: newBill().date })
  // The quantity of goods with serial numbers falls from 1 to 0 because their serial numbers are
  // not copied. The other line keeps its quantity and the numbers of its attributes, and loses
  // just the ids.
  expect(copy.lines).toMatchObject([
    { id: '', number: 0, serialNumberList: [], callDocumentId: '', copiedId: 'x' },
    { id: '', number: 1, attributeOrderInfoRequest: [{ id: '', number: 1 }] },
  ])
  expect(JSON.stringify(billDefinitionOf(delivery).write(copy, {}, () => copy))).not.toContain('old')
  // The copy must not share nested objects with its source: clearing the attribute id in the copy
  // leaves the original at 4.
  expect(audited.lines[1].attributeOrderInfoRequest[0].id).toBe('4')
})

test.each([
  [{ 补录单据: ['view'] }, true],
  [{}, false],
])(
  'the copy of a back-dated bill is back-dated only if the user may create such bills: %o',
  (userPermissions, isSupplement) => {
    storage.set('userPermissions', userPermissions)
    expect(copyOf(bill({ isSupplement: true }), billDefinitionOf(delivery))).toMatchObject({ isSupplement })
  },
)

/**
 * These wrap lines in the reply of each kind of source document. A transfer has its lines at the
 * top level, the others inside a page object.
 */
const sold = (...lines: Wire[]) => ({ saleOrderPage: { hmxSaleOrderInfoList: lines } })
const bought = (...lines: Wire[]) => ({ purchaseOrderPage: { hmxPurchaseOrderInfoList: lines } })
const received = (line: Wire) => ({ buyOrderPage: { hmxBuyOrderInfoList: [line] } })
const delivered = (line: Wire) => ({ saleStorehouseOrderPage: { hmxSaleStorehouseOrderInfoList: [line] } })
const moved = (line: Wire) => ({ allotOrderInfoList: [line] })

const units = [
  { id: 'piece', unit: '件', scale: 1 },
  { id: 'box', unit: '箱', scale: 12 },
]

// Each source line starts with quantity 10 and price 5, which the fifth element overrides. An open
// quantity of 2 therefore gives 10. For the opened box, 1.583333 boxes of 12 are 18.999996,
// rounded to 19 pieces, and 19 at 100 / 12 each come to 158.33. The transfer takes its own price:
// 10 at 7 make 70.
test.each<[string, TradeDefinition, number, (line: Wire) => Wire, Wire, object]>([
  ['the open quantity', delivery, 5, sold, { notDeliverNumber: 2 }, { number: 2, allPrice: 10, side: 'out' }],
  [
    'the rest of an opened box',
    receipt,
    1,
    bought,
    { notArrivalNumber: 1.583333, goodsPrice: 100, unit: '箱', unitScale: 12, goodsManyNorms: units },
    { number: 19, unit_id: 'piece', unitScale: 1, allPrice: 158.33 },
  ],
  ['no quantity if everything is delivered', delivery, 5, sold, { notDeliverNumber: 0 }, { number: 0 }],
  ['goods without their serial numbers', delivery, 5, sold, { specialFunctionType: '2' }, { number: 10 }],
  [
    'the price of a transfer',
    delivery,
    12,
    moved,
    { allotPrice: 7, scale: 6, discountUnitPrice: 0, taxUnitPrice: 0, allPrice: 0 },
    { allPrice: 70, unitScale: 6, taxUnitPrice: 7 },
  ],
  [
    'the whole quantity if everything has arrived',
    receipt,
    1,
    bought,
    { notArrivalNumber: 0 },
    { number: 10, side: 'in' },
  ],
  ['the whole quantity of a receipt into a delivery', delivery, 2, received, { notArrivalNumber: 0 }, { number: 10 }],
  ['the whole quantity of a receipt into another', receipt, 2, received, { notArrivalNumber: 3 }, { number: 10 }],
  ['the whole quantity of a delivery into a receipt', receipt, 6, delivered, { notDeliverNumber: 3 }, { number: 10 }],
  [
    'the whole quantity of a delivery into a return',
    salesReturn,
    6,
    delivered,
    { isGift: '0' },
    { number: 10, allPrice: 0 },
  ],
  [
    'the quantity that has arrived',
    salesOrder,
    1,
    bought,
    { arrivalNumber: 4, notArrivalNumber: 6 },
    { number: 10, executed: 4 },
  ],
  [
    'the whole quantity of goods with serial numbers into an order',
    purchaseOrder,
    5,
    sold,
    { specialFunctionType: '2' },
    { number: 10, executed: 0 },
  ],
])('calling in a line brings %s', (_case, definition, type, reply, given, brought) => {
  const source = sourcesOf(definition).find(({ kind }) => kind.type === type)!
  const { lines } = source.bring(reply({ id: 'source', number: 10, goodsPrice: 5, ...given }), bill({}))
  // The new line has no id of its own but refers to the line it came from. Matching against an
  // array also demands that exactly one line arrives.
  expect(lines).toMatchObject([{ id: '', callDocumentId: 'source', ...brought }])
})

test.each([
  ['delivery', delivery, 5, sold, 'deliverNumber', 'notDeliverNumber'],
  ['receipt', receipt, 1, bought, 'arrivalNumber', 'notArrivalNumber'],
] as const)('the rest of an order in a %s has no finished lines', (_name, definition, type, reply, executed, open) => {
  const source = sourcesOf(definition).find(({ kind }) => kind.type === type)!
  // The two quantities always add up to the 10 ordered: a rest of 4 means 6 executed.
  const ordered = (id: string, rest: number) => ({ id, number: 10, [executed]: 10 - rest, [open]: rest })
  const idsFrom = (...lines: Wire[]) => source.bring(reply(...lines), bill({})).lines.map((one) => one.callDocumentId)
  // A finished line is dropped only while another is still open. If all are finished, all of them
  // are brought in, as the next line expects.
  expect(idsFrom(ordered('nails', 0), ordered('screws', 4))).toEqual(['screws'])
  expect(idsFrom(ordered('nails', 0), ordered('screws', 0))).toEqual(['nails', 'screws'])
})

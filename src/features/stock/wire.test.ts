/*
 * Runs the bill definitions of the stock feature without a page or a server. Most tests build a
 * reply from `head` and `line`, let a definition read it, change the bill that results, and
 * compare the written request with the expected one. `edited` carries that round trip and
 * `callInPhones` the path through a source and the checks. Other tests call pure functions on
 * lines that were read, for prices and counted differences. The builders share one quantity, cost
 * and unit, so a changed default there shifts the expected totals in many tests.
 */
import type { Permissions } from '@/common/utils/permissions'
import type { Source } from '@/features/bill/callIn'
import { copyOf } from '@/features/bill/state'
import { record, records, type Wire } from '@/features/bill/wire'
import type { GoodsBill } from '@/features/lines/definition'
import { changeLine } from '@/features/lines/billLine'
import { storage } from '@/platform/storage'
import { billStatus } from '@rules/bill/types'
import type { GoodsUnit } from '@rules/goods/types'
import { beforeEach, expect, test } from 'vitest'
import { atNewCost, costAdjustment } from './costAdjustment'
import { compareWithBooks, count } from './count'
import { loss, overflow } from './lossAndOverflow'
import { otherInbound, otherOutbound } from './otherMoves'
import { serialAdjustment } from './serialAdjustment'
import type { StockDefinition } from './stockBill'
import { differenceOf, enterAllotPrice, priceFor, transfer } from './transfer'

/** Replies in the formats of other servers, for example with numbers as text and with fields that the page ignores. */

beforeEach(() => storage.set('account_book_id', 'B'))

/**
 * The factor of six explains many results below: 2 boxes are 12 pieces, and a price for a box
 * divided by 6 is the price for a piece.
 */
const goodsManyNorms = [
  { id: 'u1', unit: '件', scale: 1, unitType: '基本单位' },
  { id: 'u6', unit: '箱', scale: 6 },
]
/**
 * Two boxes at a cost of 1200 come to 2400. Quantity and cost are text, the cost with a thousands
 * separator, so reading must parse both before it calculates. Fields in `more` come last and
 * replace these defaults.
 */
const line = (id: string, more: Wire = {}) => ({
  id,
  goodsId: `g${id}`,
  goodsName: '工装',
  number: '2.00',
  unit: '箱',
  scale: 6,
  goodsManyNorms,
  costPrice: '1,200.00',
  price: 2400,
  hmxStorehouseId: 'w',
  serialNumberList: null,
  createBy: 'admin',
  ...more,
})
const head = {
  id: 'h',
  orderNumber: 'N1',
  commitTime: '2026-05-01 09:30:00',
  billOrderStatus: '0',
  isReplacementOrder: '0',
  hmxStorehouseId: 'w',
  sysUserId: 's',
  remark: null,
}
/**
 * One colour with one size, whose number 2 equals the quantity of the line. The id `c` must return
 * in the request, so that the saved cell is updated.
 */
const cells = [{ id: 'g1', attributeList: [{ colorId: 'red', sizeList: [{ id: 'c', sizeId: 'L', number: 2 }] }] }]
/**
 * Only `w` has a name, so an expected name in a request shows that the warehouse id was looked up.
 */
const nameOf = (id: string) => (id === 'w' ? '主仓' : '')
const idsIn = (list: unknown) => records(list).map(({ id }) => id)

/**
 * Reads, changes and writes a bill, and returns the body that would be sent. `change` alters the
 * bill in place, and its return value is ignored.
 */
function edited<B extends GoodsBill>({ read, write }: StockDefinition<B>, reply: Wire, change: (bill: B) => unknown) {
  const bill = read(reply)
  change(bill)
  // The stored bill is read afresh from the reply. If it were the changed bill itself, comparing
  // the two would find no changes. The trip through JSON drops undefined fields, as a real request
  // body does.
  const send = () => JSON.parse(JSON.stringify(write(bill, {}, () => read(reply), nameOf)))
  const body = send()
  // The server may refuse the first request, so a second one must be the same.
  expect(send()).toEqual(body)
  return body
}

// Both definitions read the same reply, but a loss takes goods out and an overflow brings them in,
// so the cells name the warehouse and number differently. `whole` holds the ids expected in the
// full list of lines, which is empty for an overflow.
test.for([
  { definition: loss, billOrderType: '10', whole: ['1', '2', ''], cell: { outStoreId: 'w', outNumber: 2 } },
  { definition: overflow, billOrderType: '11', whole: [], cell: { inStoreId: 'w', inNumber: 2 } },
])('an edit of bill type $billOrderType sends added, changed and removed lines', ({ definition, ...expected }) => {
  const coloured = line('1', { specialFunctionType: '1', attributeGoodsResponse: cells })
  const body = edited(definition, { ...head, infoList: [coloured, line('2'), line('3')] }, ({ lines }) => {
    lines[0].remark = '受潮'
    lines[2] = { ...lines[2], id: '' }
    changeLine(lines[2], { number: 1 })
  })
  const { billOrderType } = expected
  // The total is 2400 + 2400 + 1200 = 6000, because the third line now has one box instead of two.
  expect(body).toMatchObject({
    billOrderType,
    commitTime: head.commitTime,
    isReplacementOrder: 0,
    allPrice: '6000.00',
  })
  expect(body.hmxStorehouseId_dictText).toBe('主仓')
  expect([body.insertList, body.updateList, body.deleteList].map(idsIn)).toEqual([[''], ['1'], ['3']])
  expect(idsIn(body.hmxHmxProfitLossOrderInfoList)).toEqual(expected.whole)
  expect(body.updateList[0]).toMatchObject({
    costPrice: 1200,
    price: 2400,
    number: 2,
    zsNumber: 12,
    unitId: 'u6',
    scale: 6,
    basicUnit: 'u1',
    createBy: 'admin',
    attributeOrderInfoRequest: [{ id: 'c', orderType: billOrderType, mainId: 'h', price: 1200, ...expected.cell }],
  })
})

test('a loss calls in a sales return with its price and warehouse, but without its serial numbers', () => {
  const returned = (id: string, more = {}) => line(id, { salePrice: 30, unitScale: 6, discountRate: 50, ...more })
  const lines = [returned('1'), returned('2', { specialFunctionType: '2', serialNumberId: 'a,b' })]
  const reply = { saleStorehouseOrderPage: { hmxOutStorehouseId: 'v', hmxSaleStorehouseOrderInfoList: lines } }
  const called = loss.sources[0].bring(reply, loss.read(head))
  const body = edited(loss, head, (bill) => Object.assign(bill, called.head, { lines: called.lines }))
  // The sale price of 30 replaces the cost of 1200, and two boxes make 60, so the discount rate of
  // 50 is not applied. Both lines are inserts because the stored bill, read from `head` alone, has
  // no lines.
  expect(body.insertList).toMatchObject([
    { costPrice: 30, price: 60, callDocumentId: '1', hmxStorehouseId: 'v' },
    { number: 2, serialNumberId: '' },
  ])
})

/** Calls goods with serial numbers into a bill. Returns their lines, and why these cannot be saved. */
async function callInPhones<B extends GoodsBill>(definition: StockDefinition<B> & { sources: Source<B>[] }) {
  const phones = line('1', {
    salePrice: 30,
    goodsManyNorms: [{ ...goodsManyNorms[1], retailPrice: 30 }],
    specialFunctionType: '2',
    serialNumberList: [{ id: 'a' }, { id: 'b' }],
  })
  // The same goods are offered under both page names, so one reply serves definitions whose first
  // source reads either page.
  const reply = {
    saleStorehouseOrderPage: { hmxSaleStorehouseOrderInfoList: [phones] },
    buyOrderPage: { hmxBuyOrderInfoList: [phones] },
  }
  const bill = definition.read({})
  bill.lines = definition.sources[0].bring(reply, bill).lines
  // All checks run, even after one refuses, and may answer at once or with a promise. The bill is
  // nearly empty, so other refusals can occur too, and the test looks only for the one about
  // serial numbers.
  const refusals = await Promise.all(definition.checks.map((check) => check(bill, {} as Permissions)))
  return { lines: bill.lines, refusals }
}

test.for([
  ['a loss', () => callInPhones(loss)],
  ['another inbound bill', () => callInPhones(otherInbound)],
  ['another outbound bill', () => callInPhones(otherOutbound)],
] as const)('%s shows how many phones it has called in, and asks for their serial numbers', async ([, callIn]) => {
  expect(await callIn()).toMatchObject({
    lines: [{ number: 2, serialNumberList: [] }],
    refusals: expect.arrayContaining(['请补充工装的序列号']),
  })
})

// The difference is the new price less the cost, times two boxes: (1500 - 1200) × 2 = 600, and (0
// - 1200) × 2 = -2400. A typed zero is kept as a price, whereas blank input falls back to the
// cost.
test.each([
  ['1500', 1500, 600],
  ['0', 0, -2400],
  // Otherwise the goods would lose their value on the way.
  [' ', 1200, 0],
])('the price "%s" of goods that cost 1200 transfers them at %d', (typed, allotPrice, difference) => {
  const bill = transfer.read({ ...head, commitType: '2', allotOrderInfoList: [line('a', { allotPrice: 1300 })] })
  const [moved] = bill.lines
  enterAllotPrice(bill, moved, typed)
  expect(moved).toMatchObject({ allotPrice, salePrice: allotPrice, allPrice: 2 * allotPrice })
  expect(differenceOf(moved)).toBe(difference)
})

test('a transfer sends every saved line, and its changed price as a number', () => {
  const lines = [line('1', { allotPrice: '1,500.00' }), line('2', { allotPrice: 1200 })]
  const reply = { ...head, hmxCStorehouseId: 'w', hmxRStorehouseId: 'v', commitType: '1', allotOrderInfoList: lines }
  const body = edited(transfer, reply, (bill) => {
    bill.commitType = '2'
    // Changing the type alone leaves the amounts of the lines as they were, so each line is priced
    // again. The total becomes 3000 + 2400 = 5400.
    bill.lines.forEach((line) => Object.assign(line, priceFor(bill, line)))
  })
  expect(body).toMatchObject({ hmxCStorehouseId: 'w', hmxRStorehouseId: 'v', commitType: '2', allPrice: '5400.00' })
  expect(body.updateList).toMatchObject([
    { costPrice: 1200, allotPrice: 1500, allotAllprice: '600.00', price: 3000 },
    { id: '2' },
  ])
})

// From a box to a piece, the cost of 6 becomes 1 and the price of 30 becomes 5. At the same price
// (type 1) the sale price follows the cost, otherwise the transfer price.
test.each([
  ['1', { allotPrice: 5, salePrice: 1 }],
  ['2', { allotPrice: 5, salePrice: 5 }],
])('the price of a line after its unit was changed, on a transfer of type %s', (commitType, prices) => {
  const units = [{ ...goodsManyNorms[0], retailPrice: 5 }, goodsManyNorms[1]]
  const wire = line('1', { goodsManyNorms: units, costPrice: 6, allotPrice: 30 })
  const bill = transfer.read({ ...head, commitType, allotOrderInfoList: [wire] })
  expect(transfer.list.inUnit!(bill.lines[0], units[0] as GoodsUnit, bill)).toEqual(prices)
})

test('on a transfer at another price, a box has its list price, but a price typed for a piece is converted', () => {
  const [piece, box] = [
    { ...goodsManyNorms[0], retailPrice: 3 },
    { ...goodsManyNorms[1], retailPrice: 15 },
  ] as GoodsUnit[]
  // Reads a line in pieces at the given price and returns its prices after a change to boxes.
  const inBoxes = (allotPrice: number) => {
    const wire = line('1', {
      goodsManyNorms: [piece, box],
      unit_id: piece.id,
      unit: piece.unit,
      unitScale: 1,
      allotPrice,
    })
    const bill = transfer.read({ ...head, commitType: '2', allotOrderInfoList: [wire] })
    return transfer.list.inUnit!(bill.lines[0], box, bill)
  }
  // 3 is the list price of a piece, so the box takes its own list price of 15, not 3 × 6 = 18. 2
  // is no list price and counts as typed, so it is converted to 2 × 6 = 12.
  expect(inBoxes(3)).toMatchObject({ allotPrice: 15 })
  expect(inBoxes(2)).toMatchObject({ allotPrice: 12 })
})

test('a cost adjustment sends only the line whose cost has changed', () => {
  const figures = { surplusNumber: 4, updateNumber: 4, oldPrice: 10, newPrice: 12, trimPrice: 8 }
  const reply = { ...head, infoList: [line('1', figures), line('2', figures)] }
  // The second line falls from 10 to 5 on 4 boxes, which is -20. With the untouched 8 of the first
  // line, the total is -12.
  const body = edited(costAdjustment, reply, ({ lines }) => Object.assign(lines[1], atNewCost(lines[1], 5)))
  expect(body).toMatchObject({ billOrderType: '2', allPrice: '-12.00', insertList: [], deleteList: [] })
  expect(body.updateList).toMatchObject([
    { id: '2', oldPrice: '10.00', newPrice: 5, trimPrice: '-20.00', zsNumber: 24 },
  ])
  expect(body).not.toHaveProperty('hmxAdjustOrderInfoList')
})

// Lines of the same goods are added up before the comparison: 5 + 7 cases are 72 pieces, so
// nothing is missing. The book stock that both lines carry is counted once. With 11 cases, 66
// pieces leave 6 missing.
test.for([
  { numbers: [12], difference: { missing: 0, surplus: 0 } },
  { numbers: [11], difference: { missing: 6, surplus: 0 } },
  { numbers: [13], difference: { missing: 0, surplus: 6 } },
  { numbers: [5, 7], difference: { missing: 0, surplus: 0 } },
])('$numbers cases of six are compared with a book stock of 72 pieces', ({ numbers, difference }) => {
  const { lines } = count.read({ orderInfoList: numbers.map((number) => line('1', { number, preNumber: 72 })) })
  expect(compareWithBooks(lines)(lines[0])).toEqual(difference)
})

// An unknown difference keeps status 1, just as a real one without bills does. Only a zero, here
// as text, or an existing bill raises it to 3.
test.for([
  { plusOrMinusNumber: -1, plusOrMinusList: [], status: 1 },
  { plusOrMinusNumber: undefined, plusOrMinusList: null, status: 1 },
  { plusOrMinusNumber: -1, plusOrMinusList: [{ id: 'x', billOrderType: '10' }], status: 3 },
  { plusOrMinusNumber: '0.00', plusOrMinusList: [], status: 3 },
])('a pre-audited count can be confirmed once its loss and overflow bills exist or are not needed: %o', (given) => {
  const { plusOrMinusNumber, plusOrMinusList, status } = given
  const reply = { billOrderStatus: '1', plusOrMinusList, orderInfoList: [line('1', { plusOrMinusNumber })] }
  expect(count.read(reply).status).toBe(status)
})

test('the copy of a count is a new bill, with the times of its quantities and without the serial numbers', () => {
  const numbered = line('2', { specialFunctionType: '2', serialNumberJson: '[{"hmxSerialNumber1":"A"}]' })
  const countedTime = '2026-05-01 09:30:00'
  const orderInfoList = [line('1', { countedTime }), numbered]
  const reply = { ...head, serialNumber: 'PDD1', checkTime: countedTime, billOrderStatus: 5, orderInfoList }
  const copy = copyOf(count.read({ ...reply, plusOrMinusList: [{ id: 'x' }] }), count)
  // The quantity of the second line drops from 2 to 0 because its serial numbers are not copied.
  // The time of the bill is new, but the counted time of the first line stays.
  expect(count.write(copy, {}, () => copy, nameOf)).toMatchObject({
    id: '',
    serialNumber: '',
    checkTime: expect.not.stringContaining('2026-05'),
    billOrderStatus: -1,
    plusOrMinusList: [],
    hmxCheckOrderInfoList: [
      { id: '', number: 2, countedTime },
      { id: '', number: 0, serialNumberList: [] },
    ],
  })
})

test('a serial number adjustment is read from `orderPage`, and sends all of its lines', () => {
  const renamed = line('1', { serialNumberId: 'n', beforeSerialNumberOne: 'A', afterSerialNumberOne: 'B' })
  const orderPage = { id: 'h', status: 0, adjustDate: head.commitTime, hmxSerialNumberAdjustOrderInfoList: [renamed] }
  const body = edited(serialAdjustment, { orderPage }, ({ lines }) => (lines[0].afterSerialNumberOne = 'C'))
  expect(body).toMatchObject({
    adjustDate: head.commitTime,
    billOrderStatus: billStatus.saved,
    billOrderType: '2',
    isReplacementOrder: 1,
    hmxSerialNumberAdjustOrderInfoList: [
      { id: '1', serialNumberId: 'n', beforeSerialNumberOne: 'A', afterSerialNumberOne: 'C' },
    ],
  })
})

/**
 * The figures agree with each other: 10 plus 10 percent tax is 11, and two boxes make the 22 in
 * the reply.
 */
const taxed = {
  isGift: '1',
  unitScale: 6,
  discountRate: 100,
  discountUnitPrice: 10,
  taxRate: 10,
  taxUnitPrice: 11,
  taxPrice: 1,
}

test.for([
  {
    definition: otherInbound,
    page: 'buyOrderPage',
    list: 'hmxBuyOrderInfoList',
    price: 'goodsPrice',
    headFields: {
      buyType: 25,
      buyOrderStatus: 0,
      orderState: '0',
      hmxStorehouseId: 'w',
      hmxInType: 't',
      hmxInDeptId: 'd',
      putTime: '2026-05-01',
    },
    lineFields: { status: '1' },
  },
  {
    definition: otherOutbound,
    page: 'saleStorehouseOrderPage',
    list: 'hmxSaleStorehouseOrderInfoList',
    price: 'salePrice',
    headFields: {
      orderType: 26,
      orderStatus: 0,
      hmxOutStorehouseId: 'w',
      hmxOutType: 't',
      hmxOutDeptId: 'd',
      outTime: '2026-05-01',
    },
    lineFields: { saleOrderType: '2' },
  },
])(
  'an edited $page keeps the other fields of its reply, and sends the tax of one unit',
  ({ definition, page, list, price, headFields, lineFields }) => {
    const sentHead = { ...headFields, id: 'h', hmxCompanyId: 'c', sysOrgCode: 'A01' }
    const reply = { [page]: { ...sentHead, [list]: [line('1', { ...taxed, [price]: 10, allPrice: 22 })] } }
    // Three boxes at 11 make 33, while `taxPrice` must stay 1, the tax of one box, and not grow to
    // 3.
    const body = edited(definition, reply, ({ lines }) => changeLine(lines[0], { number: 3 }))
    // The order of the keys counts here, and a further key at the top level would fail the test.
    expect(Object.keys(body)).toEqual([page, 'extendFields'])
    expect(record(body[page])).toMatchObject({
      ...sentHead,
      status: 0,
      allPrice: 33,
      receivablePrice: 33,
      owePrice: 33,
      expressStatus: '1',
      negativeInventory: '0',
      [list]: [{ [price]: 10, taxPrice: 1, allPrice: 33, isGift: '1', baseUnit: 'u1', ...lineFields }],
    })
  },
)

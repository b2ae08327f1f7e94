/*
 * Tests invoices through their requests, from choosing a bill to voiding. Before each test a new
 * shop gets one audited receipt; `ofBill` and `ofLine` build invoices for it, `register` saves
 * them, and `left` and `queried` read what remains open. The expected amounts all follow from the
 * two lines and the rebate of that receipt.
 */
import { entriesPicked, invoiceSources, linesOf, withMarks } from '@/features/invoice/entryChoice'
import { billTypes, commandCodes } from '@rules/bill/numbers'
import { invoicePath as path } from '@rules/bill/invoice'
import type { TradeBill } from '@rules/bill/types'
import { beforeEach, expect, test } from 'vitest'
import { bill, createBusiness, line } from '../../testing'
import { bills } from '../bill/store'

let shop: ReturnType<typeof createBusiness>
let partner: string
let receipt: { id: string; orderNumber: string; lines: { id: string }[] }

/** Two lines of one goods: 113 with a tax of 13, and 87 without tax. A rebate of 20 leaves 101.70 and 78.30. */
beforeEach(() => {
  shop = createBusiness()
  partner = shop.addPartner('甲')
  const nails = shop.addGoods('钉子')
  // The rebate is split by the amounts with tax: 20 × 113 / 200 = 11.30 and 20 × 87 / 200 = 8.70.
  const lines = [
    line(nails, 1, 100, { side: 'in', taxRate: 13, taxUnitPrice: 113 }),
    line(nails, 1, 87, { side: 'in' }),
  ]
  receipt = shop.save(billTypes.receipt, bill(partner, lines, { rebate: 20 }))
  // Without the audit the receipt could not be invoiced.
  shop.command(receipt.id, commandCodes.audit)
})

const head = { type: '0', invoiceTime: '2026-05-02', invoiceNumber: 'FP1', invoiceType: '2' }
/**
 * The entry has no `orderInfoId`, so it covers the whole bill. `more` is spread last and can
 * replace any field, even the entries.
 */
const ofBill = (amount: number, more = {}) => ({
  ...head,
  hmxCompanyId: partner,
  invoiceWay: '1',
  invoicePrice: amount,
  hmxInvoiceInfoList: [{ orderId: receipt.id, nowInvoiceAmount: amount }],
  ...more,
})
/**
 * `place` is the index of the line in the receipt: 0 is the taxed line, 1 the one without tax.
 */
const ofLine = (place: number, amount: number) =>
  ofBill(amount, {
    invoiceWay: '0',
    hmxInvoiceInfoList: [{ orderId: receipt.id, orderInfoId: receipt.lines[place].id, nowInvoiceAmount: amount }],
  })
const register = (body: object) => shop.ask(`POST ${path}/add`, body)

/**
 * Takes the first bill of the list, which suffices while the partner has a single receipt. `phone`
 * lets a clerk with fewer rights ask instead of the shop.
 */
const billToInvoice = async (phone: Pick<typeof shop, 'ask'> = shop) =>
  (await phone.ask('GET /hmxBuyOrder/hmxBuyOrder/list', { buyType: 2, hmxCompanyId: partner, invoiceType: '' }))[0]

/** The amounts that can still be invoiced: of the whole bill, and of each line. */
async function left() {
  const { invoicableOrderAmount, hmxBuyOrderInfoList: lines } = await billToInvoice()
  return [invoicableOrderAmount, ...lines.map((one: { invoicableAmount: number }) => one.invoicableAmount)]
}

/**
 * Way 0 returns rows for invoiced lines, way 1 rows for bills invoiced as a whole.
 */
const queried = async (invoiceWay: number, more = {}) =>
  (await shop.ask('GET /hmxInvoiceInfo/hmxInvoiceInfo/invoiceInfoQuery', { invoiceWay, ...more })).records

test('the open amounts of a bill and its lines follow every saved, changed and voided invoice', async () => {
  expect(await left()).toEqual([180, 101.7, 78.3])
  const first = await register(ofLine(0, 56.5))
  // After the rebate the line carries a tax of 13 × 101.7 / 113 = 11.70, and this invoice takes
  // 11.70 × 56.5 / 101.7 = 6.50 of it.
  expect(first).toMatchObject({ price: 50, taxAmount: 6.5, priceTaxTotal: 56.5 })
  expect(await left()).toEqual([123.5, 45.2, 78.3])

  // An invoice of the whole bill is divided by what its lines have left, 45.2 and 78.3, so it uses
  // up both exactly.
  const second = await register(ofBill(123.5))
  expect(await left()).toEqual([0, 0, 0])
  expect(second.hmxInvoiceInfoList).toMatchObject([{ invoicedAmount: 56.5, invoicableAmount: 123.5 }])
  expect(await queried(0, { orderInvoiceStatus: '0' })).toMatchObject([
    { nowInvoiceAmount: 56.5, uninvoicedAmount: '0.00' },
  ])

  // More than the open amount is accepted: 56.5 + 130 is 6.5 above 180, and the query shows the
  // excess as a negative rest.
  await shop.ask(`PUT ${path}/edit`, ofBill(130, { id: second.id }))
  expect(await queried(1)).toMatchObject([{ invoicableAmount: 180, nowInvoiceAmount: 130, uninvoicedAmount: '-6.50' }])

  await shop.ask(`GET ${path}/invoiceCancel`, { invoiceId: second.id })
  expect(await left()).toEqual([123.5, 45.2, 78.3])
  expect(await queried(0, { orderInvoiceStatus: '1' })).toMatchObject([{ uninvoicedAmount: '45.20' }])
  // Status 0 asks for invoices that are not voided, and the only one for the whole bill has just
  // been voided.
  expect(await queried(1, { invoiceStatus: 0 })).toEqual([])
  expect(await shop.ask(`GET ${path}/listTotal`, { type: 0, invoiceStatus: 0 })).toEqual({
    totalCount: 1,
    invoicePrice: 56.5,
  })
})

test('the amounts that an invoice covers itself can be invoiced again when it is changed', async () => {
  await register(ofBill(30))
  const { id } = await register(ofBill(100))
  // With `invoiceId` the invoice of 100 is left out, so 180 - 30 = 150 is open. Counting it too
  // would leave 50.
  const query = { buyType: 2, invoiceType: '', invoiceId: id }
  expect(await shop.ask('GET /hmxBuyOrder/hmxBuyOrder/list', query)).toMatchObject([
    { invoicedOrderAmount: 30, invoicableOrderAmount: 150 },
  ])
})

test.for([
  ['sees costs', ['view']],
  ['may not see costs', []],
] as const)(
  'who %s is told if somebody else has invoiced what he chose, and can choose it again',
  async ([, costs]) => {
    const rights = ['view', 'enter', 'edit', 'cancel'] as const
    const clerk = shop.hire({ 进项发票信息: [...rights], 查看商品成本价及经营数据: [...costs] })
    const register = (body: object) => clerk.ask(`POST ${path}/add`, body)
    // Sends back what the clerk saw when he chose. `invoiceToReply` masks the invoiced amount but
    // not the number of other invoices, so that number still changes for a clerk who may not see
    // costs.
    const entry = async (byLine: boolean) => {
      const { invoicedOrderAmount, otherInvoices, hmxBuyOrderInfoList: lines } = await billToInvoice(clerk)
      const [{ id, invoicedAmount, otherInvoices: ofLine }] = lines
      return byLine
        ? { orderInfoId: id, invoicedAmount, otherInvoices: ofLine }
        : { invoicedAmount: invoicedOrderAmount, otherInvoices }
    }
    const invoice = (chosen: object, amount: number, byLine: boolean, more = {}) =>
      ofBill(amount, {
        invoiceWay: byLine ? '0' : '1',
        hmxInvoiceInfoList: [{ orderId: receipt.id, nowInvoiceAmount: amount, ...chosen }],
        ...more,
      })
    const refused = `单据${receipt.orderNumber}刚刚已被他人开票`
    // True means by line, false the whole bill. The mixed pairs matter because an invoice of the
    // bill also counts for its lines, and the other way round.
    for (const [first, second] of [
      [true, true],
      [true, false],
      [false, true],
      [false, false],
    ]) {
      // Both entries are read before either is registered, so the second is out of date once the
      // first is saved.
      const [mine, theirs] = [await entry(first), await entry(second)]
      const { id, hmxInvoiceInfoList } = await register(invoice(mine, 20, first))
      await expect(register(invoice(theirs, 10, second))).rejects.toThrow(refused)
      const other = await register(invoice(await entry(second), 10, second))

      const change = (entries: object[]) =>
        clerk.ask(`PUT ${path}/edit`, invoice({}, 20, first, { id, hmxInvoiceInfoList: entries }))
      // These entries come from the reply to the first save, before the other invoice existed. A
      // fresh reply carries the new figures and is accepted.
      await expect(change(hmxInvoiceInfoList)).rejects.toThrow(refused)
      await change((await clerk.ask(`GET ${path}/queryById`, { id })).hmxInvoiceInfoList)
      // Voiding both lets the next pair start with a receipt that has nothing invoiced.
      for (const invoiceId of [id, other.id]) await clerk.ask(`GET ${path}/invoiceCancel`, { invoiceId })
    }
  },
)

test.for([
  ['line', '0'],
  ['bill', '1'],
])('who invoices a %s whose price has changed since he chose it is told, and can choose it again', async ([, way]) => {
  const [source] = invoiceSources
  async function invoice() {
    const chosen = withMarks(await billToInvoice(), source)
    // The line is ticked as well as the bill, so the same choice serves both ways; `way` decides
    // which of them becomes the entry.
    linesOf(chosen, source)[0].check = true
    const [entry] = entriesPicked([{ ...chosen, check: true }], source, way)
    return ofBill(50, { invoiceWay: way, hmxInvoiceInfoList: [{ ...(entry as object), nowInvoiceAmount: 50 }] })
  }
  const before = await invoice()
  shop.command(receipt.id, commandCodes.unaudit)
  // The stored bill keeps its id, so the save below changes this receipt instead of adding
  // another.
  const stored = bills.get<TradeBill>(receipt.id)!
  const lines = stored.lines.map((one) => ({
    ...one,
    salePrice: 40,
    discountUnitPrice: 40,
    taxUnitPrice: 40,
    taxRate: 0,
  }))
  shop.save(billTypes.receipt, { ...stored, lines })
  shop.command(receipt.id, commandCodes.audit)
  // No other invoice has been added here, so the refusal is about the changed amount and not about
  // somebody else's invoice.
  await expect(register(before)).rejects.toThrow(`单据${receipt.orderNumber}的金额已被修改`)
  await register(await invoice())
})

test('an invoiced bill can only be taken back after its invoice has been voided, which is final', async () => {
  const { id, revision } = await register(ofLine(1, 10))
  expect(() => shop.command(receipt.id, commandCodes.unaudit)).toThrow('单据已开发票FP1')
  // The edit raises the revision by one, so voiding with the revision seen before it is refused.
  await shop.ask(`PUT ${path}/edit`, { ...ofLine(1, 12), id, revision })
  const cancel = (seen: number) => shop.send(`GET ${path}/invoiceCancel`, { invoiceId: id, revision: seen })
  expect((await cancel(revision)).message).toContain('发票已被修改')
  expect((await cancel(revision + 1)).success).toBe(true)
  shop.command(receipt.id, commandCodes.unaudit)
  // The receipt is no longer audited either, but the message is about the voided invoice. The new
  // invoice below is the one refused for the state of its receipt.
  expect((await shop.send(`PUT ${path}/edit`, ofBill(1, { id }))).message).toBe('当前状态不支持修改操作！')
  expect((await shop.send(`POST ${path}/add`, ofBill(1))).message).toContain('不是已审核的单据')
})

test('a typed tax is kept in the entries, and an invoice that is sent twice is saved once', async () => {
  const body = ofBill(50, { taxAmount: 5.75, draft: 'a' })
  // The typed tax is not the proportional one, which would be 11.70 × 50 / 180 = 3.25, so 50 -
  // 5.75 = 44.25 shows that it was kept.
  const { id, price, hmxInvoiceInfoList } = await register(body)
  expect([price, hmxInvoiceInfoList[0].taxAmount]).toEqual([44.25, 5.75])
  expect((await register(body)).id).toBe(id)
  // Saved twice, the invoice would leave 80 instead of 130.
  expect((await left())[0]).toBe(130)

  // After this change, sending the first body again must neither return the old invoice nor
  // overwrite the new amount, so 180 - 40 = 140 stays open.
  await shop.ask(`PUT ${path}/edit`, { ...ofBill(40), id, draft: 'theirs' })
  expect((await shop.send(`POST ${path}/add`, body)).message).toContain('已被他人修改')
  expect((await left())[0]).toBe(140)
})

test('the tax of a line that is invoiced in parts is divided among its invoices', async () => {
  await register(ofLine(0, 56.5))
  await register(ofLine(0, 45.2))
  // The two parts cover the line fully, and their taxes add up to its 11.70.
  expect((await queried(0)).map(({ taxAmount }: { taxAmount: number }) => taxAmount).sort()).toEqual([5.2, 6.5])

  const parts = [0, 1].map((place) => ({ orderId: receipt.id, orderInfoId: receipt.lines[place].id }))
  const hmxInvoiceInfoList = parts.map((part) => ({ ...part, nowInvoiceAmount: 10 }))
  const both = await register(ofBill(20, { invoiceWay: '0', hmxInvoiceInfoList }))
  // 10 of the first line carry 11.70 × 10 / 101.7, rounded to 1.15; the second line has no tax.
  expect([both, ...both.hmxInvoiceInfoList].map(({ taxAmount }) => taxAmount)).toEqual([1.15, 1.15, 0])
})

// The changes are functions because this table is built before `beforeEach` has created the shop.
// Each makes one thing wrong in an otherwise valid invoice of 10.
test.for([
  [() => ({ hmxCompanyId: shop.addPartner('乙') }), '不是该往来单位的单据'],
  [() => ({ type: '1' }), '开票的单据不存在'],
  [() => ({ invoicePrice: 11 }), '开票金额不等于明细金额'],
  [() => ({ taxAmount: 13 }), '税额不能大于价税合计'],
] as const)('an invoice is refused: %s', async ([change, message]) => {
  expect((await shop.send(`POST ${path}/add`, ofBill(10, change()))).message).toContain(message)
})

test('invoices show no purchase prices to a user who may not see costs', async () => {
  const { id } = await register(ofLine(0, 5))
  const clerk = shop.hire({ 进项发票信息: ['view'], '发票明细查询（按商品）': ['view'] })
  const replies = [
    await billToInvoice(clerk),
    await clerk.ask(`GET ${path}/queryById`, { id }),
    await clerk.ask('GET /hmxInvoiceInfo/hmxInvoiceInfo/invoiceInfoQuery', { invoiceWay: 0 }),
  ]
  // Lists the figures that would give a price away, such as 175 = 180 - 5 and 96.7 = 101.7 - 5.
  // The colon and the closing sign limit the match to whole numeric values, so digits inside texts
  // do not count.
  expect(JSON.stringify(replies)).not.toMatch(/:(180|200|175|113|87|101\.7|96\.7|78\.3|11\.7)[,}]/)
  // The clerk's right is for invoices of type 0; type 1 needs another.
  expect((await clerk.send(`GET ${path}/list`, { type: 1 })).success).toBe(false)
})

test('a user who is restricted to a warehouse does not read the total of an invoice that also covers another one', async () => {
  const lines = [line('1', 1, 40, { side: 'in', hmxStorehouseId: '2' })]
  const other = shop.save(billTypes.receipt, bill(partner, lines, { hmxStorehouseId: '2' }))
  shop.command(other.id, commandCodes.audit)
  // Both bills are covered in full, 180 and 40, so the first invoice totals 220 across two
  // warehouses.
  const covered = [receipt, other].map(({ id }, index) => ({ orderId: id, nowInvoiceAmount: [180, 40][index] }))
  await register(ofBill(220, { hmxInvoiceInfoList: covered }))
  await register(ofBill(40, { hmxInvoiceInfoList: [covered[1]] }))
  shop.setParameter('enable_storehouse_permission_area', '1')
  const clerk = shop.hire({ '发票明细查询（按单据）': ['view'] }, { storehouseIds: ['2'] })
  const { records } = await clerk.ask('GET /hmxInvoiceInfo/hmxInvoiceInfo/invoiceInfoQuery', { invoiceWay: 1 })
  // Both invoices have a row for the bill in warehouse 2. The total of the one that also covers
  // the other warehouse is masked, since 220 - 40 would reveal the 180.
  expect(records).toMatchObject([
    { nowInvoiceAmount: 40, invoicePrice: 40 },
    { nowInvoiceAmount: 40, invoicePrice: '******' },
  ])
  expect(JSON.stringify(records)).not.toMatch(/\b220\b/)
})

test.for([
  { allowed: '1', rows: 1 },
  { allowed: '2', rows: 0 },
])('a user who is restricted to a warehouse only sees invoices of its bills: %o', async ({ allowed, rows }) => {
  const { id } = await register(ofLine(0, 5))
  // An invoice without entries belongs to no warehouse, so both clerks see it. This explains `rows
  // + 1` and the 7 in the totals below.
  await register(ofBill(7, { invoiceWay: '2', hmxInvoiceInfoList: [] }))
  shop.setParameter('enable_storehouse_permission_area', '1')
  const rights = { '发票明细查询（按商品）': ['view'], 进项发票信息: ['view', 'cancel'] }
  const clerk = shop.hire(rights, { storehouseIds: [allowed] })
  const { records } = await clerk.ask('GET /hmxInvoiceInfo/hmxInvoiceInfo/invoiceInfoQuery', { invoiceWay: 0 })
  expect(records).toHaveLength(rows)

  const query = { type: 0, orderFlag: 1, pageNo: 1 }
  expect(await clerk.ask(`GET ${path}/listTotal`, query)).toEqual({ totalCount: rows + 1, invoicePrice: rows * 5 + 7 })
  expect(await clerk.ask(`GET ${path}/preOrNextOrder`, query)).toMatchObject({ total: rows + 1 })
  // Reading comes before voiding. Both `id` and `invoiceId` are sent because the two requests name
  // the invoice differently.
  for (const action of ['queryById', 'invoiceCancel'])
    expect((await clerk.send(`GET ${path}/${action}`, { id, invoiceId: id })).success, action).toBe(Boolean(rows))
})

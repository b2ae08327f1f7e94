/*
 * Tests purchases, sales and their orders, from the requests of the pages down to the balances in
 * the ledgers. Every test starts with a fresh business that has received 100 nails at 4 and still
 * owes the supplier 400, and the expected figures build on that. The helpers save and audit bills
 * directly, while the tests of the page formats go through `shop.ask` or `shop.send`. Most amounts
 * are small enough to check by hand.
 */
import { billTypes, commandCodes } from '@rules/bill/numbers'
import { beforeEach, expect, test } from 'vitest'
import { billKinds } from '@rules/bill/kinds'
import type { BillLine, TradeBill } from '@rules/bill/types'
import { balance, type Ledger } from '../../ledger/entries'
import { fromUnits } from '../../ledger/units'
import { bookedMoves } from '../../ledger/postings'
import { serialsIn } from '../../ledger/serials'
import { stockOf } from '../../ledger/stock'
import { carriers } from '../../records/carriers'
import { bill, createBusiness, deliveryRequest, line } from '../../testing'
import { bills, type StoredBill } from '../bill/store'

/**
 * These are replaced before each test. The helpers below read them when called, so they work only
 * inside a test.
 */
let shop: ReturnType<typeof createBusiness>
let nail: string
let partner: string

const audited = (kind: number, lines: BillLine[], more: Partial<TradeBill> = {}) =>
  shop.command(shop.save(kind, bill(partner, lines, more)).id, commandCodes.audit) as StoredBill<TradeBill>
const buy = (number: number, price: number) => audited(billTypes.receipt, [line(nail, number, price, { side: 'in' })])
/**
 * The default partner is looked up at each call, so it is the one of the running test.
 */
const balanceOf = (ledger: Ledger, subject = partner) => fromUnits(balance(ledger, subject))
/**
 * The payment and the account row carry the same amount, so that the money entries agree.
 */
const paying = (paid: number) => ({ paid, accounts: [{ bankId: '1', bankName: '', price: paid }] })
/**
 * Calls in the first line of a bill only. The empty `id` makes it a new line, and `callDocumentId`
 * ties it to its source, whose price and unit it keeps.
 */
const calling = ({ kind, lines: [source] }: StoredBill<TradeBill>, side: 'in' | 'out', number: number) => [
  { ...source, id: '', side, number, callDocumentId: source.id, callDocumentType: String(kind) },
]

beforeEach(() => {
  shop = createBusiness()
  nail = shop.addGoods('钉子')
  partner = shop.addPartner('单位')
  // Nothing is paid, so this leaves 400 in the payables.
  buy(100, 4)
})

/**
 * Two units of 3 pieces at 50 make 100 and move 6 pieces. The wrong goods name is sent on purpose:
 * the answer must hold the name from the record.
 */
const sentLine = (more: object = {}) => ({
  id: '',
  goodsId: nail,
  goodsName: '别的名字',
  number: '2.00',
  unit: '3个',
  unit_id: '',
  hmxStorehouseId: '1',
  goodsPrice: 50,
  discountRate: 100,
  discountUnitPrice: '50.00',
  taxRate: 0,
  taxUnitPrice: '50.00',
  isGive: '1',
  isGift: '1',
  ...more,
})

const sale = { head: 'saleStorehouseOrderPage', lines: 'hmxSaleStorehouseOrderInfoList', load: 'getBuyOrderById' }
const purchase = { head: 'buyOrderPage', lines: 'hmxBuyOrderInfoList', load: 'getBuyOrderById' }
const saleHead = { hmxOutStorehouseId: '1', orderDiscountPrice: '10.00', collectionPrice: '30' }
const purchaseHead = { hmxStorehouseId: '1', rebatePrice: '10.00', payPrice: 30 }
/**
 * From 100, the rebate of 10 leaves 90, and the payment of 30 leaves 60 owed.
 */
const traded = { allPrice: 100, receivablePrice: 90, owePrice: 60, closingStatus: '1' }

/**
 * For each kind: what its page sends (`sent`) and reads (`read`), and how the audit changes the stock, payables,
 * receivables and the account (`changes`).
 */
const kinds = [
  {
    kind: 1,
    head: 'purchaseOrderPage',
    lines: 'hmxPurchaseOrderInfoList',
    load: 'getPurchaseOrderById',
    sent: { type: 1, hmxStorehouseId: '1', rebatePrice: 10, depositPrice: 30, arrivalTime: '2030-01-02' },
    row: -30,
    read: { purchaseOrderStatus: '0', status: 0, purchaseOrderPrice: 90, owePrice: 60, arrivalTime: '2030-01-02' },
    changes: [0, -30, 0, -30],
  },
  {
    kind: 5,
    head: 'saleOrderPage',
    lines: 'hmxSaleOrderInfoList',
    load: 'getOrderById',
    sent: { type: 1, hmxStorehouseId: '1', orderDiscountPrice: 10, depositPrice: '30', isSupplement: '1' },
    row: -30,
    read: { orderState: '0', performState: 0, orderAllPrice: 100, arrearsPrice: 60, isSupplement: '1' },
    changes: [0, 0, -30, 30],
  },
  { ...purchase, kind: 2, sent: { buyType: '2', ...purchaseHead }, read: traded, changes: [6, 60, 0, -30] },
  { ...purchase, kind: 3, sent: { buyType: '3', ...purchaseHead }, read: traded, changes: [-6, -60, 0, 30] },
  { ...sale, kind: 6, sent: { orderType: '6', ...saleHead }, read: traded, changes: [-6, 0, 60, 30] },
  { ...sale, kind: 7, sent: { orderType: '7', ...saleHead }, read: traded, changes: [6, 0, -60, -30] },
  {
    ...purchase,
    kind: 4,
    marks: [{ status: '1', number: 1 }, { status: '2' }],
    row: -30,
    sent: { buyType: '4', hmxStorehouseId: '1', hmxOutStorehouseId: '1', payPrice: -30 },
    read: { InAllPrice: 50, OutAllPrice: 100, receivablePrice: -50, owePrice: -20 },
    changes: [-3, -20, 0, 30],
  },
  {
    ...sale,
    kind: 8,
    marks: [{ saleOrderType: '1', number: 1 }, { saleOrderType: '2' }],
    sent: { orderType: '8', hmxStorehouseId: '1', ...saleHead },
    read: { InAllPrice: 50, OutAllPrice: 100, receivablePrice: 40, owePrice: 10 },
    changes: [-3, 0, 10, 30],
  },
]

// The exchanges send two lines, made from `marks`: one unit comes in for 50 and two go out for
// 100, so the stock falls by 3 pieces. For kind 8 that is 50, less a rebate of 10 and a payment of
// 30, which leaves 10.
test.for(kinds)('kind $kind is saved, sent back as it was read, browsed, audited and taken back', async (one) => {
  const {
    kind,
    head,
    lines,
    load,
    sent,
    read,
    changes,
    row = 30,
    marks = [{}],
  } = one as typeof one & { row?: number; marks?: object[] }
  const { path } = billKinds[kind]
  // Measured from the state after `beforeEach`, so a bill without effect gives four zeros.
  const figures = () => [
    stockOf(nail).number - 100,
    balanceOf('payable') - 400,
    balanceOf('receivable'),
    balanceOf('account', '1'),
  ]
  const saved = await shop.ask(`POST ${path}/add`, {
    [head]: { ...sent, hmxCompanyId: partner, [lines]: marks.map(sentLine) },
    collectionPayPage: { hmxCollectionPayInfoList: [{ bankId: '1', price: row }] },
  })
  const { id } = saved[head]
  // `toMatchObject` compares only the fields named here, so an answer may hold more.
  expect(saved[head]).toMatchObject({ ...read, hmxCompanyId_dictText: '单位' })
  expect(saved[head][lines][0]).toMatchObject({
    goodsId_dictText: '钉子',
    goodsName: '钉子',
    goodsPrice: 50,
    unitScale: 3,
  })
  expect(saved.collectionPayPage).toMatchObject({
    orderId: id,
    hmxCollectionPayInfoList: [{ bankName: '一仓现金', price: row }],
  })

  // The whole answer is sent back unchanged, as a page does when nothing was edited. Orders take
  // their edits by POST, the other kinds by PUT.
  const again = await shop.ask(`${[1, 5].includes(kind) ? 'POST' : 'PUT'} ${path}/edit`, saved)
  // Apart from the revision, saving again must not alter anything, or a bill would drift with each
  // edit.
  expect(again).toEqual({ ...saved, [head]: { ...saved[head], revision: 2 } })
  expect(await shop.ask(`GET ${path}/${load}`, { id })).toEqual(again)
  const { records } = await shop.ask(`GET ${path}/preOrNextOrder`, { type: kind, orderFlag: 1, pageNo: 1, pageSize: 1 })
  expect(records).toEqual([again])

  // Code 5 audits the bill and code 20 takes it back, after which no trace may remain in the
  // figures.
  await shop.ask(`GET ${path}/changeStatus`, { id, code: 5 })
  expect(figures()).toEqual(changes)
  await shop.ask(`GET ${path}/changeStatus`, { id, code: 20 })
  expect(figures()).toEqual([0, 0, 0, 0])
})

const deliveries = billKinds[billTypes.delivery].path

test('a saved bill is returned with its colours, chosen serial numbers and logistics', async () => {
  const shirt = shop.addGoods('衬衫', {
    specialFunctionType: '1',
    specialFunctionColorId: '7',
    specialFunctionSizeId: '8',
  })
  const drill = shop.addGoods('电钻', { specialFunctionType: '2' })
  const cells = (number: number) => ({
    attributeOrderInfoRequest: [{ goodsId: shirt, colorId: '7', sizeId: '8', number }],
  })
  audited(billTypes.receipt, [
    line(shirt, 5, 1, { side: 'in', ...cells(5) }),
    line(drill, 1, 1, { side: 'in', serialNumberList: [{ hmxSerialNumber1: 'S1' }] }),
  ])
  // The delivery below names the drill by the id of its serial number in stock, so the receipt
  // must be audited before.
  const [{ id: serialNumberId }] = serialsIn(drill, '1')
  const hmxExpressId = carriers.add({ expressName: '快运', expressStatus: '0' }).id
  // The lines come to 20 and 80. The carrier collects 60 of these 100, so the partner owes 40.
  const { saleStorehouseOrderPage } = deliveryRequest(partner, [
    line(shirt, 2, 10, cells(2)),
    line(drill, 1, 80, { serialNumberId } as object),
  ])
  const logistics = {
    expressStatus: '0',
    hmxExpressId,
    expressPrice: 20,
    expressPayStatus: '1',
    expressPayPrice: '60.00',
  }
  const saved = await shop.ask(`POST ${deliveries}/add`, {
    saleStorehouseOrderPage: { ...saleStorehouseOrderPage, ...logistics },
    hmxExpressDetailVo: { collectionPayPage: { hmxCollectionPayInfoList: [{ bankId: '2', price: 20 }] } },
  })

  // Ids are not predictable, so any text that is not empty will do.
  const id = expect.stringMatching(/./)
  // `useNumber` is the stock of 5 shirts; the 2 on this saved bill are not taken off.
  const sizeList = [{ id, sizeId: '8', number: 2, useNumber: 5 }]
  expect(saved).toMatchObject({
    saleStorehouseOrderPage: {
      owePrice: 40,
      hmxSaleStorehouseOrderInfoList: [
        { attributeGoodsResponse: [{ id: shirt, attributeList: [{ colorId: '7', sizeList }] }] },
        { serialNumberId, serialNumberList: [{ hmxSerialNumber1: 'S1' }] },
      ],
    },
    expressCollectionPayPage: { id, orderType: '32', price: 60 },
    hmxExpressDetailVo: {
      hmxExpressDetail: { id, collectionPrice: 60, isPay: '1' },
      collectionPayPage: {
        id,
        orderType: '34',
        balance: 0,
        hmxCollectionPayInfoList: [{ id, bankId: '2', price: 20 }],
      },
    },
  })
  // After the audit the carrier owes the 60 he collects, and the freight of 20 is an expense paid
  // from account 2.
  shop.command(saved.saleStorehouseOrderPage.id, commandCodes.audit)
  expect([
    balanceOf('carrierReceivable', hmxExpressId),
    balanceOf('expense', 'freight'),
    balanceOf('account', '2'),
  ]).toEqual([60, 20, -20])
})

test('an id with leading zeros refers to the same record, also in the ledgers', async () => {
  // If the zeros were kept, the entries would go to other subjects, and the balances below would
  // miss the 9 and the nail that left.
  const sent = deliveryRequest(`0${partner}`, [line(`0${nail}`, 1, 9, { hmxStorehouseId: '01' })])
  shop.command((await shop.ask(`POST ${deliveries}/add`, sent)).saleStorehouseOrderPage.id, commandCodes.audit)
  expect([balanceOf('receivable'), stockOf(nail, '1').number]).toEqual([9, 99])
})

test('an order is completed by its last delivery, and reopened when that is taken back', async () => {
  // The deposit of 100 puts the receivables at -100 before anything is delivered.
  const order = audited(billTypes.salesOrder, [line(nail, 10, 30, { side: 'none', unitScale: 3 })], paying(100))
  const state = async () => {
    const { saleOrderPage } = await shop.ask(`GET ${billKinds[billTypes.salesOrder].path}/getOrderById`, {
      id: order.id,
    })
    const [{ deliverNumber, notDeliverNumber, terminationQuantity }] = saleOrderPage.hmxSaleOrderInfoList
    // The state of the order, then its delivered, open and terminated quantities, which add up to
    // 10 throughout.
    return [saleOrderPage.performState, deliverNumber, notDeliverNumber, terminationQuantity]
  }
  const first = audited(billTypes.delivery, calling(order, 'out', 4))
  // This one is only saved, so it does not count as delivered yet.
  const second = shop.save(billTypes.delivery, bill(partner, calling(order, 'out', 6)))
  // Four units at 30 make 120, which after the deposit leaves 20 to receive.
  expect([await state(), balanceOf('receivable')]).toEqual([[0, 4, 6, 0], 20])
  // An order cannot be un-audited while an audited delivery depends on it, and the message names
  // that delivery.
  expect(() => shop.command(order.id, commandCodes.unaudit)).toThrow(first.orderNumber)

  shop.command(second.id, commandCodes.audit)
  expect(await state()).toEqual([1, 10, 0, 0])
  shop.command(second.id, commandCodes.unaudit)
  expect(await state()).toEqual([0, 4, 6, 0])

  // Stopping the order turns the 6 open units into terminated ones.
  await shop.ask(`GET ${billKinds[billTypes.salesOrder].path}/stopOrder`, { id: order.id, code: 2, compulsory: 1 })
  expect(await state()).toEqual([2, 4, 0, 6])
  expect(() => shop.command(second.id, commandCodes.audit)).toThrow('已终止')
  // What the first delivery gives back is terminated as well, since a stopped order does not
  // reopen.
  shop.command(first.id, commandCodes.unaudit)
  expect(await state()).toEqual([2, 0, 0, 10])
  // The first delivery can be audited again although the order is stopped, while the second was
  // refused above.
  shop.command(first.id, commandCodes.audit)
  expect(await state()).toEqual([2, 4, 0, 6])
  expect(() => shop.command(order.id, commandCodes.cancel)).toThrow(first.orderNumber)
  // The delivery has to go first. Cancelling the order then returns the deposit, so both balances
  // end at 0.
  shop.command(first.id, commandCodes.reverse)
  shop.command(order.id, commandCodes.cancel)
  expect([balanceOf('receivable'), balanceOf('account', '1')]).toEqual([0, 0])
})

test('an order that the user has completed stays completed, and only audited orders can be executed', () => {
  const order = audited(billTypes.purchaseOrder, [line(nail, 10, 4, { side: 'none' })])
  const receipt = audited(billTypes.receipt, calling(order, 'in', 1))
  // Completed by hand with only 1 of 10 received. Un-auditing the receipt must not reopen this
  // order, unlike one that its deliveries completed.
  shop.command(order.id, commandCodes.complete)
  shop.command(receipt.id, commandCodes.unaudit)
  expect(bills.head(order.id)!.execution).toBe(1)
  shop.command(order.id, commandCodes.reverse)
  // The message says that the order is not in the audited state.
  expect(() => shop.command(receipt.id, commandCodes.audit)).toThrow(`${order.orderNumber}不是已审核状态`)
})

test('returned goods have the cost with which they were delivered, even if that is corrected later', () => {
  // 100 nails at 4 and 100 at 8 give an average cost of 6.
  const dear = buy(100, 8)
  const delivery = audited(billTypes.delivery, [line(nail, 10, 20)])
  buy(100, 50)
  const back = audited(billTypes.salesReturn, calling(delivery, 'in', 4))
  const value = () => fromUnits(bookedMoves(back.id)[0].value)
  // Four nails at the cost of 6 at delivery; the later purchase at 50 has no influence.
  expect(value()).toBe(24)
  expect(() => shop.command(delivery.id, commandCodes.reverse)).toThrow(back.orderNumber)
  // Without the purchase at 8 the delivery cost 4 a piece, so the value of the return falls to 16
  // as well.
  shop.command(dear.id, commandCodes.unaudit)
  expect(value()).toBe(16)
})

test('if a supplier refunds more than the cost of returned goods, the difference lowers the expenses', () => {
  // The supplier refunds 50 for goods that cost 40. The 10 goes to the expenses, and the cost of
  // the remaining nails stays at 4.
  audited(billTypes.purchaseReturn, [line(nail, 10, 5)])
  expect([balanceOf('expense', 'costDifference'), stockOf(nail).costPrice]).toEqual([-10, 4])
})

test('a user who accepts to exceed the credit limit when saving is not asked again at the audit', () => {
  shop.setParameter('prompt_credit_limit', '1')
  // A sale of 9 exceeds the limit of 5, so saving it without consent is refused.
  const sent = bill(shop.addPartner('客户', { receivableQuota: '5' }), [line(nail, 1, 9)])
  expect(() => shop.save(billTypes.delivery, sent)).toThrow('信用额度')
  // The consent is given only when saving; the audit gets none and must still succeed.
  expect(
    shop.command(shop.save(billTypes.delivery, sent, { compulsoryCredit: true }).id, commandCodes.audit).status,
  ).toBe(5)
})

test('who reverses a receipt whose goods have left is asked if his request names the consent, and else refused', async () => {
  // The only receipt so far, from `beforeEach`. With one nail sold, reversing it would leave a
  // stock of -1.
  const [{ id }] = bills.find({ kinds: [2] })
  audited(billTypes.delivery, [line(nail, 1, 9)])
  const reverse = (more = {}) =>
    shop.send(`GET ${billKinds[billTypes.receipt].path}/changeStatus`, { id, code: 20, ...more })
  // A request without the field is refused, `0` gets the code 49 that asks the user, and `1` goes
  // through. The order matters, because the last call does reverse the receipt.
  expect(await reverse()).toMatchObject({ code: 500, message: '商品钉子库存不足' })
  expect(await reverse({ negativeInventory: '0' })).toMatchObject({ code: 49, message: '钉子' })
  expect(await reverse({ negativeInventory: '1' })).toMatchObject({ code: 200 })
})

/*
 * Checks settlements from the reply to the request body, and the checks that run before saving.
 * Bills come either from a server reply, through readSettlement, or from the helper that imitates
 * user input. Both kinds are then written with writeSettlement through the same JSON round trip.
 * The last table skips writing and feeds its bills to the checks of the definition's editor.
 */
import { firstRefusal } from '@/features/bill/checks'
import { newBill } from '@/features/bill/state'
import type { Permissions } from '@/common/utils/permissions'
import { storage } from '@/platform/storage'
import { settlementTypes } from '@rules/bill/settlement'
import { beforeEach, expect, test } from 'vitest'
import { carrierCollection, carrierPayment, freight } from './carriers'
import type { SettlementBill, SettlementDefinition } from './definition'
import { collection, payment } from './partners'
import { billDefinitionOf } from './editor'
import { readOpenBill, readSettlement, writeSettlement } from './wire'

beforeEach(() => storage.set('account_book_id', 'B'))

/**
 * The round trip through JSON drops undefined fields, so the expectations see the body as the
 * server would receive it.
 */
const sent = (definition: SettlementDefinition, bill: SettlementBill) =>
  JSON.parse(JSON.stringify(writeSettlement(definition, bill)))

/** A new settlement with money on one account, a ticked open bill for each amount, and one that is not ticked. */
function entered(
  definition: SettlementDefinition,
  price: number,
  amounts: number[],
  more: Partial<SettlementBill> = {},
) {
  const open = readOpenBill(definition, { settlementOrderNumber: 'CGRKD1' })
  // Later spreads win: the blank bill of the definition first, then the new-bill values, then the
  // entered data. The last line keeps check false, so it must never reach a request or count
  // towards a total.
  const bill: SettlementBill = {
    ...billDefinitionOf(definition).blank(),
    ...newBill(),
    hmxCompanyId: 'c',
    settlementTypeId: settlementTypes[definition.kind.type].usual,
    accounts: [{ bankId: 'a', bankName: '现金', price }],
    lines: [...amounts.map((thisPrice) => ({ ...open, thisPrice, check: true })), open],
  }
  // Overrides come last, so a case can empty the accounts or the partner that were just filled in.
  return { ...bill, ...more }
}

// The collection definition also names purchase orders and plans, because both partner definitions
// share one text table. The abbreviations are lower case there, yet must match upper-case numbers.
test.each([
  ['XSCKD20270102001', '销售应收款'],
  ['XSDD20261231001', '预收定金'],
  ['CGDD20261231001', '预付定金'],
  ['SCJHD20261231001', '预收定金'],
])('the open item of %s tells what it is for: %s', (settlementOrderNumber, type) =>
  expect(readOpenBill(collection, { settlementOrderNumber }).type).toBe(type),
)

test('saving a settlement sends back all fields of the reply, and computes its amounts again', () => {
  const open = {
    settlementOrderNumber: 'CGRKD20210608003',
    documentOrderId: 'd',
    orderType: 2,
    startTime: '2021-06-08',
  }
  // Nothing in the form edits allPrice or planDate. The text with its thousands separator and the
  // null must come back unchanged.
  const line = {
    ...open,
    id: 'l',
    allPrice: '1,500.00',
    offPrice: 100,
    surplusPrice: 1400,
    thisPrice: 320,
    planDate: null,
  }
  const head = {
    id: 'h',
    orderNumber: 'FKJSD1',
    orderStatus: '0',
    isReplacementOrder: '0',
    collectionTime: '2021-06-09',
    hmxCompanyId: 'c',
    hmxCompanyId_dictText: '甲',
    settlementTypeId: '4',
    discountPrice: 20,
    sysUserId: 's',
    createOrderDate: '2021-06-10',
    createBy: 'admin',
    rebatePrice: 0,
    price: -300,
  }
  const bill = readSettlement(payment, {
    hmxSettlementOrderPage: { ...head, remark: null, hmxSettlementOrderInfoList: [line] },
    collectionPayPage: { id: 'm', hmxCollectionPayInfoList: [{ id: 'r', bankId: 'a', bankName: '现金', price: 300 }] },
    extendFields: null,
  })
  // Account and line both rise by 100, so the bill still balances: 400 paid plus the discount of
  // 20 equals the 420 written off.
  bill.accounts[0].price = 400
  bill.lines[0].thisPrice = 420

  const ofBook = { hmxAccountBookId: 'B', isBegin: 1, payType: 2, companyId: 'c' }
  const body = sent(payment, bill)
  // The whole object is compared, so an extra field would fail too. The price is 420 with the
  // discount, while the account row keeps the 400 really paid.
  expect(body.collectionPayPage).toEqual({
    id: 'm',
    ...ofBook,
    isDeposit: 0,
    orderType: '15',
    companyType: '2',
    settlementStatus: '0',
    settlementType: '4',
    status: 2,
    price: 420,
    receivablePrice: 420,
    balance: 0,
    hmxCollectionPayInfoList: [
      { id: 'r', bankId: 'a', bankName: '现金', price: 400, remark: '', open: false, ...ofBook, companyType: 2 },
    ],
  })
  // The loaded price of -300 has to give way to -400. The line has no type of its own, so its text
  // comes from the number CGRKD20210608003.
  expect(body.hmxSettlementOrderPage).toMatchObject({
    ...head,
    isSupplement: true,
    hmxCompanyName: '甲',
    hmxAccountBookId: 'B',
    summary: '[现金,400.00]',
    orderType: 15,
    companyType: 2,
    balance: 0,
    allPrice: 400,
    price: -400,
    thisPrice: '420.00',
    hmxSettlementOrderInfoList: [{ ...line, thisPrice: 420, check: true, type: '采购应付款' }],
  })
  expect(body.extendFields).toEqual([])
})

const charged = { discountPrice: 5, serviceCharge: 2 }
const settled = (price: number) => ({ price, receivablePrice: price, balance: 0, status: 2 })
/**
 * A prepayment of 100 is sent with all three amounts negative and status 0, since nothing has been
 * written off yet.
 */
const prepaid = { price: -100, receivablePrice: -100, balance: -100, status: 0 }

// Each case has 100 on its account. A discount of 5 adds to what is settled, giving 105. A service
// charge of 2 adds to a carrier collection, 100 + 5 + 2 = 107, but is taken off a carrier payment
// or freight, 100 + 5 - 2 = 103.
test.for([
  { of: collection, more: { discountPrice: 5 }, money: { ...settled(105), payType: 1 }, head: {}, lacks: 'price' },
  {
    of: collection,
    more: { settlementTypeId: '2' },
    money: prepaid,
    head: { hmxSettlementOrderInfoList: [] },
    lacks: 'price',
  },
  { of: payment, more: { settlementTypeId: '5' }, money: prepaid, head: { price: -100 }, lacks: 'serviceCharge' },
  {
    of: carrierCollection,
    more: charged,
    money: { ...settled(107), payType: 1 },
    head: { type: 7, price: 100, ...charged },
  },
  {
    of: carrierPayment,
    more: charged,
    money: { ...settled(103), companyType: '1' },
    head: { type: 8, companyType: 1 },
  },
  { of: freight, more: charged, money: settled(103), head: { hmxSettlementOrderInfoList: [{ type: '运费应付款' }] } },
  {
    of: freight,
    more: { settlementTypeId: '10' },
    money: prepaid,
    head: { type: 9, fklxStatus: '10', price: 100 },
    lacks: 'hmxSettlementOrderInfoList',
  },
])('the amounts of $of.kind.name with $more', ({ of, more, money, head, lacks = 'check' }) => {
  // The ticked line gets the expected total, so the sum written off agrees with the amount to
  // settle.
  const body = sent(of, entered(of, 100, [Math.abs(money.price)], more))
  expect(body.collectionPayPage).toMatchObject(money)
  // Arrays must match in length here, so the freight case also proves that the unticked line is
  // left out.
  expect(body.hmxSettlementOrderPage).toMatchObject(head)
  expect(body.hmxSettlementOrderPage).not.toHaveProperty(lacks)
})

// The amounts 0.1 and 0.2 must equal 0.3 despite binary fractions, and -50 with 50 may settle at
// zero. The carrier payment balances, as 100 less a charge of 100 is 0, but is refused because its
// only line is zero. The refund of 80 - 50 = 30 also balances and is refused for its sign.
test.for<[SettlementDefinition, number, number[], Partial<SettlementBill>, string | undefined]>([
  [payment, 0.3, [0.1, 0.2], {}, undefined],
  [payment, 0, [-50, 50], {}, undefined],
  [payment, 100, [100], { accounts: [] }, '请至少添加一个账户！'],
  [payment, 100, [100], { hmxCompanyId: '' }, '供应商不能为空，请选择！'],
  [payment, 100, [], {}, '请先选择核销应付明细'],
  [collection, 100, [99.99], {}, '本次收款金额合计与账户收款明细中的金额合计不一致！'],
  [collection, 0, [], { settlementTypeId: '2' }, '预付款金额不能为0！'],
  [collection, -30, [-50, 20], { settlementTypeId: '3' }, undefined],
  [collection, 30, [80, -50], { settlementTypeId: '3' }, '退款请输入负数'],
  [payment, 30, [-30], { settlementTypeId: '6' }, '退款请输入负数'],
  [carrierPayment, 100, [0], { serviceCharge: 100 }, '明细中收款金额不能全为0'],
  [freight, 0, [-50, 50], {}, undefined],
  [freight, 50, [], { settlementTypeId: '10' }, undefined],
])('the check before a settlement is saved: case %#', async ([definition, price, amounts, more, refusal]) => {
  const bill = entered(definition, price, amounts, more)
  // Only the first refusal is compared, so the order of the checks matters: without accounts the
  // totals differ as well, yet the missing account has to be reported.
  expect(await firstRefusal(billDefinitionOf(definition).checks, bill, { XinZeng: true } as Permissions)).toBe(refusal)
})

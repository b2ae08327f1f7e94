/*
 * Checks what tradePrintData hands on for printing and sharing. The tests build small bills from a
 * blank one, turn them into print data, and read the result directly, through the field tables of
 * the print template, or through sharedBill. The last test also takes in the two stock kinds that
 * bring a printData function of their own.
 */
import { readLine } from '@/features/lines/wire'
import { onPoster, sharedBill } from '@/features/share/sharedBill'
import { otherInbound, otherOutbound } from '@/features/stock/otherMoves'
import { blankTradeBill } from '@rules/bill/blank'
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import { sharedTypes } from '@rules/bill/shared'
import type { Side, TradeBill } from '@rules/bill/types'
import { bill as fieldTables } from '@rules/print/fields'
import { expect, test } from 'vitest'
import type { TradeDefinition } from './definition'
import { tradePrintData } from './printData'

/**
 * Two pieces per line, so a price of 50 gives an amount of 100, and a price of 30 gives 60.
 */
const line = (side: Side, salePrice: number) => readLine({ goodsName: '钉', number: 2, salePrice }, side)

// With one side, 100 - 3 = 97 is due. With two sides, only the difference counts: 100 - 60 - 3 =
// 37.
test.each<[number, Side[], string]>([
  [1, ['none'], '合计金额100 优惠金额3 应付金额97 付款账户现金,工行 预付定金20'],
  [2, ['in'], '合计金额100 优惠金额3 应付金额97 付款账户现金,工行 本次付款20'],
  [3, ['out'], '合计金额100 优惠金额3 应退金额97 退款账户现金,工行 本次退款20'],
  [4, ['in', 'out'], '优惠金额3 换货差额37 付款账户现金,工行 本次付款20'],
  [5, ['none'], '合计金额100 优惠金额3 应收金额97 收款账户现金,工行 预收定金20'],
  [6, ['out'], '合计金额100 优惠金额3 应收金额97 收款账户现金,工行 本次收款20'],
  [7, ['in'], '合计金额100 优惠金额3 应退金额97 退款账户现金,工行 本次退款20'],
  [8, ['out', 'in'], '优惠金额3 换货差额37 收款账户现金,工行 本次收款20'],
])('the print data of bill type %d fill the template', (type, sides, amounts) => {
  const bill: TradeBill = {
    ...blankTradeBill(),
    hmxStorehouseId: '1',
    hmxOutStorehouseId: sides[1] ? '2' : '',
    rebate: 3,
    paid: 20,
    accounts: ['现金', '工行'].map((bankName) => ({ bankId: bankName, bankName, price: 10 })),
    lines: sides.map((side, place) => line(side, place ? 30 : 50)),
  }
  const { billType, head } = tradePrintData({ kind: billKinds[type] } as TradeDefinition, bill, (id) => `${id}号仓`)
  const { billHead, billFoot } = fieldTables[billType]!
  // Joins each label with its value and skips empty values and zeros, so a field missing from the
  // head shows up as a missing label.
  const printed = (entries: typeof billHead) =>
    Object.values(entries).flatMap(({ name, props }) => (head[props] ? name + head[props] : []))

  expect(printed(billFoot).join(' ')).toBe(amounts)
  expect(printed(billHead).join(' ')).toMatch(sides[1] ? '换出仓库2号仓 换入仓库1号仓' : '仓库1号仓')
})

test('a payment that the server has hidden is not printed as 0', () => {
  // The hidden figure has to win over the 0 computed for this empty bill, while rebatePrice is not
  // hidden and keeps its real 0.
  const bill = { ...blankTradeBill(), passthrough: { head: { payPrice: '******', rebatePrice: 0 } } }
  const { head } = tradePrintData({ kind: billKinds[billTypes.receipt] } as TradeDefinition, bill, () => '')
  expect(head).toMatchObject({ payPrice: '******', rebatePrice: 0 })
})

test.each([
  [billTypes.delivery, 'owePrice', 30],
  [billTypes.salesOrder, 'arrearsPrice', 80],
])(
  'on bill type %d, a partner is asked for what is left after later payments, not for a used deposit',
  (type, field, left) => {
    // The bill itself comes to 100 - 20 = 80, but the server says 30. The delivery takes the 30,
    // and the order stays at 80.
    const bill = { ...blankTradeBill(), lines: [line('out', 50)], paid: 20, passthrough: { head: { [field]: 30 } } }
    const printed = tradePrintData({ kind: billKinds[type], asksToPay: true } as TradeDefinition, bill, () => '')
    expect([printed.head.owePrice, printed.orderMoney]).toEqual([left, left])
  },
)

test.each(sharedTypes)('a bill of type %d that was entered late is shared with its own date', (type) => {
  const bill = { ...blankTradeBill(), createOrderDate: '2026-05-20 09:30:00', isSupplement: true, date: '2026-04-02' }
  const other = [otherInbound, otherOutbound].find(({ kind }) => kind.type === type)
  // The stock kinds start from their own blank bill, so that their printData finds its fields, and
  // the shared fields are laid over it.
  const data = other
    ? other.printData!({ ...other.blank(), ...bill }, () => '')
    : tradePrintData({ kind: billKinds[type] } as TradeDefinition, bill, () => '')
  expect(sharedBill(data, {}, {}, onPoster).billDate).toBe('2026-04-02')
})

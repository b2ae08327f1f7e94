/*
 * Runs settlements through the same requests that the page and the phone send, then checks the
 * open items, the ledger balances and the refusals. `start` builds a business with one partner and
 * one carrier, and its helpers make trades, list what is open, and save, audit or reverse
 * settlements. Lines are matched to open items by position, so the order in which a test creates
 * its trades decides which amount settles which bill. Trades that are paid at once use account 1
 * and settlements use account 2, so the balance of account 2 comes from settlements alone.
 */
import { billTypes, commandCodes } from '@rules/bill/numbers'
import { expect, test } from 'vitest'
import type { Logistics, TradeBill } from '@rules/bill/types'
import { balance, type Ledger } from '../../ledger/entries'
import { fromUnits, toUnits } from '../../ledger/units'
import { postOpening } from '../../ledger/postings'
import { findLedgerFaults } from '../../ledger/consistency'
import { carriers } from '../../records/carriers'
import { bill, createBusiness, line } from '../../testing'
import { bills } from '../bill/store'

const path = '/hmxSettlementOrder/hmxSettlementOrder'
const balanceOf = (ledger: Ledger, subject: string) => fromUnits(balance(ledger, subject))

interface Open {
  orderType: number
  allPrice: number
  offPrice: number
  surplusPrice: number
}
/**
 * Each row reads: type, whole amount, part already settled, part still open.
 */
const figuresOf = (open: Open[]) => open.map((one) => [one.orderType, one.allPrice, one.offPrice, one.surplusPrice])

function start(receivableQuota = '') {
  const shop = createBusiness()
  const service = shop.addGoods('安装', { goodsNatureId: '2' })
  const partner = shop.addPartner('甲', { receivableQuota })
  const carrier = carriers.add({ expressName: '快运', expressStatus: '0' } as never).id

  // The first amount is the carrier's freight. The second is the goods money that passes through
  // the carrier: collected on a delivery, advanced on a receipt.
  const carried = (expressPrice: number, expressPayPrice: number): { logistics: Logistics } => ({
    logistics: {
      hmxExpressId: carrier,
      expressNumber: '',
      expressPayStatus: false,
      accounts: [],
      expressPrice,
      expressPayPrice,
    },
  })

  // Saves and audits a bill with a single line of quantity 1, so `price` is also its total. Only
  // audited bills appear among the open items.
  function trade(kind: number, price: number, more: Partial<TradeBill> = {}) {
    const side = ({ 2: 'in', 3: 'out', 5: 'none', 6: 'out', 7: 'in' } as const)[kind as 2]
    return shop.command(
      shop.save(kind, bill(partner, [line(service, 1, price, { side })], more)).id,
      commandCodes.audit,
    )
  }

  // Types 1 to 6 belong to partners and 7 to 9 to carriers, and each group has its own request
  // with its own field names.
  const open = (settlementTypeId: string, sysUserId = '') =>
    Number(settlementTypeId) < 7
      ? shop.ask(`POST ${path}/querySettlementOrderInfo`, { settlementTypeId, hmxCompanyId: partner, sysUserId })
      : shop.ask(`POST ${path}/queryExpressDsDfInfo`, { type: settlementTypeId, expressId: carrier, sysUserId })

  /** Saves a settlement that writes these amounts off the open bills, in their order. */
  async function save(orderType: number, settlementTypeId: string, price: number, amounts: number[], more = {}) {
    // Without amounts nothing is listed, which suits prepayments, since they have no lines.
    const listed = amounts.length ? await open(settlementTypeId) : []
    // `more` is spread last, so a test can replace the party or the whole list of lines as well as
    // add a discount or fee.
    const { hmxSettlementOrderPage } = await shop.ask(`POST ${path}/add`, {
      hmxSettlementOrderPage: {
        orderType,
        settlementTypeId,
        hmxCompanyId: orderType < 29 ? partner : carrier,
        hmxSettlementOrderInfoList: amounts.map((thisPrice, index) => ({ ...listed[index], thisPrice })),
        ...more,
      },
      collectionPayPage: { hmxCollectionPayInfoList: [{ bankId: '2', price }] },
    })
    return hmxSettlementOrderPage as { id: string; orderNumber: string }
  }

  const command = (action: string, { id }: { id: string }) => shop.ask(`GET ${path}/${action}`, { id })
  // Audits what it has saved. The saved bill is returned so that a test can reverse it or look for
  // its number in a refusal.
  async function settle(...settlement: Parameters<typeof save>) {
    const saved = await save(...settlement)
    await command('verify', saved)
    return saved
  }

  return { shop, partner, service, carrier, carried, trade, open, save, command, settle }
}

test('a customer’s opening, deposit, delivery, return and prepayment are listed and settled together', async () => {
  const { partner, trade, open, settle } = start()
  postOpening('2026-01-01', {
    entries: [{ ledger: 'receivable', subject: partner, reason: 'bill', amount: toUnits(50) }],
  })
  const paying = (price: number) => ({ paid: price, accounts: [{ bankId: '1', bankName: '', price }] })
  trade(5, 300, paying(30))
  const delivery = trade(6, 300, paying(100))
  trade(7, 40)
  await settle(14, '2', 20, [])
  // The order of 300 counts only with its deposit of 30, as a credit. The delivery has 200 left
  // after the 100 paid with it, and the return and the prepayment are credits too.
  expect(figuresOf(await open('1'))).toEqual([
    [17, 50, 0, 50],
    [5, -30, 0, -30],
    [6, 300, 100, 200],
    [7, -40, 0, -40],
    [14, -20, 0, -20],
  ])

  // The lines add up to 50 - 30 + 150 - 40 - 20 = 110, which the 109.5 received and the discount
  // of 0.5 cover exactly.
  await settle(14, '1', 109.5, [50, -30, 150, -40, -20], { discountPrice: 0.5 })
  expect(figuresOf(await open('1'))).toEqual([[6, 300, 250, 50]])
  expect(bills.head(delivery.id)).toMatchObject({ owed: 50, closingStatus: '1' })
  // 160 was open and 110 is settled, which leaves 50. Account 2 holds the prepayment of 20 and the
  // 109.5.
  expect([balanceOf('receivable', partner), balanceOf('account', '2'), balanceOf('expense', 'discountGiven')]).toEqual([
    50, 129.5, 0.5,
  ])
  expect(findLedgerFaults()).toEqual([])
})

test('if two settlements together exceed a debt, the second is refused until the first is reversed', async () => {
  const { shop, partner, trade, save, command } = start()
  const receipt = trade(2, 100)
  // Both can be saved against the same 100, because a saved settlement reserves nothing. The
  // conflict appears at the audit: after 70 only 30 is left for the 60.
  const [first, second] = [await save(billTypes.payment, '4', 70, [70]), await save(billTypes.payment, '4', 60, [60])]
  const verdicts = await Promise.all([first, second].map(({ id }) => shop.send(`GET ${path}/verify`, { id })))
  expect(verdicts.map(({ success }) => success)).toEqual([true, false])
  expect(verdicts[1].message).toBe(`单据${receipt.orderNumber}的本次核销金额超出了未结金额`)
  expect([balanceOf('payable', partner), balanceOf('account', '2')]).toEqual([30, -70])
  // The receipt cannot lose its audit while a settlement relies on it, and the refusal names that
  // settlement.
  expect(() => shop.command(receipt.id, commandCodes.unaudit)).toThrow(first.orderNumber)

  // The reversal opens the full 100 again, so the second settlement now fits and leaves 40.
  await command('redRush', first)
  expect(bills.head(receipt.id)).toMatchObject({ owed: 100, closingStatus: '0' })
  await command('verify', second)
  expect([balanceOf('payable', partner), balanceOf('account', '2')]).toEqual([40, -60])
})

test('a settlement shows what others have left open until its audit, and keeps that afterwards', async () => {
  const { shop, trade, save, command, settle } = start()
  trade(6, 100)
  const waiting = await save(14, '1', 50, [50])
  const shown = async () => {
    const { hmxSettlementOrderPage } = await shop.ask(`GET ${path}/getById`, { id: waiting.id })
    return figuresOf(hmxSettlementOrderPage.hmxSettlementOrderInfoList)
  }
  // The waiting settlement of 50 shows the 30 settled by another one, and loses it again when that
  // one is reversed.
  const other = await settle(14, '1', 30, [30])
  expect(await shown()).toEqual([[6, 100, 30, 70]])
  await command('redRush', other)
  expect(await shown()).toEqual([[6, 100, 0, 100]])

  // At the audit 20 of the 100 is settled, so the bill keeps 20 and 80, the state before its own
  // 50. The last 30 uses up the rest and must not change what is shown.
  await settle(14, '1', 20, [20])
  await command('verify', waiting)
  await settle(14, '1', 30, [30])
  expect(await shown()).toEqual([[6, 100, 20, 80]])
})

test('a collection lowers the debt that counts for the credit limit', async () => {
  const { shop, trade, settle } = start('100')
  shop.setParameter('prompt_credit_limit', '1')
  trade(6, 90)
  // 90 + 50 would exceed the limit of 100. After a collection of 40 the debt is 50, and another 50
  // reaches the limit exactly, which is still allowed.
  expect(() => trade(6, 50)).toThrow('信用额度')
  await settle(14, '1', 40, [40])
  expect(trade(6, 50).owed).toBe(50)
})

test('a prepayment that has been used or refunded cannot be taken back', async () => {
  const { partner, settle, command } = start()
  const prepayment = await settle(14, '2', 80, [])
  // The refund settles 30 of the prepayment's credit of 80 and takes the same amount out of the
  // account, so 50 remains on both sides.
  const refund = await settle(14, '3', -30, [-30])
  expect([balanceOf('receivable', partner), balanceOf('account', '2')]).toEqual([-50, 50])
  await expect(command('redRush', prepayment)).rejects.toThrow(refund.orderNumber)
})

test.for([
  { refund: '3', settlement: 14, debt: 6, credit: 7 },
  { refund: '6', settlement: 15, debt: 2, credit: 3 },
])('a refund without its minus sign is refused, though it could be written off: %o', async (kinds) => {
  const { trade, save } = start()
  trade(kinds.debt, 90)
  trade(kinds.credit, 30)
  // The lines add up to 60 - 30 = 30 and so match the amount paid. Only the check of the refund's
  // sign can refuse this one.
  await expect(save(kinds.settlement, kinds.refund, 30, [60, -30])).rejects.toThrow('负数')
  await save(kinds.settlement, kinds.refund, -30, [0, -30])
})

// The fee lowers what a carrier hands over and raises what it is paid, while the discount lowers
// both: 500 - 200 - 6 - 4 = 290, -100 + 200 + 6 - 4 = 102, and 30 + 25 + 6 - 4 = 57. `debts` holds
// what is left on the receivable and the payable side; the 55 is the unpaid freight.
test.for([
  { kind: 29, type: '7', listed: [500, -200], money: 290, account: 290, debts: [0, 55] },
  { kind: 30, type: '8', listed: [-500, 200], amounts: [-100, 200], money: 102, account: -102, debts: [400, 55] },
  { kind: 31, type: '9', listed: [30, 25], money: 57, account: -57, debts: [500, 200] },
])('a carrier is settled with its fee and a discount: $kind', async ({ kind, type, listed, money, ...expected }) => {
  const { carrier, carried, trade, open, settle } = start()
  trade(6, 500, carried(30, 500))
  trade(2, 300, carried(25, 200))
  expect((await open(type)).map(({ surplusPrice }: Open) => surplusPrice)).toEqual(listed)

  await settle(kind, type, money, expected.amounts ?? listed, { serviceCharge: 6, discountPrice: 4 })
  expect([balanceOf('carrierReceivable', carrier), balanceOf('carrierPayable', carrier)]).toEqual(expected.debts)
  expect([balanceOf('account', '2'), balanceOf('expense', 'fee')]).toEqual([expected.account, 6])
  expect(findLedgerFaults()).toEqual([])
})

test('a refused delivery that comes back takes the money back that the carrier was to collect', async () => {
  const { shop, partner, service, carrier, carried, trade, settle } = start()
  const [delivered] = trade(6, 500, carried(0, 500)).lines
  const more = { side: 'in', callDocumentId: delivered.id, callDocumentType: '6' } as const
  const { id } = shop.save(7, bill(partner, [line(service, 1, 500, more)], carried(0, 500)))
  shop.command(id, commandCodes.audit)
  expect(balanceOf('receivable', partner)).toBe(0)
  // No money moves, but the account row still counts because it names an account. The two amounts
  // cancel each other, and both carrier ledgers must end at zero.
  await settle(29, '7', 0, [500, -500])
  expect([balanceOf('carrierReceivable', carrier), balanceOf('carrierPayable', carrier)]).toEqual([0, 0])
})

test('open bills can be listed by handler, including those without one', async () => {
  const { shop, trade, open } = start()
  const [one, other] = [shop.call.user.id, shop.hire().user.id]
  ;[one, other, ''].forEach((sysUserId, index) => trade(6, 10 + index, { sysUserId }))
  const found = async (handler: string) => (await open('1', handler)).map(({ allPrice }: Open) => allPrice)
  expect([await found(one), await found('')]).toEqual([
    [10, 12],
    [10, 11, 12],
  ])
})

test('settlements with inconsistent amounts, types or bills are refused', async () => {
  const { shop, trade, open, save } = start()
  trade(6, 100)
  const [listed] = await open('1')
  // Two copies of 100 match the payment of 200, so the total is consistent and only the repeated
  // bill is wrong.
  const twice = { hmxSettlementOrderInfoList: [1, 2].map(() => ({ ...listed, thisPrice: 100 })) }
  // Each case breaks one rule and is otherwise plausible. In the last one the listed bill belongs
  // to the first partner, so it is not found among the items of the new one.
  const cases: [Parameters<typeof save>, string][] = [
    [[14, '1', 99.99, [100]], '不一致'],
    [[14, '1', 100, []], '请先选择核销明细'],
    [[14, '1', -5, [-5]], '账户金额不能小于0'],
    [[14, '2', 0, []], '预付款金额不能为0'],
    [[15, '1', 100, [100]], '结算类型不正确'],
    [[14, '1', 200, [], twice], '不能重复核销'],
    [[14, '1', 100, [100], { hmxCompanyId: shop.addPartner('乙') }], '不存在或未审核'],
  ]
  for (const [sent, refusal] of cases) await expect(save(...sent)).rejects.toThrow(refusal)
})

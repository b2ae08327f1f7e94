/*
 * Defines how settlements are computed, checked and posted, and which requests reach them.
 * `withOpenBills` replaces the sent figures of each line with those of the ledger, and `checkSave`
 * holds the bill's money against its lines. The audit stores the open amounts of that moment in
 * the lines, and the posting lowers the settled items, moves the accounts, and books discount and
 * fee. Prepayments take a shorter way through all of this, since they settle no items and instead
 * create a credit that later settlements can use.
 */
import { commandCodes } from '@rules/bill/numbers'
import {
  amountToSettle,
  cashDirection,
  isPrepayment,
  isRefund,
  moneyOf,
  refundFault,
  writtenOff,
} from '@rules/bill/settlement'
import { fixed } from '@rules/exact'
import { Refusal } from '../../core/api'
import { accounts, type Entry } from '../../ledger/entries'
import { toUnits } from '../../ledger/units'
import { accountName } from '../../records/moneyAccounts'
import { browse, commandByCode, commandRequest, load, postscript, save } from '../bill/actions'
import { audit, voidBill, redReverse } from '../bill/commands'
import { defineFamily } from '../bill/family'
import { nestedRecord } from '../bill/head'
import { accountEntries } from './payments'
import { debtFor, findOpenBill, settlementKinds } from './openBills'
import {
  listOpenBillsOfCarrier,
  listOpenBillsOfPartner,
  readSettlement,
  settlementToReply,
  settlementHeadToReply,
  withPresentAmounts,
  type SettlementBill,
} from './settlementWire'
import { bills, type StoredBill } from '../bill/store'

/**
 * Collection, payment and carrier settlements. A saved settlement does not reserve the debts that it settles: if
 * another one has settled them meanwhile, its audit is refused.
 */

/** Fills in the current figures of the open items that the lines settle. */
function withOpenBills(bill: SettlementBill & { kind: number }): SettlementBill {
  // Lines, discount and fee that were sent with a prepayment are dropped, so they can neither be
  // stored nor posted.
  if (isPrepayment(bill)) return { ...bill, lines: [], discountPrice: 0, serviceCharge: 0 }
  const settled = new Set<string>()
  const lines = bill.lines.map((line) => {
    // The search is limited to the party of the settlement, so another party's bill counts as not
    // found. A fully settled item is still found.
    const open = findOpenBill(bill.kind, bill.hmxCompanyId, line)
    if (!open) {
      // The head is needed only for the number in the message, which stays without one if there is
      // no such bill.
      const { orderNumber = '' } = bills.head(line.documentOrderId) ?? {}
      throw new Refusal(`核销的单据${orderNumber}不存在或未审核，请取消勾选或刷新明细`)
    }
    // The type is part of the key because one bill can have several items, such as the collected
    // money and the freight of one delivery.
    const key = `${open.documentOrderId}/${open.orderType}`
    if (settled.has(key)) throw new Refusal(`${open.settlementOrderNumber}不能重复核销`)
    settled.add(key)
    // The ledger's figures come last and so overwrite what the page sent. `id` and `thisPrice` are
    // not among them and keep the sent values.
    return { ...line, ...open }
  })
  return { ...bill, lines }
}

/**
 * A row with amount 0 is enough to count as an account, so debts and credits that cancel out can
 * be settled without money.
 */
function checkSave(bill: StoredBill<SettlementBill>): void {
  if (!bill.accounts.length) throw new Refusal('请至少添加一个账户！')
  if (!isRefund(bill) && bill.accounts.some(({ price }) => price < 0)) throw new Refusal('账户金额不能小于0')
  const wrongDirection = refundFault(bill)
  if (wrongDirection) throw new Refusal(wrongDirection)
  // A prepayment has no lines, so it must leave before the checks that require them.
  if (isPrepayment(bill)) {
    if (!moneyOf(bill)) throw new Refusal('预付款金额不能为0！')
    return
  }
  if (!bill.lines.length) throw new Refusal('请先选择核销明细')
  // Discount and fee are part of the comparison. A carrier who hands over 290 with a fee of 6 and
  // a discount of 4 settles 300; paying a carrier 102 with the same fee and discount settles 100.
  if (writtenOff(bill.lines) !== amountToSettle(bill.kind, bill)) throw new Refusal('核销金额合计与可结算金额不一致')
}

/**
 * The amounts are negative for an ordinary debt, as they reduce it. A prepayment of 20 is booked
 * as -20 in the first ledger of its kind, which makes it a credit.
 */
function debtEntries(bill: StoredBill<SettlementBill>): Entry[] {
  const settling = { subject: bill.hmxCompanyId, reason: 'money' } as const
  if (isPrepayment(bill)) {
    // The debts of partners name no type, so the item takes the settlement's own kind as its type.
    const [{ ledger, type = bill.kind }] = settlementKinds[bill.kind].debts
    return [{ ...settling, ledger, item: { type }, amount: -toUnits(moneyOf(bill)) }]
  }
  return bill.lines.map(({ documentOrderId, orderType: type, thisPrice }) => {
    // `withOpenBills` has refused lines without a matching debt, so there is one here. The sign
    // undoes that of the list: collected money listed as -500 when paying a carrier, with -100
    // settled, gives -100 in the ledger and leaves 400.
    const { ledger, sign } = debtFor(bill.kind, type)!
    return { ...settling, ledger, item: { bill: documentOrderId, type }, amount: -sign * toUnits(thisPrice) }
  })
}

export default defineFamily<SettlementBill>({
  kinds: Object.keys(settlementKinds).map(Number),
  actions: () => ({
    'POST add': save,
    'POST edit': save,
    'GET getById': load,
    'GET verify': commandRequest(audit),
    'GET redRush': commandRequest(redReverse),
    'GET changeStatus': commandByCode({ [commandCodes.cancel]: voidBill }),
    'GET preOrNextOrder': browse,
    'GET addPostScript': postscript,
    'POST querySettlementOrderInfo': listOpenBillsOfPartner,
    'POST queryExpressDsDfInfo': listOpenBillsOfCarrier,
  }),

  requestedType: (data) => nestedRecord(data.hmxSettlementOrderPage).orderType,
  read: (data, kind) => ({ bill: readSettlement(data, kind) }),
  compute: withOpenBills,
  columns: (bill) => ({
    [settlementKinds[bill.kind].party]: bill.hmxCompanyId,
    category: bill.settlementTypeId,
    total: moneyOf(bill),
    paid: moneyOf(bill),
    rebate: bill.discountPrice,
    summary: bill.accounts.map(({ bankId, price }) => `[${accountName(bankId)},${fixed(price, 2)}]`).join(';'),
    lines: bill.lines.map(({ id, thisPrice }) => ({ id, amount: thisPrice })),
  }),

  checkSave,
  // From then on the bill shows what was open before it, whatever else is settled later.
  completeAtAudit: withPresentAmounts,
  // Account amounts follow the direction of the cash, so 290 from a carrier adds 290 and 102 paid
  // to one takes 102 away. Discount and fee are booked with the same sign in both directions; the
  // account for the discount depends on the kind.
  posting: (bill) => ({
    entries: [
      ...debtEntries(bill),
      ...accountEntries(bill.accounts, cashDirection(bill.kind)),
      { ...settlementKinds[bill.kind].discount, reason: 'bill', amount: toUnits(bill.discountPrice) },
      { ...accounts.fee, reason: 'bill', amount: toUnits(bill.serviceCharge) },
    ],
  }),

  headToReply: settlementHeadToReply,
  toReply: settlementToReply,
})

import type { Menu } from '@rules/menus'
import { may } from '../access/books'
import { noteOperation } from '../access/operations'
import { allowedIf, Refusal, text, type Call, type Routes } from '../core/api'
import { field } from '../core/input'
import { now } from '../core/time'
import { queryNumber } from '../ledger/rows'
import { refuseOutdatedBill } from '../bills/bill/access'
import { requireAnyWarehouse } from '../bills/bill/checks'
import { billOfMark, markToReply, setMark } from '../bills/bill/reconciliation'
import { bills } from '../bills/bill/store'

/** Sets the marks of reconciled rows in the statements of partners and carriers. */

/** The menus of the statements, and SQL that finds out whether a marked row exists. */
const parties: Record<'partner' | 'carrier', { menus: Menu[]; rows: string }> = {
  partner: {
    menus: ['往来对账(按单据)', '往来对账(按明细)'],
    rows: "SELECT 1 FROM entry WHERE ledger IN ('receivable', 'payable') AND subject = ? AND bill = ?",
  },
  carrier: {
    menus: ['物流往来对账'],
    rows: "SELECT 1 FROM item WHERE ledger LIKE 'carrier%' AND subject = ? AND bill = ? AND type = ?",
  },
}

const partyOf = ({ data }: Call) =>
  text(data.collectionPayId).startsWith('carrier') ? parties.carrier : parties.partner

/** Sets or removes the mark of a reconciled row. It names the signed-in user, whatever the request says. */
function reconcile(call: Call) {
  const record = text(call.data.collectionPayId)
  const [, ids] = /^partner-(\d+-\d+)$/.exec(record) ?? /^carrier-(\d+-\d+-\d+)$/.exec(record) ?? []
  const row = ids?.split('-') ?? []
  if (!ids || !queryNumber(partyOf(call).rows, ...row)) throw new Refusal('对账记录不存在')
  requireAnyWarehouse({ lines: bills.warehousesOf(row[1]) }, call)
  const bill = bills.head(billOfMark(record))
  if (bill) refuseOutdatedBill(bill, field.figure('单据版本')(call.data.billRevision))
  const isMarked = field.flag('对账标记')(call.data.reconciliationFlag)
  setMark(record, isMarked ? { time: now(), user: call.user.id } : undefined)
  noteOperation(call, { object: partyOf(call).menus[0], type: isMarked ? '对账' : '取消对账' })
  return markToReply(record)
}

export default {
  'GET /hmxCollectionPay/hmxCollectionPay/reconciliation': allowedIf(
    (call) => partyOf(call).menus.some((menu) => may(call.member, menu, 'view')),
    reconcile,
  ),
} satisfies Routes as Routes

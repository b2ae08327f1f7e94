import type { BillLine } from '@rules/bill/types'
import { carriers } from '../records/carriers'
import type { ReportQuery } from './query'
import { addSums, type Context } from './report'
import { select, type Scope, type Summed, type Sums } from './selection'
import type { Source } from './sources'

/** Shared by the statements of accounts and partners, which show the balance after each bill. */

interface Balances<Name extends string> {
  over: Source
  scope: Scope
  sums: Summed<Name>
  /** The column that puts the entries of a day in order. */
  order: string
  /** The balances before the period. */
  start: Sums<Name>
}

/** Returns a function for the balances after a row. Rows must come in order: it adds the entries since the last. */
export function runningBalances<Name extends string>(
  asked: ReportQuery,
  { over, scope, sums, order, start }: Balances<Name>,
) {
  const where = [...(scope.where ?? []), `date > :from OR ${order} > :passed`, `date < :to OR ${order} <= :place`]
  let reached = { from: asked.from, passed: 0, balances: start }
  return (to: string, place: number): Sums<Name> => {
    const { from, passed, balances } = reached
    const since = select(over, { ...asked, from, to }, { ...scope, where, values: { passed, place } }).sums(sums)
    reached = { from: to, passed: place, balances: addSums(balances, since) }
    return reached.balances
  }
}

/** Whether a line is in a warehouse that the user may not see. A statement includes its amount, but not its goods. */
export const isInOtherWarehouse = ({ hmxStorehouseId }: BillLine, { workplace }: ReportQuery) =>
  Boolean(workplace && hmxStorehouseId && !workplace.includes(hmxStorehouseId))

/** The fields of a statement that describe a bill, without its amounts. */
export function aboutBill(id: number, { bill, asked }: Context) {
  const { head, stored, lines } = bill(id)
  const withheld = asked.workplace && lines().some((line) => isInOtherWarehouse(line, asked))
  const { orderType, orderType_dictText, orderNumber, createName, remark, postscript, orderExtendFields } = head
  return {
    documentOrderId: head.id,
    orderType,
    orderType_dictText,
    orderNumber,
    createOrderDate: head.billDate,
    createName,
    createUserId_dictText: createName,
    hmxSysUserId_dictText: head.sysUserId_dictText,
    abstractMark: withheld ? '' : head.summary,
    remark,
    postscript,
    orderExtendFields,
    orderStatus_dictText: head.orderStatus_dictText,
    hmxExpressId_dictText: carriers.get(head.hmxExpressId)?.expressName,
    expressNumber: stored.logistics?.expressNumber,
  }
}

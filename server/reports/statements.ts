import type { BillLine } from '@rules/bill/types'
import { carriers } from '../records/carriers'
import { noFilters, type ReportQuery } from './query'
import { addSums, type ReportContext } from './report'
import { select, type Scope, type SumExpressions, type Sums } from './selection'
import type { Source } from './sources'

/** Shared by the statements of money accounts and of partners, which show the balance after each bill. */

/** The request with only the filter for the partner or for the money account, since a balance includes all bills. */
export const filtersForBalances = (query: ReportQuery, subject: 'partner' | 'account'): ReportQuery => ({
  ...noFilters,
  from: query.from,
  to: query.to,
  hideReversed: query.hideReversed,
  [subject]: query[subject],
})

interface Balances<Name extends string> {
  source: Source
  scope: Scope
  sums: SumExpressions<Name>
  /** The column that orders the entries of a day. */
  order: string
  openingBalances: Sums<Name>
}

/**
 * Returns a function for the balances after an entry, given by its date and its value in the column `order`. It adds
 * the entries since the last call, so it must be called in the order of the entries.
 */
export function runningBalances<Name extends string>(
  query: ReportQuery,
  { source, scope, sums, order, openingBalances }: Balances<Name>,
) {
  const where = [...(scope.where ?? []), `date > :from OR ${order} > :after`, `date < :to OR ${order} <= :through`]
  let last = { from: query.from, after: 0, balances: openingBalances }
  return (to: string, through: number): Sums<Name> => {
    const { from, after, balances } = last
    const added = select(source, { ...query, from, to }, { ...scope, where, values: { after, through } }).sums(sums)
    last = { from: to, after: through, balances: addSums(balances, added) }
    return last.balances
  }
}

/** Whether the user may not see the warehouse of a line. A statement then shows its amount, but not its goods. */
export const isInOtherWarehouse = ({ hmxStorehouseId }: BillLine, { workplace }: ReportQuery) =>
  Boolean(workplace && hmxStorehouseId && !workplace.includes(hmxStorehouseId))

/** The fields of a statement that describe a bill, without its amounts. */
export function aboutBill(id: number, { bill, query }: ReportContext) {
  const { head, stored, lines } = bill(id)
  const hidesSummary = query.workplace && lines().some((line) => isInOtherWarehouse(line, query))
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
    abstractMark: hidesSummary ? '' : head.summary,
    remark,
    postscript,
    orderExtendFields,
    orderStatus_dictText: head.orderStatus_dictText,
    hmxExpressId_dictText: carriers.get(head.hmxExpressId)?.expressName,
    expressNumber: stored.logistics?.expressNumber,
  }
}

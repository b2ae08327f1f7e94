import type { BillLine } from '@rules/bill/types'
import { carriers } from '../records/carriers'
import type { ReportQuery } from './query'
import { added, type Context } from './report'
import { select, type Scope, type Summed, type Sums } from './selection'
import type { Source } from './sources'

/** Statements of an account or a partner: bill after bill, each with the balance that it leaves. */

interface Balances<Name extends string> {
  over: Source
  scope: Scope
  sums: Summed<Name>
  /** The column that puts the entries of a day in order. */
  order: string
  /** What they are before the asked time. */
  start: Sums<Name>
}

/** Follows balances through the asked time. Each call adds the entries up to a later place. */
export function following<Name extends string>(
  asked: ReportQuery,
  { over, scope, sums, order, start }: Balances<Name>,
) {
  const where = [...(scope.where ?? []), `date > :from OR ${order} > :passed`, `date < :to OR ${order} <= :place`]
  let reached = { from: asked.from, passed: 0, balances: start }
  return (to: string, place: number): Sums<Name> => {
    const { from, passed, balances } = reached
    const since = select(over, { ...asked, from, to }, { ...scope, where, values: { passed, place } }).sums(sums)
    reached = { from: to, passed: place, balances: added(balances, since) }
    return reached.balances
  }
}

/** Balances count every bill, but the goods in a warehouse are told only to those who work there. */
export const isInOtherWarehouse = ({ hmxStorehouseId }: BillLine, { workplace }: ReportQuery) =>
  Boolean(workplace && hmxStorehouseId && !workplace.includes(hmxStorehouseId))

/** What a statement tells of a bill. Of its amounts it tells only what they do to the balance. */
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

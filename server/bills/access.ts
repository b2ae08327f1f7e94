import type { Operation } from '@rules/menus'
import { billKinds } from '@rules/bill/kinds'
import { requireRight, noteOperation } from '../access/operations'
import { Refusal, type Call } from '../core/api'
import { isOutdated } from '../records/masters'
import { requireAllWarehouses, requireAnyWarehouse } from './checks'
import { bills, type AnyBill, type Head, type StoredBill } from './store'

/** Which bills a user may read and change. */

export const requireBillRight = (call: Call, kind: number, right: Operation) =>
  requireRight(call, billKinds[kind].menu, right)

/** Finds the head of a bill and checks the user's right to it. A bill of another kind than `kinds` is refused. */
export function headFor<B extends AnyBill = AnyBill>(
  call: Call,
  right: Operation,
  id: unknown,
  kinds?: number[],
): Head<B> {
  const head = bills.head<B>(id)
  if (!head || (kinds && !kinds.includes(head.kind))) throw new Refusal('单据不存在或已删除')
  requireBillRight(call, head.kind, right)
  noteOperation(call, { subject: head.orderNumber })
  const keepToWorkplace = right === 'view' ? requireAnyWarehouse : requireAllWarehouses
  keepToWorkplace({ lines: bills.warehousesOf(head.id) }, call)
  return head
}

export const billFor = <B extends AnyBill = AnyBill>(...asked: Parameters<typeof headFor>): StoredBill<B> =>
  bills.withLines(headFor<B>(...asked))

/** The most lines that a request for several bills may read. They take a second, in which nobody else is answered. */
const maxLines = 5000

export function refuseManyLines(ids: string[]): void {
  const count = ids.length > 1 ? bills.countLines(ids) : 0
  if (count > maxLines)
    throw new Refusal(`这些单据共有${count}行明细，一次不能超过${maxLines}行，请减少单据或缩小日期范围`)
}

/** Refuses a change by a user whose page shows an older version of the bill. */
export function refuseOutdated(bill: StoredBill, revision: number, draft = ''): void {
  if (isOutdated(bill, { revision: revision || undefined, draft }))
    throw new Refusal('单据已被修改，请重新打开后再操作')
}

import type { Operation } from '@rules/menus'
import { billKinds } from '@rules/bill/kinds'
import { requireRight, noteOperation } from '../../access/operations'
import { Refusal, type Call } from '../../core/api'
import { isOutdated } from '../../records/masters'
import { requireAllWarehouses, requireAnyWarehouse } from './checks'
import { bills, type AnyBill, type Head, type StoredBill } from './store'

/** Finds bills for a user, and checks whether he may read or change them. */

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
  const checkWarehouses = right === 'view' ? requireAnyWarehouse : requireAllWarehouses
  checkWarehouses({ lines: bills.warehousesOf(head.id) }, call)
  return head
}

/** Like `headFor`, with the lines. */
export const billFor = <B extends AnyBill = AnyBill>(...args: Parameters<typeof headFor>): StoredBill<B> =>
  bills.withLines(headFor<B>(...args))

/** How many lines a request for several bills may read. This many take about a second. */
const maxLines = 5000

export function refuseManyLines(ids: string[], most = maxLines): void {
  const count = ids.length > 1 ? bills.countLines(ids) : 0
  if (count > most) throw new Refusal(`这些单据共有${count}行明细，一次不能超过${most}行，请减少单据或缩小日期范围`)
}

/** Refuses a change by a user whose page shows an older version of the bill. */
export function refuseOutdatedBill(bill: Pick<StoredBill, 'revision' | 'draft'>, revision: number, draft = ''): void {
  if (isOutdated(bill, { revision: revision || undefined, draft }))
    throw new Refusal('单据已被修改，请重新打开后再操作')
}

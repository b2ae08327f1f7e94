import { billKinds } from '@rules/bill/kinds'
import { demand, noteOperation } from '../access/operations'
import { Refusal, type Call } from '../core/api'
import { isOutdated } from '../records/masters'
import { refuseOtherWarehouses, refuseWhollyElsewhere } from './checks'
import { familyOf } from './family'
import { bills, type AnyBill, type Kept } from './store'

/** Which bills a user may read and change. */

export const need = (call: Call, kind: number, right: string) => demand(call, billKinds[kind].menu, right)

/** The bill with which the user may do this; it must be of one of the kinds, where some are named. */
export function billFor<B extends AnyBill = AnyBill>(
  call: Call,
  right: string,
  id: unknown,
  kinds?: number[],
): Kept<B> {
  const bill = bills.get<B>(id)
  if (!bill || (kinds && !kinds.includes(bill.kind))) throw new Refusal('单据不存在或已删除')
  need(call, bill.kind, right)
  noteOperation(call, { subject: bill.orderNumber })
  const keepToWorkplace = right === 'view' ? refuseWhollyElsewhere : refuseOtherWarehouses
  keepToWorkplace(familyOf(bill.kind).facts(bill), call)
  return bill
}

/** Nobody changes or audits a bill that he has not seen as it is now. */
export function refuseOutdated(bill: Kept, revision: number, draft = ''): void {
  if (isOutdated(bill, { revision: revision || undefined, draft }))
    throw new Refusal('单据已被修改，请重新打开后再操作')
}

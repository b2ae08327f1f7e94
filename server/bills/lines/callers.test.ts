/*
 * Checks which bill `callersIn` reports for a line whose goods another bill already takes. Each
 * case receives 100 nails, audits a source bill of 10, then calls its line into a second kind of
 * bill twice, with 4 and with 6. It asks again between the steps, because saved and audited bills
 * count differently.
 */
import { billTypes, commandCodes } from '@rules/bill/numbers'
import type { BillLine, TradeBill } from '@rules/bill/types'
import { expect, test } from 'vitest'
import { bill, createBusiness, line } from '../../testing'
import { callersIn } from './callers'
import { bills } from '../bill/store'

test.each([
  // Into the first two, only what is left of a line is called in.
  { source: billTypes.salesOrder, side: 'none', by: billTypes.delivery, way: 'out', bringsRest: true },
  { source: billTypes.receipt, side: 'in', by: billTypes.purchaseReturn, way: 'out', bringsRest: true },
  { source: billTypes.picking, side: 'out', by: billTypes.materialReturn, way: 'in', bringsRest: false },
  { source: billTypes.plan, side: 'none', by: billTypes.picking, way: 'none', bringsRest: false },
  { source: billTypes.otherOut, side: 'out', by: billTypes.otherIn, way: 'in', bringsRest: false },
  { source: billTypes.salesReturn, side: 'in', by: billTypes.loss, way: 'out', bringsRest: false },
  { source: billTypes.salesOrder, side: 'none', by: billTypes.purchaseOrder, way: 'none', bringsRest: false },
] as const)('a line names the bill that already has its goods: %o', ({ source, side, by, way, bringsRest }) => {
  const shop = createBusiness()
  const [partner, nails] = [shop.addPartner('老街'), shop.addGoods('钉子')]
  const entered = (kind: number, number: number, more: Partial<BillLine>) => {
    const material = kind === billTypes.picking && more.side === 'none' ? [line(nails, 1, 2)] : []
    const lines = [line(nails, number, 2, more), ...material]
    return shop.save(kind, { ...bill(partner, lines), typeId: '', departmentId: '' } as TradeBill)
  }
  const audit = ({ id }: { id: string }) => shop.command(id, commandCodes.audit)
  audit(entered(billTypes.receipt, 100, { side: 'in' }))
  const called = entered(source, 10, { side })
  audit(called)
  const take = (number: number) =>
    entered(by, number, { side: way, callDocumentId: called.lines[0].id, callDocumentType: String(source) })
  const caller = () => callersIn(bills.get<TradeBill>(called.id)!)(called.lines[0])[by]

  expect(caller()).toBeUndefined()
  const first = take(4)
  expect(caller()).toBe(first.orderNumber)
  audit(first)
  // Where the rest is called in, 6 are open and 4 called, which makes 10 and no repeat. Otherwise
  // the full 10 are wanted again, and 10 + 4 is more than the line has.
  expect(caller()).toBe(bringsRest ? undefined : first.orderNumber)
  const rest = take(6)
  audit(rest)
  // With all 10 called in, a further call is a repeat in either case. The later bill is named,
  // since it overwrites the earlier one under the same source line.
  expect(caller()).toBe(rest.orderNumber)
})

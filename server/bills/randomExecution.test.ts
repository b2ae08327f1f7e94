/*
 * Tests that orders and plans count as completed once their lines are called in piece by piece,
 * whatever the parts and units. The first test splits random orders by chance and checks the books
 * against the bills at the end. The second delivers fixed quantities in the basic unit and then
 * the rest in the unit of the order. Both read the order again before each part, because the open
 * rest depends on what was audited before.
 */
import { billKinds } from '@rules/bill/kinds'
import { billGroups, billTypes, executedBy, commandCodes } from '@rules/bill/numbers'
import { pricesInUnit } from '@rules/bill/lineQuantities'
import { execution, type TradeBill } from '@rules/bill/types'
import { hasSerialNumbers } from '@rules/goods/record'
import { expect, test } from 'vitest'
import { transaction } from '../core/database'
import { goods, type StoredGoods } from '../records/goods'
import { bill, createBusiness, line } from '../testing'
import { generateFrom } from './trade/generation'
import { inexactlyExecuted, openLines } from './testing/randomExecution'
import { saveBill } from './bill/saving'
import { bills, type StoredBill } from './bill/store'
import { createRandomChoices, compareWithBills, consent } from './testing/randomBills'

test('an order or plan that is called in by random parts ends up with exactly its quantities and amounts', () => {
  const business = createBusiness()
  business.setParameter('allow_negative_inventory', '1')
  const random = createRandomChoices(business, 5)
  const rights = Object.values(billKinds).map(({ menu }) => [menu, ['view', 'enter', 'edit']])
  const { user, member } = business.hire({ ...Object.fromEntries(rights), 补录单据: ['view'] })
  // Parts are entered either by the business's own caller or by a hired member with rights to
  // view, enter and edit.
  const calls = [business.call, { ...business.call, user, member }]

  // Calls itself until nothing is open. Starting from 4, up to four rounds take random parts, and
  // from 0 on each round takes the whole rest. A reversed part opens its quantity again, so
  // further rounds may follow.
  function callIn(order: StoredBill<TradeBill>, parts: number): void {
    const side = order.kind === billTypes.salesOrder ? 'out' : 'in'
    const lines = openLines(order, side, random, parts > 0 ? undefined : (line) => line)
    if (!lines.length) return
    const call = random.pick(calls)
    // Generating gets only the order's number and no lines, so it is used just for rounds that
    // take the whole rest.
    const isGenerated = parts <= 0 && billGroups.orders.includes(order.kind) && random.roll(2)
    const { id } = transaction(() =>
      isGenerated
        ? generateFrom(call, order.kind, order.orderNumber)
        : saveBill(call, executedBy[order.kind], bill(order.hmxCompanyId, lines), consent),
    )
    business.command(id, commandCodes.audit, consent)
    if (!random.roll(5)) business.command(id, commandCodes.reverse, consent)
    callIn(bills.get<TradeBill>(order.id)!, parts - 1)
  }

  // Goods with serial numbers are left out, as are lines without a quantity.
  const isCounted = ({ goodsId, number }: { goodsId: string; number: number }) =>
    number > 0 && !hasSerialNumbers(goods.get(goodsId) as StoredGoods)
  for (const kind of billGroups.executed)
    for (let count = 0; count < 30; count++) {
      const lines = Array.from({ length: 3 }, () => random.line('none', '1')).filter(isCounted)
      if (!lines.length) continue
      const { id } = business.save(kind, bill(random.partner(), lines), consent)
      business.command(id, commandCodes.audit, consent)
      callIn(bills.get<TradeBill>(id)!, 4)
      expect(bills.head(id)).toMatchObject({ execution: execution.completed })
    }
  compareWithBills()
})

test.each([
  { unit: 'yard', scale: 0.9144, ordered: 352.8 },
  { unit: 'roll', scale: 45.72, ordered: 12 },
  { unit: 'long roll', scale: 100, ordered: 7 },
  { unit: 'nail', scale: 0.0029, ordered: 100_000 },
])('an order by the $unit is completed by its rest, after a part was delivered by the metre or kilogram', (order) => {
  const business = createBusiness()
  business.setParameter('allow_negative_inventory', '1')
  // The basic unit gets the id 1, which the partial deliveries below refer to.
  const goodsManyNorms = [1, order.scale].map((scale) => ({ id: String(scale), unit: `单位${scale}`, scale }))
  const goodsId = business.addGoods('棉布', { goodsManyNorms })
  const random = createRandomChoices(business, 1)
  const customer = random.partner()
  // 95 % of 0.05 is 0.05 again, and as much for many nails.
  const terms = { side: 'none', unitScale: order.scale, discountRate: 95 } as const
  const ordered = bill(customer, [line(goodsId, order.ordered, 0.05, terms)])
  const { id } = business.save(billTypes.salesOrder, ordered)
  business.command(id, commandCodes.audit)
  // The three parts make 190.58 in the basic unit, less than any of the orders. Of 352.8 yards, or
  // 322.60032 metres, 132.02032 metres remain, which is no round number of yards. The final 0
  // stands for this rest.
  for (const number of [146.78, 43.47, 0.33, 0]) {
    const [rest] = openLines(bills.get<TradeBill>(id)!, 'out', random, (one) => one)
    // A part needs prices, unit and scale changed together, as its number counts basic units. For
    // 0 nothing is overwritten, and the rest keeps the unit of the order.
    const part = number && { ...pricesInUnit(rest, { scale: 1 }), unit_id: '1', unit: '单位1', unitScale: 1, number }
    const made = business.save(billTypes.delivery, bill(customer, [{ ...rest, ...part }]), consent)
    business.command(made.id, commandCodes.audit, consent)
  }
  expect(bills.head(id)).toMatchObject({ execution: execution.completed })
  expect(inexactlyExecuted()).toEqual([])
})

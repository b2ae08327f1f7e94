import { commandCodes } from '@rules/bill/numbers'
import { expect, test } from 'vitest'
import type { Call } from '../core/api'
import { sql } from '../core/database'
import { fromUnits } from '../ledger/figures'
import { computeCosts, type Step } from '../ledger/costing'
import { stockOf } from '../ledger/stock'
import { dice } from '../sample/dice'
import costPrices from './costPrices.routes'
import { bill, createBusiness, line } from '../testing'

const [receipt, delivery] = [2, 6]

/** Buys and sells one goods, and reads the cost of each sale as reports show it. */
function shop() {
  const { call, addGoods, addPartner, setParameter, save, command } = createBusiness()
  setParameter('allow_negative_inventory', '1')
  const [nail, partner] = [addGoods('钉子'), addPartner('单位')]
  const consent = { negativeInventory: true, allowZeroCost: true }
  const trade = (kind: number, number: number, price: number, more = {}) => {
    const side = kind === receipt ? ('in' as const) : ('out' as const)
    const { id } = save(kind, bill(partner, [line(nail, number, price, { side, ...more })]), consent)
    return command(id, commandCodes.audit, consent).id
  }
  return {
    buy: (number: number, price: number, more = {}) => trade(receipt, number, price, more),
    sell: (number: number) => trade(delivery, number, 100),
    takeBack: (id: string) => command(id, commandCodes.unaudit, consent),
    audit: (id: string) => command(id, commandCodes.audit, consent),
    enterCost: (cosrPrice: number) =>
      costPrices['POST /hmxStorehouseGoods/hmxStorehouseGoods/setTheCostPriceOfTheProduct'].answer({
        ...call,
        body: [{ hmxGoodsId: nail, hmxStorehouseId: '1', cosrPrice }],
      } as Call),
    costs: () =>
      (sql('SELECT cost FROM turnover WHERE kind = 6 ORDER BY bill').all() as { cost: number }[]).map(({ cost }) =>
        fromUnits(cost),
      ),
    left: () => {
      const { number, costPrice } = stockOf(nail, '1')
      const { value } = sql('SELECT value FROM stock').get() as { value: number }
      return [number, costPrice, fromUnits(value)]
    },
  }
}

test('what is sold before it has come costs what is paid for it later', () => {
  const { buy, sell, costs, left } = shop()
  buy(1, 5)
  sell(11)
  expect(costs()).toEqual([55])
  buy(4, 7)
  expect([costs(), left()]).toEqual([[5 + 28 + 30], [-6, 5, -30]])
  sell(2)
  buy(10, 8)
  expect([costs(), left()]).toEqual([
    [5 + 28 + 48, 16],
    [2, 8, 16],
  ])
})

test('what a receipt has cost wrongly is put right in all that was sold since', () => {
  const { buy, sell, takeBack, audit, costs, left } = shop()
  buy(10, 10)
  const wrong = buy(10, 1000)
  sell(10)
  sell(4)
  expect(costs()).toEqual([5050, 2020])
  takeBack(wrong)
  expect([costs(), left()]).toEqual([
    [100, 40],
    [-4, 10, -40],
  ])
  buy(10, 12)
  expect([costs(), left()]).toEqual([
    [100, 48],
    [6, 12, 72],
  ])
  audit(wrong)
  expect([costs(), left()]).toEqual([
    [5050, 2020],
    [16, 3150 / 16, 3150],
  ])
})

test('a cost that the user enters counts for what lies there and for what was sold without one', () => {
  const { buy, sell, enterCost, costs, left } = shop()
  sell(3)
  enterCost(4)
  expect([costs(), left()]).toEqual([[12], [-3, 4, -12]])
  buy(5, 0, { isGive: true })
  expect([costs(), left()]).toEqual([[0], [2, 0, 0]])
  enterCost(6)
  expect(left()).toEqual([2, 6, 12])
  enterCost(9)
  expect(left()).toEqual([2, 6, 12])
})

test.for([1, 2, 3, 4, 5, 6])('whatever happens, goods cost what a count from the beginning finds: %s', (seed) => {
  const { buy, sell, takeBack, audit, enterCost } = shop()
  const { roll } = dice(seed)
  const known: string[] = []
  const any = () => known[roll(known.length)]
  const steps = [
    () => known.push(buy(1 + roll(9), 1 + roll(50), { isGive: !roll(8) })),
    () => known.push(sell(1 + roll(9))),
    () => takeBack(any()),
    () => audit(any()),
    () => enterCost(1 + roll(20)),
  ]
  for (let step = 0; step < 300; step++) {
    try {
      steps[roll(steps.length)]()
    } catch (error) {
      // The random step chose a bill whose status does not allow it, or there was no bill yet.
      expect(String(error)).toMatch('单据')
      continue
    }
    const rows = sql(
      'SELECT id, storehouse, number, value, rule, CAST(basis AS REAL) AS basis FROM movement WHERE live ORDER BY posting, id',
    ).all() as Step[]
    const counted = rows.map((row) => ({ ...row }))
    const lying = computeCosts(new Map(), counted, () => expect.unreachable()).get('1')
    expect(rows.map((row) => row.value)).toEqual(counted.map((row) => row.value))
    expect(sql('SELECT number, value, cost FROM stock').get()).toMatchObject({
      number: lying?.number ?? 0,
      value: lying?.value ?? 0,
      cost: lying?.cost ?? 0,
    })
  }
})

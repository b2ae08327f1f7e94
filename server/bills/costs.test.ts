/*
 * Plays small stories of buying, selling and entering costs through whole bills, and compares the
 * cost that each sale gets with a sum worked out by hand. Most of the stories go through `shop`,
 * whose commands save and audit bills, while `costs` and `left` read the resulting tables. Goods
 * are often sold before they arrive, so a sale's cost can still change with later receipts. The
 * last test runs random commands and compares the stored values after each accepted step with a
 * fresh computation over the live movements.
 */
import { commandCodes } from '@rules/bill/numbers'
import { hiddenFigure } from '@rules/exact'
import { expect, test } from 'vitest'
import type { Call } from '../core/api'
import { sql } from '../core/database'
import { fromUnits, toUnits } from '../ledger/units'
import { computeCosts, type Step } from '../ledger/costing'
import { stockOf } from '../ledger/stock'
import { seededRandom } from '../sample/seededRandom'
import costPrices from './prices/costPrices.routes'
import { bill, createBusiness, line } from '../testing'

/**
 * The SQL in this file selects sales by the literal kind 6, so it must keep agreeing with
 * `delivery`.
 */
const [receipt, delivery] = [2, 6]

/** Commands that buy and sell one goods. `costs` reads the cost of each sale, `left` the remaining stock. */
function shop() {
  const { call, addGoods, addPartner, setParameter, save, command } = createBusiness()
  // Without this parameter and the consent below, the stories that sell more than is there could
  // not be told.
  setParameter('allow_negative_inventory', '1')
  const [nail, partner] = [addGoods('钉子'), addPartner('单位')]
  const consent = { negativeInventory: true, allowZeroCost: true, compulsory: true }
  // `more` changes the line and `former` the head. `former` is spread last, so an `{ id }` in it
  // makes the save rewrite that bill instead of adding one.
  const trade = (kind: number, number: number, price: number, more = {}, former = {}) => {
    const side = kind === receipt ? ('in' as const) : ('out' as const)
    const { id } = save(kind, { ...bill(partner, [line(nail, number, price, { side, ...more })]), ...former }, consent)
    return command(id, commandCodes.audit, consent).id
  }
  return {
    buy: (number: number, price: number, more = {}) => trade(receipt, number, price, more),
    sell: (number: number) => trade(delivery, number, 100),
    takeBack: (id: string) => command(id, commandCodes.unaudit, consent),
    audit: (id: string) => command(id, commandCodes.audit, consent),
    complete: (id: string, number: number, price: number) => {
      // The bill is un-audited before it is saved again under its id, and `trade` audits it once
      // more with the new number and price.
      command(id, commandCodes.unaudit, consent)
      trade(receipt, number, price, {}, { id })
    },
    // Calls the handler of the route directly. The body gives no `unitScale`, so the price is
    // meant for one piece.
    enterCost: (cosrPrice: number) =>
      costPrices['POST /hmxStorehouseGoods/hmxStorehouseGoods/setTheCostPriceOfTheProduct'].answer({
        ...call,
        body: [{ hmxGoodsId: nail, hmxStorehouseId: '1', cosrPrice }],
      } as Call),
    // Sorted by bill and not by time of costing, so the first figure belongs to the first sale
    // even if a later receipt has changed it.
    costs: () =>
      (sql('SELECT cost FROM turnover WHERE kind = 6 ORDER BY bill').all() as { cost: number }[]).map(({ cost }) =>
        fromUnits(cost),
      ),
    // The query for the value has no condition. It relies on the shop having one goods in one
    // warehouse, and thus one row of stock.
    left: () => {
      const { number, costPrice } = stockOf(nail, '1')
      const { value } = sql('SELECT value FROM stock').get() as { value: number }
      return [number, costPrice, fromUnits(value)]
    },
  }
}

// The sale of 11 takes 1 piece at 5 and owes 10, valued at the last known 5. Four of them arrive
// at 7, which leaves 6 owed: 5 + 28 + 30. The receipt of 10 at 8 settles these 6 as 48 and the
// second sale as 16, and 2 pieces remain at 8.
test('goods that are sold before they arrive take their cost from the next receipts', () => {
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

// The first known cost, 12, goes to all 10 pieces, though 5 arrived. The next receipt settles the
// other 5 at 13, so the sale ends at 60 + 65 and the second one at 4 × 13. An empty stock keeps
// its last cost of 13.
test('goods that were sold before anything was known of their cost take it from the first receipt, also if it is too small', () => {
  const { buy, sell, costs, left } = shop()
  sell(10)
  expect([costs(), left()]).toEqual([[0], [-10, 0, 0]])
  buy(5, 12)
  expect([costs(), left()]).toEqual([[120], [-5, 12, -60]])
  sell(4)
  buy(9, 13)
  expect([costs(), left()]).toEqual([
    [60 + 65, 52],
    [0, 13, 0],
  ])
})

// Two receipts of 10 at 10 and 1000 average 505, hence 5050 and 2020. Without the second one, the
// stock of 10 covers the first sale, and the 4 pieces of the second are owed at 10.
test('a receipt that is taken back or audited again changes the costs of all later sales', () => {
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
  // The bill returns to its old place before the sales, not to the end: they cost 505 a piece
  // again. Left are 10100 − 7070 + 120 = 3150 for 16 pieces.
  audit(wrong)
  expect([costs(), left()]).toEqual([
    [5050, 2020],
    [16, 3150 / 16, 3150],
  ])
})

// Five pieces that come as a gift settle the 3 owed ones at 0, which replaces the entered 4. The
// cost is then unknown again, so 6 can be entered. After that another figure is refused, while the
// same one passes.
test('an entered cost applies to the stock and to goods that were sold without a cost, and only if none is known', () => {
  const { buy, sell, enterCost, costs, left } = shop()
  sell(3)
  enterCost(4)
  expect([costs(), left()]).toEqual([[12], [-3, 4, -12]])
  buy(5, 0, { isGive: true })
  expect([costs(), left()]).toEqual([[0], [2, 0, 0]])
  enterCost(6)
  expect(left()).toEqual([2, 6, 12])
  expect(() => enterCost(9)).toThrow('“钉子”已有成本单价6.00')
  enterCost(6)
  expect(left()).toEqual([2, 6, 12])
})

// Four pieces leave warehouse 2, and warehouse 1 has bought at 10. A warehouse that never had the
// goods borrows that cost, 4 × 10. One that got them for nothing does not, and the sale is refused
// because the consent lacks `allowZeroCost`.
test.each([
  { name: 'never came there', given: undefined, outcome: 40 },
  { name: 'came there for nothing', given: 0, outcome: '成本价为0' },
  { name: 'came there at another price', given: 7, outcome: 28 },
])('goods that leave a warehouse and $name cost $outcome', ({ given, outcome }) => {
  const { addGoods, addPartner, save, command, setParameter } = createBusiness()
  setParameter('allow_negative_inventory', '1')
  const [nail, partner] = [addGoods('钉子'), addPartner('单位')]
  const consent = { negativeInventory: true, compulsory: true }
  const moves = (kind: number, number: number, price: number, hmxStorehouseId: string) => {
    const side = kind === receipt ? ('in' as const) : ('out' as const)
    const lines = [line(nail, number, price, { side, hmxStorehouseId })]
    return command(save(kind, bill(partner, lines, { hmxStorehouseId }), consent).id, commandCodes.audit, consent)
  }
  moves(receipt, 9, 10, '1')
  if (given !== undefined) moves(receipt, 4, given, '2')
  const sell = () => moves(delivery, 4, 100, '2')
  if (typeof outcome === 'string') return expect(sell).toThrow(outcome)
  sell()
  expect(sql('SELECT cost FROM turnover WHERE kind = 6').all()).toEqual([{ cost: toUnits(outcome) }])
})

// The first sale is audited while no warehouse knows a cost, then un-audited. The receipt
// afterwards makes a cost known elsewhere, which suffices for the second sale, but the first one
// is still refused.
test('who may not see costs is asked for none that another warehouse knows, unless it was unknown when the goods left', async () => {
  const { addGoods, addPartner, save, command, hire, setParameter } = createBusiness()
  setParameter('allow_negative_inventory', '1')
  const [nail, partner, consent] = [addGoods('钉子'), addPartner('单位'), { negativeInventory: true }]
  const place = { hmxStorehouseId: '2' }
  const sale = () => save(delivery, bill(partner, [line(nail, 4, 100, place)], place), consent).id
  const [first, second] = [sale(), sale()]
  command(first, commandCodes.audit, { ...consent, allowZeroCost: true })
  command(first, commandCodes.unaudit, consent)
  command(save(receipt, bill(partner, [line(nail, 9, 10, { side: 'in' })])).id, commandCodes.audit, consent)
  const path = 'POST /hmxStorehouseGoods/hmxStorehouseGoods/getTheCostPriceOfTheProduct'
  const costs = await hire({ 销售出库: ['view', 'verify'] }).ask(path, [{ ...place, hmxGoodsId: nail }])
  expect(costs).toMatchObject([{ cosrPrice: hiddenFigure }])
  expect(() => command(first, commandCodes.audit, consent)).toThrow('成本价为0')
  command(second, commandCodes.audit, consent)
})

// The receipt without a price keeps its place before the entered cost and the sale. With 7 it
// outweighs the entered 5, so the sale costs 14. Set back to 0, it lets the 5 apply again.
test('an entered cost gives way to the price of a receipt that is completed later', () => {
  const { buy, sell, complete, enterCost, costs, left } = shop()
  const unpriced = buy(10, 0)
  enterCost(5)
  sell(2)
  expect([costs(), left()]).toEqual([[10], [8, 5, 40]])
  complete(unpriced, 10, 7)
  expect([costs(), left()]).toEqual([[14], [8, 7, 56]])
  complete(unpriced, 10, 0)
  expect([costs(), left()]).toEqual([[10], [8, 5, 40]])
})

test.for([1, 2, 3, 4, 5, 6])('after random commands, costs are as if computed from the start: %s', (seed) => {
  const { buy, sell, takeBack, audit, enterCost } = shop()
  const { roll } = seededRandom(seed)
  const ids: string[] = []
  const anyBill = () => ids[roll(ids.length)]
  const steps = [
    () => ids.push(buy(1 + roll(9), 1 + roll(50), { isGive: !roll(8) })),
    () => ids.push(sell(1 + roll(9))),
    () => takeBack(anyBill()),
    () => audit(anyBill()),
    () => enterCost(1 + roll(20)),
  ]
  for (let step = 0; step < 300; step++) {
    try {
      steps[roll(steps.length)]()
    } catch (error) {
      // The status of the chosen bill does not allow the random step, there is no bill yet, or the cost is known.
      expect(String(error)).toMatch(/单据|已有成本单价/)
      // A refused step is not compared, as the error must match one of the expected messages and
      // nothing else is checked.
      continue
    }
    const rows = sql(
      'SELECT id, storehouse, number, value, rule, CAST(basis AS REAL) AS basis FROM movement WHERE live ORDER BY posting, id',
    ).all() as Step[]
    // Copied so that what `computeCosts` writes into the rows leaves the stored values as they
    // were for the comparison.
    const computed = rows.map((row) => ({ ...row }))
    // Starts from no balances at all. The callback fails the test if it is called, and a missing
    // balance counts as 0 below.
    const balance = computeCosts(new Map(), computed, () => expect.unreachable()).get('1')
    expect(rows.map((row) => row.value)).toEqual(computed.map((row) => row.value))
    expect(sql('SELECT number, value, cost FROM stock').get()).toMatchObject({
      number: balance?.number ?? 0,
      value: balance?.value ?? 0,
      cost: balance?.cost ?? 0,
    })
  }
})

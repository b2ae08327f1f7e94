/*
 * Supplies what a test with random bills needs: records to choose from, a way to try commands, and
 * a check of the ledgers. `createRandomChoices` must come first, since it adds the goods and
 * partners and posts the opening stock. The families found in `random/` are looked up by the kind
 * of a bill, both to make it and to predict its effects. `compareWithBills` adds up these
 * predictions for the bills now stored and compares the sums with the database tables, so it can
 * run after any number of commands.
 */
import { billGroups } from '@rules/bill/numbers'
import { billStatus, execution, type BillLine, type Side } from '@rules/bill/types'
import { round } from '@rules/exact'
import { expect } from 'vitest'
import { Refusal } from '../../core/api'
import { sql, transaction } from '../../core/database'
import { toUnits } from '../../ledger/units'
import { postOpening } from '../../ledger/postings'
import { serialsIn } from '../../ledger/serials'
import { carriers } from '../../records/carriers'
import { warehouses } from '../../records/warehouses'
import { seededRandom } from '../../sample/seededRandom'
import { line, type createBusiness } from '../../testing'
import { audit, voidBill, redReverse, unaudit } from '../bill/commands'
import { inexactlyExecuted } from './randomExecution'
import type { RandomChoices, RandomFamily } from './randomFamily'
import { bills, type AnyBill } from '../bill/store'

/** Helpers for the tests with random bills. */

const files = import.meta.glob<{ default: RandomFamily }>('./random/*.ts', { eager: true })
/**
 * A kind must belong to one family only, because a later entry for the same kind replaces the
 * earlier one.
 */
export const randomFamilies = new Map(
  Object.values(files).flatMap((file) => file.default.kinds.map((kind) => [kind, file.default])),
)

/**
 * The repetition is a weight: an even pick from this list takes `audit` in 4 of 7 cases.
 */
export const defaultCommands = [audit, audit, audit, audit, voidBill, unaudit, redReverse]
export const consent = { negativeInventory: true, allowZeroCost: true, compulsory: true, compulsoryCredit: true }
const { saved, audited } = billStatus
const rows = <Row>(query: string) => sql(query).all() as Row[]

/** Adds goods, partners and carriers to a business, and returns random choices among them. */
export function createRandomChoices(
  { addGoods, addPartner }: ReturnType<typeof createBusiness>,
  seed: number,
): RandomChoices {
  const { roll, pick } = seededRandom(seed)
  const plain = ['钉子', '螺丝', '合页', '胶带'].map((name) => addGoods(name))
  const service = addGoods('安装', { goodsNatureId: '2' })
  // `pieces` builds its cells from these colours and this size, so the two places must agree.
  const shirt = addGoods('衬衫', {
    specialFunctionType: '1',
    specialFunctionColorId: '1,2',
    specialFunctionSizeId: '3',
  })
  const drill = addGoods('电钻', { specialFunctionType: '2' })
  const partners = ['甲', '乙', '丙'].map((name) => addPartner(name))
  const forwarders = ['快运', '专线'].map(
    (expressName) => carriers.add({ expressName, expressStatus: '0' } as never).id,
  )
  const storehouses = warehouses.find().map(({ id }) => id)
  // `amount(2)` rolls 0 to 199 and so gives 0.01 to 2.00.
  const amount = (most: number) => (1 + roll(Math.floor(most * 100))) / 100

  // Only the plain goods start with stock, and only in warehouse 1. Shirts and drills must first
  // come in with a bill.
  postOpening('2026-01-01', {
    moves: plain.map((goods) => ({ line: '', goods, storehouse: '1', number: toUnits(300), value: toUnits(1000) })),
  })

  function pieces(goodsId: string, side: Side, warehouse: string): Partial<BillLine> {
    if (goodsId === shirt) {
      const cells = ['1', '2'].map((colorId) => ({ goodsId, colorId, sizeId: '3', number: roll(4) }))
      // The line's quantity must equal the sum of its cells. Rolls of 0 and 3 give 3 with a single
      // cell, and two rolls of 0 give an empty line.
      const number = cells[0].number + cells[1].number
      return { number, attributeOrderInfoRequest: cells.filter((cell) => cell.number), unitScale: pick([1, 1, 3]) }
    }
    if (goodsId !== drill) return { number: amount(9), unitScale: pick([1, 1, 3, 12]) }
    // An outgoing drill takes a serial number that is in the warehouse. Incoming ones, and
    // outgoing ones when none is there, get an invented number, which can repeat.
    const inStock = side === 'out' ? pick(serialsIn(drill, warehouse)) : undefined
    return { number: 1, serialNumberList: [inStock ?? { hmxSerialNumber1: `S${roll(500)}` }] }
  }

  return {
    roll,
    pick,
    amount,
    partner: () => pick(partners),
    carrier: () => pick(forwarders),
    pieces,
    warehouse: () => pick(storehouses),
    account: () => pick(['1', '2']),
    line(side, hmxStorehouseId) {
      // Plain goods are listed twice, so 8 of 11 picks are plain.
      const goodsId = pick([...plain, ...plain, service, shirt, drill])
      const [price, taxRate] = [amount(200), pick([0, 0, 13])]
      const terms = { taxRate, taxUnitPrice: round(price * (1 + taxRate / 100), 2), isGive: !roll(15) }
      // The result of `pieces` is spread last, because its quantity has to replace the 1 given
      // here.
      return line(goodsId, 1, price, { side, hmxStorehouseId, ...terms, ...pieces(goodsId, side, hmxStorehouseId) })
    },
    audited: <B extends AnyBill>(kind: number) =>
      bills.get<B>(
        pick(rows<{ id: number }>(`SELECT id FROM bill WHERE kind = ${kind} AND status = ${billStatus.audited}`))?.id,
      ),
  }
}

/**
 * Ignores refusals, since many random bills are invalid. Only the refusal of an unbalanced posting makes a test fail.
 */
export function unlessRefused<T>(attempt: () => T): T | undefined {
  try {
    return transaction(attempt)
  } catch (error) {
    // Errors of other classes are bugs rather than refusals, and are thrown on too.
    if (!(error instanceof Refusal) || error.message.includes('不平衡')) throw error
  }
}

/** Adds up the figures with the same name, and leaves out sums of 0. */
function sums(parts: (readonly [name: string, units: number])[]) {
  const all: Record<string, number> = {}
  for (const [name, units] of parts) all[name] = (all[name] ?? 0) + units
  // `toEqual` tells a missing name from a 0, so a +5 and a -5 that cancel out must vanish on both
  // sides of a comparison.
  return Object.fromEntries(Object.entries(all).filter(([, units]) => units))
}
const sumsOf = (query: string) =>
  sums(rows<{ name: string; units: number }>(query).map(({ name, units }) => [name, units]))
const effectsOf = (status: number) =>
  bills.find({ status: [status] }).map((bill) => randomFamilies.get(bill.kind)!.effects(bill))

/** Checks that the ledgers hold exactly the predicted effects of all bills. */
export function compareWithBills(): void {
  const effects = effectsOf(audited)
  const moved = effects.flatMap(({ moved = [] }) => moved)
  const byWarehouse = (moves: typeof moved) =>
    sums(moves.map((move) => [`${move.goods}/${move.storehouse}`, toUnits(move.number)]))
  // This must build the same names as `byWarehouse`, or nothing would match.
  const place = "goods || '/' || storehouse AS name"
  // The opening stock comes from no random bill and is subtracted. `UNION ALL` keeps equal rows,
  // which `UNION` would merge and so falsify the sums.
  const sinceOpening = `SELECT ${place}, number AS units FROM stock UNION ALL SELECT ${place}, -number FROM movement WHERE bill = 0`
  expect(sumsOf(sinceOpening)).toEqual(byWarehouse(moved))

  // Both movements of a transfer carry the same line, so only the incoming one may be read here.
  const values = sumsOf('SELECT line AS name, value AS units FROM movement WHERE live AND number > 0')
  expect(moved.filter(({ line, value }) => value !== undefined && toUnits(value) !== (values[line] ?? 0))).toEqual([])

  const balances = effects.flatMap(({ balances = [] }) => balances)
  expect(
    sumsOf(`SELECT ledger || '/' || subject AS name, amount AS units FROM entry WHERE ledger = 'account' OR item`),
  ).toEqual(sums(balances.map(([ledger, subject, change]) => [`${ledger}/${subject}`, toUnits(change)])))

  expect(sumsOf(`SELECT 'revenue' AS name, worth AS units FROM turnover WHERE kind IN (${billGroups.sales})`)).toEqual(
    sums(effects.map(({ revenue = 0 }) => ['revenue', toUnits(revenue)])),
  )
  expect(sumsOf('SELECT id AS name, executed AS units FROM line')).toEqual(
    sums(
      effects.flatMap(({ executes = [] }) => executes.map(([source, number]) => [source, toUnits(number)] as const)),
    ),
  )
  // Saved bills reserve just what would go out. The predictions are negative and `hold` is
  // positive, hence the minus sign in the query.
  const reserved = effectsOf(saved).flatMap(({ moved = [] }) => moved.filter(({ number }) => number < 0))
  expect(sumsOf(`SELECT ${place}, -number AS units FROM hold`)).toEqual(byWarehouse(reserved))

  // Finds orders that are still open although each line is fully executed: the comparison yields 0
  // or 1, so its minimum is 1 only if no line falls short.
  const openButExecuted = `SELECT bill FROM line WHERE status = ${audited} AND execution = ${execution.open}
    GROUP BY bill HAVING sum(executed) > 0 AND min(executed >= number)`
  expect(rows(openButExecuted)).toEqual([])
  expect(inexactlyExecuted()).toEqual([])
}

import { expect, test } from 'vitest'
import { billStatus, execution } from '@rules/bill/types'
import { sql } from '../core/database'
import { now } from '../core/time'
import { toUnits } from '../ledger/figures'
import { booksOutOfOrder } from '../ledger/soundness'
import { createBusiness } from '../testing'
import { chanceIn, consent, randomOf, unlessRefused, usualCommands } from './testing'
import { audit, carryOut, unaudit, type Command } from './commands'
import { families } from './families'
import { bills } from './store'

const kinds = families.flatMap((family) => family.kinds)
const { saved, audited } = billStatus
const rows = <Row>(query: string) => sql(query).all() as Row[]

/** Sums by name, without those that come to nothing. */
function sums(parts: (readonly [name: string, units: number])[]) {
  const all: Record<string, number> = {}
  for (const [name, units] of parts) all[name] = (all[name] ?? 0) + units
  return Object.fromEntries(Object.entries(all).filter(([, units]) => units))
}
const kept = (query: string) =>
  sums(rows<{ name: string; units: number }>(query).map(({ name, units }) => [name, units]))
const effectsOf = (status: number) =>
  bills.find({ status: [status] }).map((bill) => randomOf.get(bill.kind)!.effects(bill))

/** Holds the ledgers against what the bills themselves say. */
function compareWithBills(): void {
  const done = effectsOf(audited)
  const moved = done.flatMap((effects) => effects.moved ?? [])
  const places = (moves: typeof moved) =>
    sums(moves.map((move) => [`${move.goods}/${move.storehouse}`, toUnits(move.number)]))
  const place = "goods || '/' || storehouse AS name"
  const sinceOpening = `SELECT ${place}, number AS units FROM stock UNION ALL SELECT ${place}, -number FROM movement WHERE bill = 0`
  expect(kept(sinceOpening)).toEqual(places(moved))

  const values = kept('SELECT line AS name, value AS units FROM movement WHERE live AND number > 0')
  expect(moved.filter(({ line, value }) => value !== undefined && toUnits(value) !== (values[line] ?? 0))).toEqual([])

  const balances = done.flatMap((effects) => effects.balances ?? [])
  expect(
    kept(`SELECT ledger || '/' || subject AS name, amount AS units FROM entry WHERE ledger = 'account' OR item`),
  ).toEqual(sums(balances.map(([ledger, subject, change]) => [`${ledger}/${subject}`, toUnits(change)])))

  expect(kept("SELECT 'revenue' AS name, worth AS units FROM turnover WHERE kind IN (6, 7, 8)")).toEqual(
    sums(done.map(({ revenue = 0 }) => ['revenue', toUnits(revenue)])),
  )
  expect(kept('SELECT id AS name, executed AS units FROM line')).toEqual(
    sums(done.flatMap(({ executes = [] }) => executes.map(([source, number]) => [source, toUnits(number)] as const))),
  )
  const promised = effectsOf(saved).flatMap(({ moved = [] }) => moved.filter(({ number }) => number < 0))
  expect(kept(`SELECT ${place}, -number AS units FROM hold`)).toEqual(places(promised))

  const openThoughDone = `SELECT bill FROM line WHERE status = ${audited} AND execution = ${execution.open}
    GROUP BY bill HAVING sum(executed) > 0 AND min(executed >= number)`
  expect(rows(openThoughDone)).toEqual([])
}

const everyFigure = () =>
  [
    'SELECT goods, storehouse, number, value, cost FROM stock WHERE number OR value OR cost',
    'SELECT id, value FROM movement',
    'SELECT id, amount FROM entry',
    'SELECT id, rest FROM item',
    'SELECT line, cost FROM turnover',
    'SELECT id, status, execution, owed, closing FROM bill',
    'SELECT id, gone FROM serial',
    'SELECT * FROM cell',
  ].map((query) => JSON.stringify(rows(query)))

test('every kind of bill takes part in the test with random bills', () => {
  expect(kinds.filter((kind) => !randomOf.has(kind))).toEqual([])
})

test.for([
  { seed: 7, negative: '0' },
  { seed: 11, negative: '1' },
])('whatever bills come and go, the books agree with them and with each other: %o', { timeout: 120_000 }, (run) => {
  const business = createBusiness()
  business.setParameter('allow_negative_inventory', run.negative)
  const chance = chanceIn(business, run.seed)
  const ids = new Map(kinds.map((kind) => [kind, [] as string[]]))
  const give = (command: Command, id: string) =>
    carryOut(command, bills.get(id)!, { call: business.call, consent, time: now() })
  const wasAudited = new Set<number>()

  function write(kind: number): void {
    const made = randomOf.get(kind)!.make(kind, chance)
    const date = `2026-0${1 + chance.roll(9)}-15`
    if (made) ids.get(kind)!.push(business.save(kind, { ...made, isSupplement: true, date } as never, consent).id)
  }

  function command(kind: number): void {
    const { commands = usualCommands } = randomOf.get(kind)!
    // The latest ones most of all, which have not ended yet.
    const id = chance.pick(ids.get(kind)!.slice(chance.roll(3) ? -4 : 0))
    const chosen = chance.pick(commands)
    if (!id) return
    const before = chosen === audit && commands.includes(unaudit) && !chance.roll(10) && everyFigure()
    if (give(chosen, id).status === audited) wasAudited.add(kind)
    if (!before) return
    give(unaudit, id)
    expect(everyFigure()).toEqual(before)
  }

  const steps = 150 * kinds.length
  for (let step = 1; step <= steps; step++) {
    unlessRefused(() => (chance.roll(3) ? command : write)(chance.pick(kinds)))
    if (step % (steps / 10)) continue
    expect(booksOutOfOrder()).toEqual([])
    compareWithBills()
  }
  expect(kinds.filter((kind) => !wasAudited.has(kind))).toEqual([])
})

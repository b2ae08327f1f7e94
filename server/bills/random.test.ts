import { expect, test } from 'vitest'
import { billKinds } from '@rules/bill/kinds'
import { billStatus } from '@rules/bill/types'
import { accountState, carrierState, goodsState, partnerState, warehouseState, type State } from '@rules/states'
import type { Collection } from '../core/collection'
import { sql } from '../core/database'
import { now } from '../core/time'
import { findLedgerFaults } from '../ledger/consistency'
import { carriers } from '../records/carriers'
import { goods, type StoredGoods } from '../records/goods'
import { changeGoods } from '../records/goodsSaving'
import type { Master } from '../records/masters'
import { moneyAccounts } from '../records/moneyAccounts'
import { partners } from '../records/partners'
import { warehouses } from '../records/warehouses'
import { createBusiness } from '../testing'
import {
  createRandomChoices,
  compareWithBills,
  consent,
  randomFamilies,
  unlessRefused,
  defaultCommands,
} from './testing/randomBills'
import { audit, runCommand, unaudit, type Command } from './bill/commands'
import { families } from './families'
import type { GoodsLine } from './lines/goodsLines'
import { bills } from './bill/store'

const kinds = Object.keys(billKinds).map(Number)
const { audited } = billStatus

const stoppable = [
  [partners, partnerState],
  [carriers, carrierState],
  [moneyAccounts, accountState],
  [warehouses, warehouseState],
  [goods, goodsState],
] as [Collection<Master>, State][]

/** All figures of the ledgers, without the ids of rows that an audit writes anew. */
const allFigures = () =>
  [
    'SELECT goods, storehouse, number, value, cost FROM stock WHERE number OR value OR cost',
    'SELECT posting, line, number, value FROM movement ORDER BY posting, id',
    'SELECT posting, ledger, subject, reason, amount FROM entry ORDER BY posting, id',
    'SELECT posting, ledger, subject, rest FROM item ORDER BY posting, id',
    'SELECT line, cost FROM turnover',
    'SELECT id, status, execution, owed, closing FROM bill ORDER BY id',
    'SELECT goods, first, storehouse, gone IS NULL FROM serial ORDER BY goods, first, gone IS NULL',
    'SELECT posting, line, color, size, number FROM cell ORDER BY posting, id',
  ].flatMap((query) => [
    query,
    ...sql(query)
      .all()
      .map((row) => JSON.stringify(row)),
  ])

/** Only the rows that differ, since the test could not show all thousands of them legibly. */
const changesOf = (before: string[], after: string[]) =>
  before.length === after.length ? after.filter((row, index) => row !== before[index]) : 'another number of rows'

test('every kind of bill takes part in the test with random bills', () => {
  const known = families.flatMap((family) => family.kinds)
  expect(kinds.filter((kind) => !known.includes(kind) || !randomFamilies.has(kind))).toEqual([])
})

const seeds = Array.from({ length: 12 }, (_, index) => ({ seed: index + 1, negative: String(index % 2) }))

test.for(seeds)('ledgers and bills agree after random commands: %o', { timeout: 120_000 }, ({ seed, negative }) => {
  const business = createBusiness({ places: ['一仓', '二仓', '三仓'] })
  business.setParameter('allow_negative_inventory', negative)
  const random = createRandomChoices(business, seed)
  const ids = new Map(kinds.map((kind) => [kind, [] as string[]]))
  // Where stock below zero is not allowed, nobody takes back a bill whose goods are gone.
  const given = { ...consent, negativeInventory: negative === '1' }
  const run = (command: Command, id: string) =>
    runCommand(command, bills.get(id)!, { call: business.call, consent: given, time: now() })
  const wasAudited = new Set<number>()

  function save(kind: number): void {
    const made = randomFamilies.get(kind)!.make(kind, random)
    const date = `2026-0${1 + random.roll(9)}-15`
    if (made) ids.get(kind)!.push(business.save(kind, { ...made, isSupplement: true, date } as never, consent).id)
  }

  /** Runs a random command, sometimes followed by its opposite, which must restore every figure. */
  function runRandomCommand(kind: number): void {
    const { commands = defaultCommands, checkAudited } = randomFamilies.get(kind)!
    // The latest bills are preferred, because older ones are mostly finished.
    const id = random.pick(ids.get(kind)!.slice(random.roll(3) ? -4 : 0))
    const chosen = random.pick(commands)
    if (!id) return
    const opposite = [audit, unaudit].find((other) => other !== chosen && commands.includes(other))
    const isRestored = [audit, unaudit].includes(chosen) && opposite
    const before = isRestored && !random.roll(3) && allFigures()
    if (run(chosen, id).status === audited) wasAudited.add(kind)
    if (chosen === audit) checkAudited?.(bills.get(id)!)
    if (!before) return
    expect(() => run(opposite!, id)).not.toThrow()
    expect(changesOf(before, allFigures())).toEqual([])
  }

  let restart = () => {}
  /** Stops a record until the next one is stopped. */
  function stopRecord(): void {
    restart()
    const [records, { field, on, off }] = random.pick(stoppable)
    const { id } = random.pick(records.find())
    records.change(id, { [field]: off })
    restart = () => void records.change(id, { [field]: on })
  }
  /** Changes the number of pieces in a unit of some goods. This is refused if a bill uses that unit. */
  function changeUnit(): void {
    const record = random.pick(goods.find()) as StoredGoods
    const changed = random.pick(record.goodsManyNorms.slice(1))
    const goodsManyNorms = record.goodsManyNorms.map((row) =>
      row === changed ? { ...row, scale: Number(row.scale) + 1 } : row,
    )
    changeGoods(record, { ...business.call, data: { goodsManyNorms } })
    const lines = bills.find({}).flatMap((bill) => bill.lines as Partial<GoodsLine>[])
    expect(lines.filter(({ goodsId, unit_id }) => goodsId === record.id && unit_id === changed.id)).toEqual([])
  }

  const steps = 150 * kinds.length
  for (let step = 1; step <= steps; step++) {
    if (!random.roll(50)) stopRecord()
    if (!random.roll(50)) unlessRefused(changeUnit)
    unlessRefused(() => (random.roll(3) ? runRandomCommand : save)(random.pick(kinds)))
    if (step % (steps / 10)) continue
    expect(findLedgerFaults()).toEqual([])
    compareWithBills()
  }
  expect(kinds.filter((kind) => !wasAudited.has(kind))).toEqual([])

  // Chains of bills are taken back from the end, and audited again from the beginning. Products whose materials were
  // corrected would get their new cost by that.
  const before = allFigures()
  const audits = sql(
    'SELECT kind, CAST(bill AS TEXT) AS id FROM posting WHERE live AND bill ORDER BY posting.id DESC',
  ).all()
  const takenBack = (audits as { kind: number; id: string }[]).filter(
    ({ kind, id }) =>
      (randomFamilies.get(kind)!.commands ?? defaultCommands).includes(unaudit) &&
      unlessRefused(() => run(unaudit, id)),
  )
  expect(takenBack.length).toBeGreaterThan(100)
  for (const { id } of takenBack.reverse()) run(audit, id)
  expect(changesOf(before, allFigures())).toEqual([])
})

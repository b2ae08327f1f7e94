/*
 * Tests the ledgers through real postings: each test books small bills with the helpers below,
 * changes or takes back some of them, and compares the resulting values and balances with figures
 * worked out by hand. The helpers return bill ids, which later calls use to return goods, settle
 * debts, or take a bill back. The rows of each bill are kept in `posted`, so that the same bill
 * can be audited again. Several tests, and the random one after every step, also expect
 * `findLedgerFaults` to find nothing.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { enterBook, openDatabase, sql, transaction } from '../core/database'
import { seededRandom } from '../sample/seededRandom'
import { createBusiness } from '../testing'
import { accounts, balance, withCounterEntry, type Account, type Entry } from './entries'
import { fromUnits, toUnits } from './units'
import { checkTakingBack } from './takingBack'
import { storeInvoiced } from './invoiced'
import { openItems } from './items'
import type { Move } from './movements'
import {
  bookedMoves,
  erase,
  eraseOpenings,
  post,
  postingOf,
  postOpening,
  restateOpening,
  reverse,
  type Posting,
} from './postings'
import { findLedgerFaults } from './consistency'

/**
 * Bill ids restart at 1 in each test, which is why tests can expect numbers such as D1 in
 * messages. `posted` is not cleared, but `book` overwrites an id before it is used again.
 */
let lastBill = 0
beforeEach(() => {
  createBusiness()
  lastBill = 0
})

/** The rows that each bill posts, so that it can be audited again. */
const posted = new Map<string, [rows: Posting, kind: number]>()

/**
 * The bill must have gone through `book` before. All bills have the same date, so their order in
 * the costs cannot come from it.
 */
function audit(bill: string): string {
  const [rows, kind] = posted.get(bill)!
  const head = { kind, bill, number: `D${bill}`, date: '2026-05-01', time: '', partner: '', handler: '' }
  transaction(() => post(head, rows))
  return bill
}

/**
 * The rows are stored before posting, and a refused bill still uses up its id.
 */
function book(rows: Posting, kind = 25): string {
  const bill = String(++lastBill)
  posted.set(bill, [rows, kind])
  return audit(bill)
}

const unaudit = (bill: string) => erase(postingOf(bill))

/**
 * `more` comes last, so it can replace any default. Its amounts are not converted here: callers
 * pass `value` in units already.
 */
const move = (storehouse: string, number: number, counterAccount: Account, more: Partial<Move> = {}): Move => ({
  line: '1',
  goods: '1',
  storehouse,
  number: toUnits(number),
  counterAccount,
  ...more,
})
/**
 * A receipt has a typed value, so later bills never change it. `lose` gives none, and the costing
 * works it out.
 */
const buy = (place: string, number: number, price: number) =>
  book({ moves: [move(place, number, accounts.adjustment, { value: toUnits(number * price) })] })
const lose = (place: string, number: number) => book({ moves: [move(place, -number, accounts.loss)] })
/** Without a `presetCost`, it is valued by the rules of older versions. */
const overflow = (place: string, number: number, presetCost?: number) =>
  book({ moves: [move(place, number, accounts.overflow, { presetCost })] })
/**
 * The goods come back at the value with which they left in that bill, not at the average of the
 * warehouse that takes them.
 */
const returnGoods = (bill: string, place: string, number: number) =>
  book({ moves: [move(place, number, accounts.loss, { source: { bill, line: '1' } })] })
const setCost = (place: string, price: number) => book({ moves: [move(place, 0, accounts.adjustment, { price })] })
/**
 * The arrival takes its value from the departure in the same bill. Both use `costDifference`, so
 * that its total stays 0 as long as the two values agree.
 */
const transfer = (from: string, to: string, number: number) =>
  book({
    moves: [
      move(from, -number, accounts.costDifference),
      move(to, number, accounts.costDifference, { source: { line: '1' } }),
    ],
  })

/**
 * Takes the last move of each bill, which for a transfer is the arrival. Departures therefore show
 * as negative values and transfers as positive ones.
 */
const valuesOf = (...bills: string[]) => bills.map((bill) => fromUnits(bookedMoves(bill).at(-1)!.value))
const totalOf = ({ ledger, subject }: Account) => fromUnits(balance(ledger, subject))

// A first holds 20 for 400, so 8 move at 20 each. Without the wrong receipt they move at 10, which
// halves the loss and the return. The adjustment then has to lift 4 goods from 40 to 100, hence 60
// instead of 20, and whatever leaves B after it still costs 25.
test('a corrected cost is carried through transfers and returns, up to the next cost adjustment', () => {
  buy('A', 10, 10)
  const wrong = buy('A', 10, 30)
  const moved = transfer('A', 'B', 8)
  const lost = lose('B', 4)
  const back = returnGoods(lost, 'C', 1)
  const repriced = setCost('B', 25)
  const later = lose('B', 1)
  expect(valuesOf(moved, lost, back, repriced, later)).toEqual([160, -80, 20, 20, -25])

  unaudit(wrong)
  expect(valuesOf(moved, lost, back, repriced, later)).toEqual([80, -40, 10, 60, -25])
  expect([accounts.loss, accounts.adjustment, accounts.costDifference].map(totalOf)).toEqual([55, 160, 0])
})

// At first the transfer is worth 5 for the one in stock and 2 × 5 for the missing ones. The
// receipt of 16 replaces those 10, which gives 21. As the arrival in B had already copied 15, the
// steps need a second pass.
test('goods that were transferred before they came are revalued in both warehouses', () => {
  buy('A', 1, 5)
  const moved = transfer('A', 'B', 3)
  const lost = lose('B', 3)
  buy('A', 2, 8)
  expect(bookedMoves(moved).map(({ value }) => fromUnits(value))).toEqual([-21, 21])
  expect([valuesOf(lost), totalOf(accounts.costDifference)]).toEqual([[-21], 0])
})

// Without its receipt, A has no cost of its own, so the average of B and C counts: 300 / 20 = 15.
// Once both are empty, D takes the last known cost, 20 from C. The receipt of 66 in A then covers
// only the shortfall of A, and D keeps its value.
test('goods that leave before they are there cost as much as in other warehouses, also if their own receipt is taken back', () => {
  buy('B', 10, 10)
  buy('C', 10, 20)
  const wrong = buy('A', 10, 12)
  const lost = lose('A', 6)
  unaudit(wrong)
  expect(valuesOf(lost)).toEqual([-6 * 15])

  lose('B', 10)
  lose('C', 10)
  const next = lose('D', 1)
  expect(valuesOf(next)).toEqual([-20])

  buy('A', 6, 11)
  expect([valuesOf(lost, next), findLedgerFaults()]).toEqual([[-66, -20], []])
})

// Both shortfalls start at 10 each, the cost in B. In A, 2 of the 50 take the price of 30 and 48
// keep 10. In C the entered cost moves no goods, so the 500 stay, and only the next departure
// costs 30.
test('a few goods that arrive, or an entered cost, do not reprice all that had left at the cost of other warehouses', () => {
  buy('B', 100, 10)
  const [lost, other] = [lose('A', 50), lose('C', 50)]
  buy('A', 2, 30)
  book({ moves: [move('C', 0, accounts.adjustment, { price: 30 })] })
  const next = lose('C', 1)
  expect(valuesOf(lost, other, next)).toEqual([-(2 * 30 + 48 * 10), -500, -30])
  expect(findLedgerFaults()).toEqual([])
})

// The first loss is worth 0, as no cost is known yet. The receipt leaves the stock at exactly 0,
// so there is no average to take, and its own 80 / 10 is remembered.
test('a receipt that only covers a shortfall still sets the last known cost', () => {
  lose('A', 10)
  buy('A', 10, 8)
  expect(valuesOf(lose('A', 2))).toEqual([-16])
})

// The new receipt comes after the goods went on from A to B and C, so its 200 must pass through
// both transfers: 10 for 200, 6 for 120, 5 for 100.
test('a receipt that is reversed and entered again revalues goods that were transferred meanwhile', () => {
  const wrong = buy('A', 10, 30)
  const moves = [transfer('A', 'B', 10), transfer('B', 'C', 6), lose('C', 5)]
  reverse(postingOf(wrong), '')
  buy('A', 10, 20)
  expect([valuesOf(...moves), totalOf(accounts.costDifference)]).toEqual([[200, 120, -100], 0])
})

// Without the corrected receipt, A has 2 left for 20 when 12 leave, and the later receipt covers
// the other 10 for 700. Back in its old place, it makes the average 20 again, and the later
// receipt is left alone at 70 each.
test('a bill that is audited again gets its old place in the costs, unless it now calls in a later bill', () => {
  buy('A', 10, 10)
  const corrected = buy('A', 10, 30)
  const [moved, lost] = [transfer('A', 'B', 8), lose('A', 12)]
  unaudit(corrected)
  const later = buy('A', 10, 70)
  expect(valuesOf(lost)).toEqual([-20 - 700])
  audit(corrected)
  expect(valuesOf(moved, lost, lose('A', 1))).toEqual([160, -240, -70])

  // A bill that calls in another one must come after it, so here the old place cannot be kept.
  unaudit(corrected)
  const links = [{ line: '1', sourceBill: later, sourceLine: '1', number: 1 }]
  posted.set(corrected, [{ ...posted.get(corrected)![0], links }, 25])
  audit(corrected)
  expect(postingOf(corrected)).toBeGreaterThan(postingOf(later))
})

test('an opening that is erased and entered again still comes before every bill', () => {
  const value = toUnits(100)
  const openBook = () =>
    postOpening('2026-01-01', { moves: [{ line: '', goods: '1', storehouse: 'A', number: toUnits(10), value }] })
  openBook()
  const later = [buy('A', 10, 30), lose('A', 5)]
  later.forEach(unaudit)
  eraseOpenings()
  openBook()
  // `reverse` turns the array itself round, so the values below begin with the loss. It is 5 × 20,
  // which needs both the opening of 100 and the receipt of 300 to come before it, although the
  // loss was audited first.
  later.reverse().forEach(audit)
  expect(valuesOf(...later)).toEqual([-100, 300])
})

test('an account book of the first version keeps its figures, and its bills keep their order of costs', () => {
  const folder = mkdtempSync(join(tmpdir(), 'stockbook-'))
  // The order matters: a database outside the folder is opened before the folder is deleted.
  onTestFinished(() => {
    openDatabase()
    rmSync(folder, { recursive: true })
  })
  const { id } = createBusiness({ folder })
  const moves = [buy('A', 10, 10), transfer('A', 'B', 8), lose('A', 5), buy('A', 3, 20)]
  const before = valuesOf(...moves)
  // Takes the book back to the first version's schema and marks it as such, so that opening it
  // below has to upgrade it.
  sql('DROP INDEX movement_order').run()
  sql('CREATE INDEX movement_order ON movement (goods, live)').run()
  for (const later of ['former_posting', 'made', 'restless']) sql(`DROP TABLE ${later}`).run()
  sql('ALTER TABLE line DROP COLUMN unit').run()
  sql('PRAGMA user_version = 1').run()

  openDatabase(folder)
  enterBook(id)
  expect(valuesOf(...moves)).toEqual(before)
  // The first receipt must regain its place before the transfer. At the end of the order, it would
  // change what the goods short in A cost.
  unaudit(moves[0])
  audit(moves[0])
  expect(valuesOf(...moves)).toEqual(before)
  expect(findLedgerFaults()).toEqual([])
})

test.for([
  { presetCost: 7, values: [7, 35, 10, 20, 20] },
  { presetCost: undefined, values: [0, 35, 10, 0, 0] },
])('an overflow has the cost of its warehouse, else the average, the last or the preset cost: %o', (each) => {
  const { presetCost, values } = each
  const found = (place: string, number: number) => overflow(place, number, presetCost)
  const first = found('A', 1)
  lose('A', 1)
  const corrected = buy('A', 1, 10)
  buy('B', 3, 20)
  const [elsewhere, here] = [found('C', 2), found('A', 1)]
  lose('C', 2)
  lose('A', 2)
  lose('B', 3)
  // The last departure was from B at 20, so D takes 20 if there is a preset cost, else 0. E then
  // takes the average of the stock, which D alone holds. C had 2 × 70 / 4 = 35 from A and B
  // together.
  const all = [first, elsewhere, here, found('D', 1), found('E', 1)]
  expect(valuesOf(...all)).toEqual(values)
  unaudit(corrected)
  audit(corrected)
  expect(valuesOf(...all)).toEqual(values)
  expect(findLedgerFaults()).toEqual([])
})

test.for([1, 2, 3, 4])('a partial replay gives the same values as a full one: %s', (seed) => {
  const { roll, pick } = seededRandom(seed)
  const place = () => pick(['A', 'B', 'C'])
  const [audited, unaudited]: string[][] = [[], []]
  // Each step returns the id of its bill. Dividing by 7 gives costs that do not come out in whole
  // cents, which puts the rounding to the test.
  const steps = [
    () => buy(place(), 1 + roll(12), roll(50)),
    () => lose(place(), 1 + roll(9)),
    () => overflow(place(), 1 + roll(3), pick([undefined, 0, 4.5])),
    () => transfer(place(), place(), 1 + roll(9)),
    () => setCost(place(), (1 + roll(90)) / 7),
    () => (unaudited.length ? audit(unaudited.pop()!) : buy(place(), 1, 1)),
  ]
  for (let step = 0; step < 250; step++) {
    if (roll(4) || !audited.length) audited.push(pick(steps)())
    else {
      // An erased bill may be audited again by a later step, while a reversed one is gone for
      // good. The last element tells which of the two was chosen.
      const [bill] = audited.splice(roll(audited.length), 1)
      if (roll(2)) unaudited.push(bill)
      ;(unaudited.at(-1) === bill ? erase : reverse)(postingOf(bill), '')
    }
    // Checked after every step, so that a failure points to the step that caused it.
    expect(findLedgerFaults()).toEqual([])
  }
})

// The quantity alone would fit, at 9e14 units. Its value of 8.1e12, or 8.1e18 units, is far beyond
// 2^53, up to which JavaScript adds whole numbers exactly.
test('a quantity whose stock value would be too large for sums is refused', () => {
  const { addGoods } = createBusiness()
  expect(addGoods('金条')).toBe('1')
  buy('A', 1, 9000)
  expect(() => lose('A', 9e8)).toThrow('金条的库存数量或成本金额')
})

const receivable = (amount: number, more: Partial<Entry> = {}): Entry => ({
  ledger: 'receivable',
  subject: '1',
  reason: 'bill',
  amount: toUnits(amount),
  ...more,
})
const debt = (amount: number) => book({ entries: withCounterEntry(accounts.adjustment, [receivable(amount)]) }, 21)
/**
 * `type` must be that of the item to settle. The items of `debt` take it from their posting, which
 * has the kind 21.
 */
const settle = (bill: string, amount: number, type = 21) =>
  book(
    {
      entries: withCounterEntry({ ledger: 'account', subject: '1' }, [
        receivable(-amount, { reason: 'money', item: { bill, type } }),
      ]),
    },
    14,
  )
const rests = () => openItems('receivable', '1').map(({ rest }) => fromUnits(rest))

// The first bill lacks a counter-entry, the second a counter-account. The last check shows that no
// posting or open item stays behind.
test('a posting that does not balance is refused, and writes nothing', () => {
  expect(() => book({ entries: [receivable(1)] })).toThrow('不平衡')
  expect(() => book({ moves: [{ line: '1', goods: '1', storehouse: 'A', number: 1, value: toUnits(1) }] })).toThrow(
    '不平衡',
  )
  expect(sql('SELECT id FROM posting UNION ALL SELECT id FROM item').all()).toEqual([])
})

test('a debt cannot be settled beyond its rest, nor be raised by a settlement', () => {
  const [owed, credit] = [debt(100), debt(-30)]
  settle(owed, 60)
  expect(() => settle(owed, 40.01)).toThrow('单据D1的本次核销金额超出')
  expect(() => settle(owed, -1)).toThrow('超出')
  expect(() => settle(credit, 1)).toThrow('超出')
  expect(() => settle('99', 1)).toThrow('不存在')
  const refund = settle(credit, -30)
  expect(rests()).toEqual([40])
  reverse(postingOf(refund), '')
  expect(rests()).toEqual([40, -30])
})

// All three obstacles exist at once, and each is removed in turn to uncover the next one. The ids
// follow the order of booking, so the settlement is D2 and the calling bill D3.
test('a settled, called-in or invoiced bill cannot be taken back, and the refusal names the dependent bill', () => {
  const bill = debt(100)
  const takeBack = () => checkTakingBack(postingOf(bill), String, { asks: false })
  const settlement = settle(bill, 1)
  const callingBill = book({ links: [{ line: '2', sourceBill: bill, sourceLine: '1', number: 1 }] })
  storeInvoiced('1', 'FP1', [{ bill, amount: 1 }])

  expect(takeBack).toThrow('D2核销')
  reverse(postingOf(settlement), '')
  expect(takeBack).toThrow('D3调用')
  erase(postingOf(callingBill))
  expect(takeBack).toThrow('FP1')
  storeInvoiced('1', 'FP1', [])
  expect(takeBack).not.toThrow()
})

test('an opening balance can be corrected until a part of it has been settled', () => {
  postOpening('2026-01-01', { entries: [receivable(100)] })
  restateOpening([receivable(80)])
  expect([rests(), totalOf(accounts.opening)]).toEqual([[80], 80])
  // An empty bill names the opening balance. Its rest is now 70 of 80, so entering 80 again
  // changes nothing and passes, but 5 is refused.
  settle('', 10, 17)
  expect(() => restateOpening([receivable(80)])).not.toThrow()
  expect(() => restateOpening([receivable(5)])).toThrow('已有结算')
})

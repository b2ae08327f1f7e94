import { beforeEach, expect, test } from 'vitest'
import { sql, transaction } from '../core/database'
import { dice } from '../sample/dice'
import { createBusiness } from '../testing'
import { accounts, balance, balancedBy, type Account, type Entry } from './entries'
import { fromUnits, toUnits } from './figures'
import { guardTakingBack } from './guard'
import { enterInvoiced } from './invoiced'
import { openItems } from './items'
import type { Move } from './movements'
import { bookedMoves, erase, post, postingOf, postOpening, restateOpening, reverse, type Posting } from './postings'
import { booksOutOfOrder } from './soundness'

let lastBill = 0
beforeEach(() => {
  createBusiness()
  lastBill = 0
})

function book(figures: Posting, kind = 25): string {
  const bill = String(++lastBill)
  const head = { kind, bill, number: `D${bill}`, date: '2026-05-01', time: '', partner: '', handler: '' }
  transaction(() => post(head, figures))
  return bill
}

const move = (storehouse: string, number: number, against: Account, more: Partial<Move> = {}): Move => ({
  ...{ line: '1', goods: '1', storehouse, number: toUnits(number), against, ...more },
})
const buy = (place: string, number: number, price: number) =>
  book({ moves: [move(place, number, accounts.adjustment, { value: toUnits(number * price) })] })
const lose = (place: string, number: number) => book({ moves: [move(place, -number, accounts.loss)] })
const find = (place: string, number: number) => book({ moves: [move(place, number, accounts.overflow)] })
const bringBack = (bill: string, place: string, number: number) =>
  book({ moves: [move(place, number, accounts.loss, { source: { bill, line: '1' } })] })
const reprice = (place: string, price: number) => book({ moves: [move(place, 0, accounts.adjustment, { price })] })
const transfer = (from: string, to: string, number: number) =>
  book({
    moves: [
      move(from, -number, accounts.costDifference),
      move(to, number, accounts.costDifference, { source: { line: '1' } }),
    ],
  })

const valuesOf = (...bills: string[]) => bills.map((bill) => fromUnits(bookedMoves(bill).at(-1)!.value))
const totalOf = ({ ledger, subject }: Account) => fromUnits(balance(ledger, subject))

test('a correction travels through transfers and returns, and stops at a new price', () => {
  buy('A', 10, 10)
  const wrong = buy('A', 10, 30)
  const moved = transfer('A', 'B', 8)
  const lost = lose('B', 4)
  const back = bringBack(lost, 'C', 1)
  const repriced = reprice('B', 25)
  const later = lose('B', 1)
  expect(valuesOf(moved, lost, back, repriced, later)).toEqual([160, -80, 20, 20, -25])

  erase(postingOf(wrong))
  expect(valuesOf(moved, lost, back, repriced, later)).toEqual([80, -40, 10, 60, -25])
  expect([accounts.loss, accounts.adjustment, accounts.costDifference].map(totalOf)).toEqual([55, 160, 0])
})

test('what was transferred before it came is repriced where it left, and the difference is a cost', () => {
  buy('A', 1, 5)
  const moved = transfer('A', 'B', 3)
  buy('A', 2, 8)
  expect(bookedMoves(moved).map(({ value }) => fromUnits(value))).toEqual([-21, 15])
  expect(totalOf(accounts.costDifference)).toBe(6)
})

test('goods that are found take the cost of their warehouse, else of those that hold some, else none', () => {
  const first = find('A', 1)
  lose('A', 1)
  buy('A', 1, 10)
  buy('B', 3, 20)
  expect(valuesOf(first, find('C', 2), find('A', 1))).toEqual([0, 35, 10])
})

test.for([1, 2, 3, 4])('a replay that starts late finds what one from the beginning finds: %s', (seed) => {
  const { roll, pick } = dice(seed)
  const place = () => pick(['A', 'B', 'C'])
  const standing: string[] = []
  const steps = [
    () => buy(place(), 1 + roll(12), roll(50)),
    () => lose(place(), 1 + roll(9)),
    () => find(place(), 1 + roll(3)),
    () => transfer(place(), place(), 1 + roll(9)),
    () => reprice(place(), (1 + roll(90)) / 7),
  ]
  for (let step = 0; step < 250; step++) {
    if (roll(4) || !standing.length) standing.push(pick(steps)())
    else pick([erase, reverse])(postingOf(standing.splice(roll(standing.length), 1)[0]), '')
    expect(booksOutOfOrder()).toEqual([])
  }
})

const owes = (amount: number, more: Partial<Entry> = {}): Entry => ({
  ...{ ledger: 'receivable', subject: '1', reason: 'bill', amount: toUnits(amount), ...more },
})
const debt = (amount: number) => book({ entries: balancedBy(accounts.adjustment, [owes(amount)]) }, 21)
const settle = (bill: string, amount: number, type = 21) =>
  book(
    {
      entries: balancedBy({ ledger: 'account', subject: '1' }, [
        owes(-amount, { reason: 'money', item: { bill, type } }),
      ]),
    },
    14,
  )
const rests = () => openItems('receivable', '1').map(({ rest }) => fromUnits(rest))

test('a posting that does not balance is refused, and leaves nothing', () => {
  expect(() => book({ entries: [owes(1)] })).toThrow('不平衡')
  expect(() => book({ moves: [{ line: '1', goods: '1', storehouse: 'A', number: 1, value: toUnits(1) }] })).toThrow(
    '不平衡',
  )
  expect(sql('SELECT id FROM posting UNION ALL SELECT id FROM item').all()).toEqual([])
})

test('a debt is written off up to its rest, and only towards 0', () => {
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

test('what has been written off, called or invoiced is not taken back, and the refusal names the bill in the way', () => {
  const bill = debt(100)
  const guard = () => guardTakingBack(postingOf(bill), { nameOf: String, negative: 'forbidden' })
  const settlement = settle(bill, 1)
  const caller = book({ links: [{ line: '2', sourceBill: bill, sourceLine: '1', number: 1 }] })
  enterInvoiced('1', 'FP1', [{ bill, amount: 1 }])

  expect(guard).toThrow('D2核销')
  reverse(postingOf(settlement), '')
  expect(guard).toThrow('D3调用')
  erase(postingOf(caller))
  expect(guard).toThrow('FP1')
  enterInvoiced('1', 'FP1', [])
  expect(guard).not.toThrow()
})

test('an opening is put right until something of it has been settled', () => {
  postOpening('2026-01-01', { entries: [owes(100)] })
  restateOpening([owes(80)])
  expect([rests(), totalOf(accounts.opening)]).toEqual([[80], 80])
  settle('', 10, 17)
  expect(() => restateOpening([owes(80)])).not.toThrow()
  expect(() => restateOpening([owes(5)])).toThrow('已有结算')
})

/*
 * Builds the whole sample business once and checks that its ledgers agree and that its random
 * bills cover the states listed here. A change to the generators or their seed can therefore fail
 * this test.
 */
import { expect, test } from 'vitest'
import { billKinds } from '@rules/bill/kinds'
import { users } from '../access/users'
import { enterBook, openDatabase, sql } from '../core/database'
import { findLedgerFaults } from '../ledger/consistency'
import { createSample } from './sample'

test('the sample business has consistent ledgers, bills of every kind, and orders and exchanges in every state', async () => {
  openDatabase()
  await createSample()
  enterBook(users.first()!.accountBookId!)
  // Sorts as text, so 10 comes before 2, just as in the sorted keys of `billKinds`.
  const states = (query: string) => (sql(query).all() as { state: string }[]).map(({ state }) => String(state)).sort()

  expect(findLedgerFaults()).toEqual([])
  expect(states('SELECT DISTINCT kind AS state FROM bill')).toEqual(Object.keys(billKinds).sort())
  for (const kind of [1, 5]) {
    // Status 5 with execution 1 and a nonzero `executed` reads "5/1 begun".
    const orders = `SELECT DISTINCT status || '/' || execution || iif(executed, ' begun', '') AS state FROM line WHERE kind = ${kind}`
    expect(states(orders)).toEqual(
      expect.arrayContaining(['0/0', '10/0', '20/0', '5/0', '5/0 begun', '5/1 begun', '5/2 begun']),
    )
  }
  expect(
    states(
      `SELECT DISTINCT kind || iif(due < 0, ' refunds', '') AS state FROM bill WHERE kind IN (3, 4, 7, 8) AND status = 5`,
    ),
  ).toEqual(['3', '4', '4 refunds', '7', '8', '8 refunds'])
}, 60_000)

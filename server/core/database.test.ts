/*
 * Checks the guarantees of the database layer: separate account books, rollback across book and
 * shared data, results kept until data changes, and migration by version. The two collections are
 * defined once for the module, and each test opens its own databases, in memory or in a temporary
 * folder where files matter.
 */
import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, type TestContext } from 'vitest'
import { collection, sharedCollection } from './collection'
import { Refusal } from './api'
import {
  createBookData,
  executeOutside,
  onceUntilDataChanges,
  openDatabase,
  sql,
  transaction,
  withinBook,
} from './database'
import { ForeignData, upgrades } from './versions'

const pens = collection<{ color: string }>('pen')
const shops = sharedCollection<{ name: string }>('shop')

/** A folder for databases, which is removed after the test. */
function temporaryFolder(onTestFinished: TestContext['onTestFinished']): string {
  const folder = mkdtempSync(join(tmpdir(), 'stockbook-'))
  onTestFinished(() => {
    // Opening in-memory databases closes those in the folder before it is deleted.
    openDatabase()
    rmSync(folder, { recursive: true })
  })
  return folder
}

function openBooks(folder?: string): void {
  openDatabase(folder)
  createBookData('1')
  createBookData('2')
}

test('code within a book reaches only that book, and none after an await', async () => {
  openBooks()
  withinBook('1', () => pens.add({ color: 'red' }))
  expect(withinBook('2', () => pens.get('1'))).toBeUndefined()
  // `withinBook` restores the previous book as soon as its function returns the promise, so the
  // callback runs later with no book selected.
  const late = withinBook('1', () => Promise.resolve().then(() => pens.find()))
  await expect(late).rejects.toThrow('No account book')
})

test('a failed transaction changes no database, and its statements can be used again', () => {
  openBooks()
  const sum = (figure: string) => sql('SELECT abs(CAST(? AS INTEGER)) AS sum').get(figure)
  withinBook('1', () => {
    // The lowest 64-bit integer has no positive counterpart, so `abs` fails after both the book
    // and the shared database have been written.
    const work = () => [pens.add({ color: 'red' }), shops.add({ name: 'A' }), sum('-9223372036854775808')]
    expect(() => transaction(work)).toThrow('overflow')
    expect([pens.find(), shops.find()]).toEqual([[], []])
    // Uses the same SQL text as the failed call. The rollback emptied the statement cache, so it
    // is prepared afresh.
    expect(sum('-1')).toMatchObject({ sum: 1 })
  })
})

test('a kept result is computed again after any write: here, by another thread, or to the shared data', ({
  onTestFinished,
}) => {
  openBooks(temporaryFolder(onTestFinished))
  let computed = 0
  // The leading counter tells a kept result from one computed again with equal data.
  const colors = () =>
    onceUntilDataChanges('colors', () => [++computed, ...pens.find().map(({ color }) => color), ...shops.find()])
  withinBook('1', () => {
    pens.add({ color: 'red' })
    expect([transaction(colors), colors()]).toEqual([
      [1, 'red'],
      [1, 'red'],
    ])
    const undone = () => {
      pens.add({ color: 'blue' })
      // The transaction has already written, so this result is computed without being kept.
      expect(colors()).toEqual([2, 'red', 'blue'])
      throw new Refusal('')
    }
    expect(() => transaction(undone)).toThrow()
    // The rollback removes the blue pen but does not lower SQLite's count of changed rows, so the
    // state no longer matches the one kept with 1.
    expect(colors()).toEqual([3, 'red'])
    // This writes through a connection of its own, as another thread would. The row count here
    // stays the same, and only `data_version` reveals the change.
    executeOutside('UPDATE pen SET doc = \'{"color":"green"}\'')
    expect(colors()).toEqual([4, 'green'])
    shops.add({ name: 'A' })
    expect(transaction(colors)).toEqual([5, 'green', { id: '1', name: 'A' }])
  })
  // Results are kept per book, so the second book computes its own, without pens but with the
  // shared shop.
  expect(withinBook('2', colors)).toEqual([6, { id: '1', name: 'A' }])
})

test('older data is backed up and migrated, newer data is refused and left unchanged', ({ onTestFinished }) => {
  const folder = temporaryFolder(onTestFinished)
  const current = upgrades.shared
  // The list of upgrades is common to the whole module, so it is restored even if the test fails.
  onTestFinished(() => void (upgrades.shared = current))
  openBooks(folder)
  shops.add({ name: 'a' })
  const newer = [...current, "UPDATE shop SET doc = json_set(doc, '$.name', (doc ->> 'name') || 'b')"]

  upgrades.shared = newer
  openDatabase(folder)
  expect(existsSync(join(folder, `stockbook.db.version-${current.length + 1}`))).toBe(true)
  upgrades.shared = current
  expect(() => openDatabase(folder)).toThrow(ForeignData)
  upgrades.shared = newer
  openDatabase(folder)
  // The migration turned `a` into `ab` once. A second run on reopening would have given `abb`.
  expect(shops.find()).toMatchObject([{ name: 'ab' }])
})

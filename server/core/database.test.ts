import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { db, ForeignData, openDatabase } from './database'
import '../bills/store'
import '../ledger/postings'

test('data with other tables is refused, and opened again as it was', ({ onTestFinished }) => {
  const folder = mkdtempSync(join(tmpdir(), 'stockbook-'))
  onTestFinished(() => {
    openDatabase()
    rmSync(folder, { recursive: true })
  })
  openDatabase(folder)
  openDatabase(folder)
  db.exec('ALTER TABLE turnover DROP COLUMN worth')
  expect(() => openDatabase(folder)).toThrow(ForeignData)
  db.exec('ALTER TABLE turnover ADD COLUMN worth INTEGER NOT NULL DEFAULT 0')
  expect(() => openDatabase(folder)).not.toThrow()
  db.exec('DROP INDEX bill_draft; ALTER TABLE bill DROP COLUMN draft')
  expect(() => openDatabase(folder)).toThrow(ForeignData)
})

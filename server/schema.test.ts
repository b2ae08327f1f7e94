import Database from 'libsql'
import { mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, type TestContext } from 'vitest'
import { users } from './access/users'
import './app'
import { createBookData, openDatabase, sharedSql, sql, withinBook } from './core/database'

/** The columns of a table in any order, and its indexes and triggers. */
function shapeOf(table: string) {
  const columns = sql('SELECT name, type, "notnull", dflt_value, pk FROM pragma_table_info(?) ORDER BY name').all(table)
  const others = sql("SELECT sql FROM sqlite_master WHERE tbl_name = ? AND type <> 'table' AND sql <> '' ORDER BY name")
  return [columns, (others.all(table) as { sql: string }[]).map((one) => one.sql.replaceAll(/\s+/g, ' '))]
}

/** A data folder with an account book of the first version, named "old", to which `fill` can add something. */
function oldData(onTestFinished: TestContext['onTestFinished'], fill: (old: Database.Database) => void): string {
  const folder = mkdtempSync(join(tmpdir(), 'stockbook-'))
  onTestFinished(() => {
    openDatabase()
    rmSync(folder, { recursive: true })
  })
  mkdirSync(join(folder, 'books', 'old'), { recursive: true })
  const old = new Database(join(folder, 'books', 'old', 'book.db'))
  old.exec(readFileSync(new URL('schema.version-1.sql', import.meta.url), 'utf8'))
  fill(old)
  old.close()
  return folder
}

/**
 * Fails if a table was changed without a step in `core/versions.ts`: CREATE TABLE IF NOT EXISTS leaves old data as it
 * is. The collections are missing in the stored schema, since they add their columns by themselves.
 */
test('the tables of an old account book become those of a new one', ({ onTestFinished }) => {
  let tables: unknown[] = []
  const folder = oldData(onTestFinished, (old) => {
    tables = old.prepare("SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite_%'").all()
    // A table of stored sums needs no step: it is made anew.
    old.exec('ALTER TABLE turnover_month DROP COLUMN cost')
  })

  openDatabase(folder)
  createBookData('new')
  for (const { name } of tables as { name: string }[])
    expect([name, withinBook('old', () => shapeOf(name))]).toEqual([name, withinBook('new', () => shapeOf(name))])
})

test('half a character that an older version has stored is replaced when the data is opened', ({ onTestFinished }) => {
  const folder = oldData(onTestFinished, (old) => old.exec(`INSERT INTO bill_head VALUES (1, '{"remark":"a\\ud83d"}')`))
  openDatabase(folder)
  users.add({ phone: '', password: '', realname: 'a\ud83d' })
  sharedSql('PRAGMA user_version = 1').run()

  openDatabase(folder)
  expect(sharedSql("SELECT doc ->> '$.realname' AS text FROM user").get()).toMatchObject({ text: 'a\ufffd' })
  const remark = () => sql("SELECT doc ->> '$.remark' AS text FROM bill_head").get()
  expect(withinBook('old', remark)).toMatchObject({ text: 'a\ufffd' })
})

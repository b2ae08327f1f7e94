/*
 * Checks that opening a data folder of an older version brings its tables and records up to date.
 * Each test lets `oldData` build a temporary folder with the book "old", opens it with
 * `openDatabase`, and then compares or reads the result inside that book.
 */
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
  // Indexes that SQLite makes by itself have NULL as their `sql`, and the comparison with '' drops
  // them too.
  const others = sql("SELECT sql FROM sqlite_master WHERE tbl_name = ? AND type <> 'table' AND sql <> '' ORDER BY name")
  // SQLite keeps the text of a CREATE statement as it was written, so line breaks and indentation
  // must not count as differences.
  return [columns, (others.all(table) as { sql: string }[]).map((one) => one.sql.replaceAll(/\s+/g, ' '))]
}

/** A data folder with an account book of the first version, named "old", to which `fill` can add something. */
function oldData(onTestFinished: TestContext['onTestFinished'], fill: (old: Database.Database) => void): string {
  const folder = mkdtempSync(join(tmpdir(), 'stockbook-'))
  onTestFinished(() => {
    // Moves the database away from the folder before it is deleted.
    openDatabase()
    rmSync(folder, { recursive: true })
  })
  mkdirSync(join(folder, 'books', 'old'), { recursive: true })
  const old = new Database(join(folder, 'books', 'old', 'book.db'))
  old.exec(readFileSync(new URL('schema.version-1.sql', import.meta.url), 'utf8'))
  fill(old)
  // Closed before the folder is returned, so that `openDatabase` does not meet a second open
  // connection to the same file.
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
  // The name stands on both sides so that a failure shows which table differs. Tables that exist
  // only in the new book are not compared.
  for (const { name } of tables as { name: string }[])
    expect([name, withinBook('old', () => shapeOf(name))]).toEqual([name, withinBook('new', () => shapeOf(name))])
})

test('half a character that an older version has stored is replaced when the data is opened', ({ onTestFinished }) => {
  // The doubled backslash puts the JSON escape itself into the stored text, which is the first
  // half of a surrogate pair without its second.
  const folder = oldData(onTestFinished, (old) => old.exec(`INSERT INTO bill_head VALUES (1, '{"remark":"a\\ud83d"}')`))
  openDatabase(folder)
  users.add({ phone: '', password: '', realname: 'a\ud83d' })
  // The first opening has stored the present version in the shared database. Setting it back to 1
  // makes the second opening treat the user as old data.
  sharedSql('PRAGMA user_version = 1').run()

  openDatabase(folder)
  expect(sharedSql("SELECT doc ->> '$.realname' AS text FROM user").get()).toMatchObject({ text: 'a\ufffd' })
  const remark = () => sql("SELECT doc ->> '$.remark' AS text FROM bill_head").get()
  expect(withinBook('old', remark)).toMatchObject({ text: 'a\ufffd' })
})

test('what an older version has received without a typed cost counts as made here, at its booked value', ({
  onTestFinished,
}) => {
  const [receipt, disassembly] = [40, 36]
  // In both bills the first line has no typed cost, marked by `unpriced` in one and `isComputed`
  // in the other, and the second line has one. The last digit of an id is the position in the
  // bill, counted from 1.
  const lines = {
    [receipt]: [
      { id: '11', goodsNatureId: '1', unpriced: true },
      { id: '12', goodsNatureId: '1' },
    ],
    [disassembly]: [{ id: '21', unpriced: false, isComputed: true }, { id: '22' }],
  }
  const folder = oldData(onTestFinished, (old) => {
    for (const kind of [receipt, disassembly]) {
      const date = '2026-05-01'
      old
        .prepare('INSERT INTO posting (id, kind, bill, date, time) VALUES (?, ?, ?, ?, ?)')
        .run(kind, kind, kind, date, '')
      old.prepare('INSERT INTO bill_lines VALUES (?, ?)').run(kind, JSON.stringify(lines[kind]))
      for (const { id } of lines[kind]) {
        // Posting, kind and bill share one number, so this row fills the first five columns of
        // `movement`.
        const row = [kind, kind, kind, date, id]
        old
          .prepare("INSERT INTO line VALUES (?, ?, ?, ?, 5, 0, '', '', 'in', 7, 1, '', 3e6, 0, 0, 0, 0, 0, 0)")
          .run(kind, date, kind, id)
        old
          .prepare(
            `INSERT INTO movement (posting, kind, bill, date, line, goods, storehouse, number, value)
           VALUES (?, ?, ?, ?, ?, 7, 1, 3e6, 45e6)`,
          )
          .run(...row)
      }
    }
  })
  openDatabase(folder)
  // The path to the stored line comes from its id: 12 % 10 - 1 gives 1, so `noted` reads
  // `$[1].share`.
  const rows = withinBook('old', () =>
    sql(
      `SELECT batch, rule, value, share, doc ->> ('$[' || (made.line % 10 - 1) || '].share') AS noted
       FROM made JOIN movement USING (posting, line) JOIN bill_lines ON bill_lines.id = bill ORDER BY line`,
    ).all(),
  )
  // For a line without a typed cost, the booked 45e6 must appear as value, as share and in the
  // stored bill line. For typed lines `toMatchObject` leaves share and `noted` unchecked.
  const made = { rule: 'made', value: 45e6, share: 45e6, noted: 45e6 }
  expect(rows).toMatchObject([
    { batch: 'goods/7', ...made },
    { batch: 'goods/7', rule: 'typed', value: 45e6 },
    { batch: 'bill/36', ...made },
    { batch: 'bill/36', rule: 'typed', value: 45e6 },
  ])
})

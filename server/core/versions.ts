import type Database from 'libsql'
import { rmSync } from 'node:fs'
import { parseWellFormed } from './wellFormed'

/** Database migrations. Each database stores its schema version in `user_version`. */

export type Scope = 'shared' | 'book'

/** Replaces the half characters in all documents, which were once stored as they came. */
function repairTexts(database: Database.Database): void {
  const tables = database
    .prepare("SELECT one.name FROM sqlite_master AS one, pragma_table_info(one.name) AS field WHERE field.name = 'doc'")
    .all() as { name: string }[]
  for (const { name } of tables) {
    const change = database.prepare(`UPDATE "${name}" SET doc = ? WHERE id = ?`)
    const found = database.prepare(`SELECT id, doc FROM "${name}" WHERE instr(doc, '\\ud')`)
    for (const { id, doc } of found.all() as { id: number; doc: string }[])
      change.run(JSON.stringify(parseWellFormed(doc)), id)
  }
}

/** Notes a column of the table `made` on the lines of audited bills, so that it stays if they are audited again. */
function noteOnLines(database: Database.Database, column: 'share' | 'usual'): void {
  const bills = database.prepare(
    `SELECT bill, doc, json_group_object(line, ${column}) AS noted
     FROM made JOIN posting ON posting.id = made.posting JOIN bill_lines ON bill_lines.id = bill GROUP BY bill`,
  )
  const change = database.prepare('UPDATE bill_lines SET doc = ? WHERE id = ?')
  for (const { bill, doc, noted } of bills.all() as { bill: number; doc: string; noted: string }[]) {
    const notedOf = JSON.parse(noted) as Record<string, number | undefined>
    const lines = (JSON.parse(doc) as { id: string }[]).map((line) => ({ ...line, [column]: notedOf[line.id] }))
    change.run(JSON.stringify(lines), bill)
  }
}

/** Marks what came in without a typed cost as made here. No value changes, and what is booked is also the usual cost. */
function markMadeGoods(database: Database.Database): void {
  database.exec(
    `ALTER TABLE made RENAME COLUMN weight TO share;
     INSERT INTO made SELECT posting, kind, line, 'bill/' || bill, 0, number, value FROM movement
       WHERE live AND kind = 36 AND number > 0 AND posting NOT IN (SELECT posting FROM made);
     CREATE TEMP TABLE untyped (posting INTEGER, line INTEGER, value INTEGER, PRIMARY KEY (posting, line));
     INSERT INTO untyped SELECT posting, line, movement.value
       FROM movement JOIN bill_lines ON bill_lines.id = bill JOIN json_each(doc) AS one ON one.value ->> 'id' = line
       WHERE live AND kind IN (36, 40) AND number > 0 AND rule = 'typed'
         AND (one.value ->> 'unpriced' OR one.value ->> 'isComputed');
     UPDATE movement SET rule = 'made' WHERE (posting, line) IN (SELECT posting, line FROM untyped);
     UPDATE made SET share = untyped.value FROM untyped WHERE untyped.posting = made.posting AND untyped.line = made.line;
     DROP TABLE untyped`,
  )
  noteOnLines(database, 'share')
}

/** Keeps what goods that came in usually cost apart from the shares by which products divide a value. */
function separateUsualCosts(database: Database.Database): void {
  database.exec(
    `ALTER TABLE made ADD COLUMN usual INTEGER NOT NULL DEFAULT 0;
     UPDATE made SET usual = share WHERE kind IN (36, 40);
     UPDATE bill_lines SET doc = replace(doc, '"share":', '"usual":') WHERE id IN (SELECT id FROM bill WHERE kind IN (36, 40))`,
  )
  noteOnLines(database, 'usual')
}

/**
 * The steps that migrate each schema version to the next; the first entry leads from version 1 to 2. A step consists of
 * SQL statements, or is a function. New tables and indexes need none: they are created whenever a database is opened.
 */
export const upgrades: Record<Scope, (string | ((database: Database.Database) => void))[]> = {
  shared: [repairTexts],
  book: [
    // Stock movements have other indexes now. They are created when the database is opened.
    'DROP INDEX movement_order; DROP INDEX IF EXISTS movement_posting',
    // Lines have a column for their unit, by which the last price of a unit is found.
    `ALTER TABLE line ADD COLUMN unit TEXT NOT NULL DEFAULT '';
     CREATE TEMP TABLE line_unit (id INTEGER PRIMARY KEY, unit TEXT NOT NULL);
     INSERT INTO line_unit SELECT one.value ->> 'id', one.value ->> 'unit_id' FROM bill_lines, json_each(doc) AS one
       WHERE one.value ->> 'unit_id' IS NOT NULL;
     UPDATE line SET unit = line_unit.unit FROM line_unit WHERE line_unit.id = line.id;
     DROP TABLE line_unit`,
    // The movements of a goods are found in their order, without sorting all of them.
    'DROP INDEX IF EXISTS movement_order',
    repairTexts,
    // Purchase returns, losses and loans that came back are linked to their source, which is taken back only after them.
    `INSERT INTO link (posting, kind, bill, line, sourceBill, sourceLine, number)
       SELECT posting.id, posting.kind, posting.bill, line.id, source.bill, source.id, line.number
       FROM posting JOIN line ON line.kind = posting.kind AND line.date = posting.date AND line.bill = posting.bill
       JOIN line AS source ON source.id = line.source
       WHERE live AND (posting.kind, source.kind) IN (VALUES (3, 2), (10, 7), (25, 26))
         AND NOT EXISTS (SELECT 1 FROM link WHERE link.posting = posting.id AND link.line = line.id);
     -- The products of audited pickings and receipts. What was booked for the receipts stays.
     CREATE TABLE IF NOT EXISTS made (
       posting INTEGER NOT NULL, kind INTEGER NOT NULL, line INTEGER NOT NULL,
       batch TEXT NOT NULL, planLine INTEGER NOT NULL, number INTEGER NOT NULL, weight INTEGER NOT NULL
     );
     CREATE TEMP TABLE product (id INTEGER PRIMARY KEY, weight REAL);
     INSERT INTO product SELECT one.value ->> 'id', one.value ->> 'weight'
       FROM bill_lines, json_each(doc) AS one
       WHERE bill_lines.id IN (SELECT bill FROM posting WHERE live AND kind IN (38, 40))
         AND one.value ->> 'goodsNatureId' <> '2';
     INSERT INTO made SELECT posting.id, posting.kind, line.id,
         coalesce('plan/' || sourceBill, 'goods/' || goods), coalesce(sourceLine, 0), line.number,
         coalesce(CAST(weight AS INTEGER), line.number)
       FROM posting JOIN line ON line.kind = posting.kind AND line.date = posting.date AND line.bill = posting.bill
       JOIN product ON product.id = line.id
       LEFT JOIN link ON link.posting = posting.id AND link.line = line.id
       WHERE live AND (posting.kind, side) IN (VALUES (38, 'none'), (40, 'in')) ORDER BY posting.id, line.id;
     DROP TABLE product`,
    markMadeGoods,
    // Only the names of goods that did not come to rest are kept.
    `CREATE TABLE IF NOT EXISTS restless (name TEXT, first INTEGER, last INTEGER);
     ALTER TABLE restless DROP COLUMN first;
     ALTER TABLE restless DROP COLUMN last`,
    separateUsualCosts,
  ],
}

/** The database has an unknown schema version, usually that of a newer program. */
export class ForeignData extends Error {}

/** Migrates a database to the latest schema version, in one transaction and after a backup. Refuses newer databases. */
export function bringUpToDate(database: Database.Database, scope: Scope, file: string, createTables: () => void): void {
  const latest = upgrades[scope].length + 1
  const [{ user_version: storedVersion }] = database.pragma('user_version') as { user_version: number }[]
  const isNew = !database.prepare('SELECT name FROM sqlite_master').all().length
  const version = isNew ? latest : storedVersion
  if (version < 1 || version > latest) throw new ForeignData()
  if (version < latest) {
    const copy = `${file}.version-${version}`
    rmSync(copy, { force: true })
    database.prepare('VACUUM INTO ?').run(copy)
  }
  database.transaction(() => {
    for (const step of upgrades[scope].slice(version - 1))
      if (typeof step === 'string') database.exec(step)
      else step(database)
    createTables()
    if (storedVersion !== latest) database.exec(`PRAGMA user_version = ${latest}`)
  })()
}

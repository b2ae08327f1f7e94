import { enterBook, openDatabase, sql, transaction } from '../../server/core/database'
import { connect } from '../client'
import { test as base } from '../harness'

/** Fills the sample business until it has the size of a wholesaler after some years. */

const [billCount, partnerCount, goodsCount] = [100_000, 2_000, 5_000]
/** The distance between the ids of two copies. All ids of the sample business are lower. */
const step = 100_000

const figure = (query: string) => (sql(`SELECT (${query}) AS figure`).get() as { figure: number }).figure

const copies = (count: number | string) =>
  `WITH RECURSIVE copies(copy) AS (SELECT 1 UNION ALL SELECT copy + 1 FROM copies WHERE copy < ${count})`

/** Copies the records of a table under new names. The ids of all copies of a record differ by multiples of `count`. */
function copyRecords(table: string, name: string, count: number, total: number): void {
  sql(
    `INSERT INTO ${table} (id, doc) ${copies(Math.ceil(total / count) - 1)}
     SELECT id + copy * ${count}, json_set(doc, '$.${name}', (doc ->> '$.${name}') || ' ' || copy)
     FROM ${table}, copies WHERE id <= ${count}`,
  ).run()
}

/** Copies the partners, the goods with their stock, and all bills, whose partners and goods become other ones. */
function addCopies(): void {
  const [partners, goods] = ['partner', 'goods'].map((table) => figure(`SELECT max(id) FROM ${table}`))
  copyRecords('partner', 'companyName', partners, partnerCount)
  copyRecords('goods', 'goodsName', goods, goodsCount)
  /** SQL for the record that takes the place of another one in a copy of a bill. */
  const other = (column: string, count: number, total: number) =>
    `iif(${column} = '', '', CAST((${column} - 1 + copy * ${count}) % ${Math.ceil(total / count) * count} + 1 AS TEXT))`
  const partnerIn = (column: string) => other(column, partners, partnerCount)
  sql(
    `INSERT INTO stock (goods, storehouse, number, value, cost) ${copies(Math.ceil(goodsCount / goods) - 1)}
     SELECT ${other('goods', goods, goodsCount)}, storehouse, number, value, cost FROM stock, copies`,
  ).run()

  const billCopies = Math.ceil(billCount / figure('SELECT count(*) FROM bill'))
  /** `bill` is the column with the id of the bill, and `ids` are all columns with ids that differ from copy to copy. */
  function copyRows(table: string, bill: string, ids: string[]): void {
    const names = (sql(`SELECT name FROM pragma_table_info('${table}')`).all() as { name: string }[]).map(
      ({ name }) => name,
    )
    const values: Record<string, string> = {
      date: `date('now', '-' || ((${bill} * 7 + copy) % 365) || ' days')`,
      partner: partnerIn('partner'),
      goods: other('goods', goods, goodsCount),
      ...(names.includes('ledger') && {
        subject: `iif(ledger IN ('receivable', 'payable'), ${partnerIn('subject')}, subject)`,
      }),
      ...Object.fromEntries(ids.map((name) => [name, `${name} + copy * ${step}`])),
    }
    sql(
      `INSERT INTO ${table} (${names}) ${copies(billCopies)}
       SELECT ${names.map((name) => values[name] ?? name)} FROM ${table}, copies WHERE ${bill} BETWEEN 1 AND ${step}`,
    ).run()
  }
  for (const table of ['bill', 'bill_head', 'bill_lines']) copyRows(table, 'id', ['id'])
  for (const table of ['line', 'turnover', 'payment']) copyRows(table, 'bill', ['bill'])
  copyRows('named_serial', 'bill', ['id', 'bill'])
  for (const table of ['posting', 'movement', 'cell', 'entry', 'item'])
    copyRows(table, 'bill', ['id', 'bill', 'posting', 'item'])
}

/** Tests with the owner of such a business: 100,000 bills of the last year with 2,000 partners and 5,000 goods. */
export const test = base.extend('owner', { scope: 'file' }, async ({ server }) => {
  const owner = await connect(server)
  openDatabase(server.dataFolder)
  enterBook(owner.accountBookId)
  transaction(addCopies)
  sql('PRAGMA wal_checkpoint(TRUNCATE)').get()
  return owner
})

import { billKinds } from '@rules/bill/kinds'
import { billStatus } from '@rules/bill/types'
import type { Goods } from '@rules/goods/types'
import { enterBook, openDatabase, sql, transaction } from '../../server/core/database'
import { line, receiptRequest } from '../../server/testing'
import { connect } from '../client'
import { test as base } from '../harness'
import { compare, median } from './row'

const movements = 1_000_000
const perBill = 4

interface Posting {
  last: number
  book: string
}

/** Years of bills, in which as much leaves as has come: the stock stays what it is. */
function addMovements(): void {
  const count = 'WITH RECURSIVE count(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM count WHERE i + 1 < ?)'
  const { last, book } = sql('SELECT id AS last, book FROM posting ORDER BY id DESC LIMIT 1').get() as Posting
  const postings = movements / perBill
  sql(
    `${count} INSERT INTO posting (id, book, kind, bill, date, time)
     SELECT ? + i, ?, 2, '', date('now', (i * 1800 / ? - 1800) || ' days'), '' FROM count`,
  ).run(postings, last + 1, book, postings)
  sql(
    `INSERT INTO movement (posting, date, kind, line, goods, storehouse, number, value)
     WITH RECURSIVE place(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM place WHERE i + 1 < ?)
     SELECT id, date, kind, '', 1 + (id * ? + i) / 2 % (SELECT count(*) FROM goods), 1 + id % 4,
       1e6 - i % 2 * 2e6, 1e6 - i % 2 * 2e6
     FROM posting, place WHERE id > ?`,
  ).run(perBill, perBill, last)
}

const test = base.extend('owner', { scope: 'file' }, async ({ server }) => {
  const owner = await connect(server)
  openDatabase(server.dataFolder)
  enterBook(owner.accountBookId)
  transaction(addMovements)
  return owner
})

const goodsList = '/hmxGoods/hmxGoods/listYouHua'
const dayAgo = (days: number) => new Date(Date.now() - days * 24 * 3600_000).toLocaleDateString('sv')

async function timeOf(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now()
  await work()
  return performance.now() - start
}

test('audit of a bill with 200 lines', async ({ owner, task }) => {
  const { call } = owner
  const receipt = 2
  const { path } = billKinds[receipt]
  const { records } = await call<{ records: Goods[] }>('GET', goodsList, { pageSize: 1000 })
  const plain = records.filter(({ specialFunctionType }) => !specialFunctionType).slice(0, 200)
  const lines = plain.map(({ id, goodsManyNorms: [{ unit }] }) =>
    line(id, 1, 2, { side: 'in', unit, hmxStorehouseId: '1' }),
  )
  const sent = receiptRequest('1', lines)
  const figure = await median(15, async () => {
    const { id } = (await call<{ buyOrderPage: { id: string } }>('POST', `${path}/add`, sent)).buyOrderPage
    return timeOf(() => call('GET', `${path}/changeStatus`, { id, code: billStatus.audited }))
  })
  compare(task, figure, 50, 'ms')
})

const stock = '/hmxStorehouseGoods/hmxStorehouseGoods'
const month = { startDate: dayAgo(30), finishDate: dayAgo(0) }
const queries: [name: string, path: string, data: Record<string, unknown>][] = [
  ['one goods', `${stock}/getNumberByGoodsIdAndStorehouseId`, { goodsId: '1' }],
  ['list of goods', goodsList, { pageSize: 20 }],
  ['list of the stock', `${stock}/storehouseGoods2`, { pageSize: 20 }],
  ["a goods' month", `${stock}/storehouseChangeDetail`, { goodsId: '1', ...month }],
  ['what came and went in a month', `${stock}/goodsOutSaleStore`, { pageSize: 20, ...month }],
]

test.for(queries)('stock over 1,000,000 movements: %s', async ([, path, data], { owner, task }) => {
  compare(task, await median(15, () => timeOf(() => owner.call('GET', path, data))), 100, 'ms')
})

/*
 * Measures the server on an account book with a million additional stock movements. Fixtures for
 * the whole file write them directly into the database, once, and the tests then call the API as
 * the owner. One group corrects bills, including receipts that many later movements depend on; the
 * other queries the stock. Tests that change a bill put it back or add a new one in each round, so
 * every round starts from a comparable state.
 */
import { expect } from 'vitest'
import { billKinds } from '@rules/bill/kinds'
import { billStatus } from '@rules/bill/types'
import type { Goods } from '@rules/goods/types'
import { enterBook, openDatabase, sql, transaction } from '../../server/core/database'
import { daysAgo } from '../../server/core/time'
import { queryNumber } from '../../server/ledger/rows'
import { line, receiptRequest } from '../../server/testing'
import { addBusyGoods } from '../busyGoods'
import { connect } from '../client'
import { test as base } from '../harness'
import { longestWait, measureMedian, recordResult, timeOf } from './result'

const movements = 1_000_000
/**
 * Has to be even, since movements cancel each other in pairs. With 4, the million movements need
 * 250,000 postings.
 */
const perBill = 4

/** Adds stock movements of five years. As much goes out as comes in, so the stock itself does not change. */
function addMovements(): void {
  // New postings get the ids above this one, and the second statement finds them again by that.
  const last = queryNumber('SELECT max(id) FROM posting')
  const postings = movements / perBill
  // Spreads the postings evenly over 1800 days: the first is 1800 days old, number 125,000 is 900
  // days old.
  sql(
    `WITH RECURSIVE count(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM count WHERE i + 1 < ?)
     INSERT INTO posting (id, kind, bill, date, time)
     SELECT ? + i, 2, 0, date('now', (i * 1800 / ? - 1800) || ' days'), '' FROM count`,
  ).run(postings, last + 1, postings)
  // Rows 0 and 1 of a posting share goods and storehouse, as do 2 and 3; one brings in a million,
  // the other takes it out. Posting 10 moves goods 21 twice in storehouse 3, if there are more
  // than 20 goods.
  sql(
    `INSERT INTO movement (posting, date, kind, line, goods, storehouse, number, value)
     WITH RECURSIVE place(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM place WHERE i + 1 < ?)
     SELECT id, date, kind, 0, 1 + (id * ? + i) / 2 % (SELECT count(*) FROM goods), 1 + id % 4,
       1e6 - i % 2 * 2e6, 1e6 - i % 2 * 2e6
     FROM posting, place WHERE id > ?`,
  ).run(perBill, perBill, last)
}

const test = base
  .extend('owner', { scope: 'file' }, async ({ server }) => {
    const owner = await connect(server)
    openDatabase(server.dataFolder)
    enterBook(owner.accountBookId)
    transaction(addMovements)
    return owner
  })
  /** The second of two receipts of a goods that was sold 50,000 times after them. */
  .extend('receipt', { scope: 'file' }, ({ owner }) => addBusyGoods(owner, 1, 50_000))

const goodsList = '/hmxGoods/hmxGoods/listYouHua'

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
  // Each round audits a new bill. Adding it is not part of the measured time.
  const time = await measureMedian(15, async () => {
    const { id } = (await call<{ buyOrderPage: { id: string } }>('POST', `${path}/add`, sent)).buyOrderPage
    return timeOf(() => call('GET', `${path}/changeStatus`, { id, code: billStatus.audited }))
  })
  recordResult(task, time, 50, 'ms')
})

/**
 * The names are test titles and also decide which of the two times is returned.
 */
const corrections = ['un-auditing a receipt', 'auditing a receipt again']

test.for(corrections)('%s that is followed by 50,000 movements of its goods', async (name, { receipt, task }) => {
  const { unaudit, audit, costOfSales } = receipt
  // Each round needs both steps, as one undoes the other. The cost of sales, 2 without the receipt
  // and 3 with it, proves that the later movements were really valued again.
  const time = await measureMedian(5, async () => {
    const back = await timeOf(unaudit)
    expect(costOfSales()).toBe(2)
    const again = await timeOf(audit)
    expect(costOfSales()).toBe(3)
    return name === corrections[0] ? back : again
  })
  recordResult(task, time, 500, 'ms')
})

test('longest wait while a receipt that is followed by 200,000 movements is un-audited', async ({ owner, task }) => {
  // 20 times 10,000 movements.
  const { unaudit, audit } = await addBusyGoods(owner, 20, 10_000)
  const time = await measureMedian(5, async () => {
    const time = await longestWait(unaudit(), () => owner.call('GET', goodsList, { pageSize: 20 }))
    // Auditing again is not measured, but the next round needs an audited receipt.
    await audit()
    return time
  })
  recordResult(task, time, 500, 'ms')
})

const stock = '/hmxStorehouseGoods/hmxStorehouseGoods'
const month = { startDate: daysAgo(30), finishDate: daysAgo(0) }
const queries: [name: string, path: string, data: Record<string, unknown>][] = [
  ['one goods', `${stock}/getNumberByGoodsIdAndStorehouseId`, { goodsId: '1' }],
  ['list of goods', goodsList, { pageSize: 20 }],
  ['list of the stock', `${stock}/storehouseGoods2`, { pageSize: 20 }],
  ['movements of one goods in a month', `${stock}/storehouseChangeDetail`, { goodsId: '1', ...month }],
  ['goods in and out in a month', `${stock}/goodsOutSaleStore`, { pageSize: 20, ...month }],
]

test.for(queries)('stock over 1,000,000 movements: %s', async ([, path, data], { owner, task }) => {
  recordResult(task, await measureMedian(15, () => timeOf(() => owner.call('GET', path, data))), 100, 'ms')
})

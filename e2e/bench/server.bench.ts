import { expect } from 'vitest'
import { billKinds } from '@rules/bill/kinds'
import { billTypes, commandCodes } from '@rules/bill/numbers'
import { billStatus } from '@rules/bill/types'
import type { Goods } from '@rules/goods/types'
import { enterBook, openDatabase, sql, transaction } from '../../server/core/database'
import { daysAgo } from '../../server/core/time'
import { toUnits } from '../../server/ledger/units'
import { costOf } from '../../server/ledger/stock'
import { queryNumber } from '../../server/ledger/rows'
import { line, receiptRequest } from '../../server/testing'
import { connect } from '../client'
import { test as base } from '../harness'
import { recordResult, measureMedian } from './result'

const movements = 1_000_000
const perBill = 4

const count = 'WITH RECURSIVE count(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM count WHERE i + 1 < ?)'

/** Adds stock movements of five years. As much goes out as comes in, so the stock itself does not change. */
function addMovements(): void {
  const last = queryNumber('SELECT max(id) FROM posting')
  const postings = movements / perBill
  sql(
    `${count} INSERT INTO posting (id, kind, bill, date, time)
     SELECT ? + i, 2, 0, date('now', (i * 1800 / ? - 1800) || ' days'), '' FROM count`,
  ).run(postings, last + 1, postings)
  sql(
    `INSERT INTO movement (posting, date, kind, line, goods, storehouse, number, value)
     WITH RECURSIVE place(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM place WHERE i + 1 < ?)
     SELECT id, date, kind, 0, 1 + (id * ? + i) / 2 % (SELECT count(*) FROM goods), 1 + id % 4,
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
  const time = await measureMedian(15, async () => {
    const { id } = (await call<{ buyOrderPage: { id: string } }>('POST', `${path}/add`, sent)).buyOrderPage
    return timeOf(() => call('GET', `${path}/changeStatus`, { id, code: billStatus.audited }))
  })
  recordResult(task, time, 50, 'ms')
})

const laterSales = 50_000

/** Adds sales of one piece each at the current cost, with the same rows that their audits would have written. */
function addSales(goods: string): void {
  const [posting, cost] = [queryNumber('SELECT max(id) FROM posting'), toUnits(costOf(goods, '1'))]
  sql(
    `${count} INSERT INTO movement (posting, date, kind, bill, line, goods, storehouse, number, value, rule)
     SELECT ? + 1e7 + i, date('now', (i * 365 / ? - 365) || ' days'), 6, 1e7 + i, 1e7 + i, ?, '1', -1e6, -?, 'average'
     FROM count`,
  ).run(laterSales, posting, laterSales, goods, cost)
  sql(
    `INSERT INTO turnover (date, kind, bill, line, goods, storehouse, partner, handler, number, cost,
       list, net, tax, gross, rebate, worth, freight, given, giftPrice)
     SELECT date, kind, bill, line, goods, storehouse, '1', '1', -number, -value, 0, 0, 0, 0, 0, 0, 0, 0, 0
     FROM movement WHERE goods = ? AND kind = 6`,
  ).run(goods)
  const takeOut = sql('UPDATE stock SET number = number - ?, value = value - ? WHERE goods = ?')
  takeOut.run(toUnits(laterSales), laterSales * cost, goods)
}

const { path: receipts } = billKinds[billTypes.receipt]

/** Provides the second of two receipts of a goods that was sold 50,000 times after them. */
const testBusyGoods = test.extend('receipt', { scope: 'file' }, async ({ owner: { call } }) => {
  const goods = await call('POST', '/hmxGoods/hmxGoods/appAdd', {
    goodsName: '走量的钉子',
    goodsManyNorms: [{ unit: '盒', scale: 1 }],
  })
  let id = ''
  for (const price of [2, 4]) {
    const sent = receiptRequest('1', [line(goods, laterSales, price, { unit: '盒' })])
    ;({ id } = (await call<{ buyOrderPage: { id: string } }>('POST', `${receipts}/add`, sent)).buyOrderPage)
    await call('GET', `${receipts}/changeStatus`, { id, code: commandCodes.audit })
  }
  transaction(() => addSales(goods))
  return { id, costOfSales: () => queryNumber('SELECT sum(cost) FROM turnover WHERE goods = ? AND kind = 6', goods) }
})

const corrections = [
  'un-auditing a receipt that is followed by 50,000 movements of its goods',
  'auditing a receipt again that is followed by 50,000 movements of its goods',
]

testBusyGoods.for(corrections)('%s', async (name, { owner: { call }, receipt: { id, costOfSales }, task }) => {
  const sendCommand = (code: number) => timeOf(() => call('GET', `${receipts}/changeStatus`, { id, code }))
  const time = await measureMedian(5, async () => {
    const back = await sendCommand(commandCodes.unaudit)
    expect(costOfSales()).toBe(toUnits(laterSales * 2))
    const again = await sendCommand(commandCodes.audit)
    expect(costOfSales()).toBe(toUnits(laterSales * 3))
    return name === corrections[0] ? back : again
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

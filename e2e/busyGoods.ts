import { billKinds } from '@rules/bill/kinds'
import { billTypes, commandCodes } from '@rules/bill/numbers'
import { sql, transaction } from '../server/core/database'
import { queryNumber } from '../server/ledger/rows'
import { costOf } from '../server/ledger/stock'
import { toUnits } from '../server/ledger/units'
import { line, receiptRequest } from '../server/testing'
import type { connect } from './client'

/** Adds sales of one piece each at the current cost, with the same rows that their audits would have written. */
function addSales(goods: string, count: number): void {
  const [posting, cost] = [queryNumber('SELECT max(posting) FROM movement'), toUnits(costOf(goods, '1'))]
  sql(
    `WITH RECURSIVE count(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM count WHERE i + 1 < ?)
     INSERT INTO movement (posting, date, kind, bill, line, goods, storehouse, number, value, rule)
     SELECT ? + 1e7 + i, date('now', (i * 365 / ? - 365) || ' days'), 6, ? + 1e7 + i, 1e7 + i, ?, '1', -1e6, -?, 'average'
     FROM count`,
  ).run(count, posting, count, posting, goods, cost)
  sql(
    `INSERT INTO turnover (date, kind, bill, line, goods, storehouse, partner, handler, number, cost,
       list, net, tax, gross, rebate, worth, freight, given, giftPrice)
     SELECT date, kind, bill, line, goods, storehouse, '1', '1', -number, -value, 0, 0, 0, 0, 0, 0, 0, 0, 0
     FROM movement WHERE goods = ? AND kind = 6`,
  ).run(goods)
  const takeOut = sql('UPDATE stock SET number = number - ?, value = value - ? WHERE goods = ?')
  takeOut.run(toUnits(count), count * cost, goods)
}

/**
 * Adds goods that are received twice, at 2 and at 4, and then sold piece by piece. Returns a function that un-audits the
 * second receipt or audits it again, which changes the cost of all these sales.
 */
export async function addBusyGoods({ call }: Awaited<ReturnType<typeof connect>>, goodsCount: number, sales: number) {
  const { path } = billKinds[billTypes.receipt]
  const changeStatus = (id: string, code: number) => call('GET', `${path}/changeStatus`, { id, code })
  const goods: string[] = []
  for (let index = 1; index <= goodsCount; index++) {
    const record = { goodsName: `${sales}个钉子${index}`, goodsManyNorms: [{ unit: '盒', scale: 1 }] }
    goods.push(await call('POST', '/hmxGoods/hmxGoods/appAdd', record))
  }
  let receipt = ''
  for (const price of [2, 4]) {
    const lines = goods.map((one) => line(one, sales, price, { unit: '盒' }))
    const sent = receiptRequest('1', lines)
    receipt = (await call<{ buyOrderPage: { id: string } }>('POST', `${path}/add`, sent)).buyOrderPage.id
    await changeStatus(receipt, commandCodes.audit)
  }
  transaction(() => goods.forEach((one) => addSales(one, sales)))

  return {
    unaudit: () => changeStatus(receipt, commandCodes.unaudit),
    audit: () => changeStatus(receipt, commandCodes.audit),
    /** The average cost of all sales: 2 or 3. */
    costOfSales: () =>
      queryNumber(
        'SELECT avg(cost) FROM turnover WHERE kind = 6 AND goods IN (SELECT value FROM json_each(?))',
        JSON.stringify(goods),
      ) / toUnits(1),
  }
}

/*
 * Checks lists of bills by sending requests to a test business: transfers at their booked values,
 * visibility by warehouse, account adjustments by line, and the dates of back-dated bills. Each
 * test starts its own business with one partner and one goods, then creates bills through routes
 * or direct saves. Commands audit or reverse them where the status matters. In the transfer test,
 * the expected amounts depend on the order of receipts and audits.
 */
import { billTypes, commandCodes } from '@rules/bill/numbers'
import { billKinds } from '@rules/bill/kinds'
import type { BillLine } from '@rules/bill/types'
import { hiddenFigure } from '@rules/exact'
import { allPermissions } from '@rules/menus'
import { expect, test } from 'vitest'
import { domainTabs } from '@/features/documents/domains'
import type { DocumentTab } from '@/features/documents/tab'
import { headFor } from '../bills/bill/access'
import { bill, createBusiness, line } from '../testing'

function business() {
  const shop = createBusiness()
  const [partner, nails] = [shop.addPartner('老街'), shop.addGoods('钉子')]
  // Books 10 nails at this price. Auditing puts them into stock, and the result carries the id of
  // the receipt.
  const receive = (price: number) =>
    shop.command(
      shop.save(billTypes.receipt, bill(partner, [line(nails, 10, price, { side: 'in' })])).id,
      commandCodes.audit,
    )
  // Only saves the bill through its route; a test that needs it booked must audit it.
  const add = (kind: number, body: object): Promise<{ id: string }> =>
    shop.ask(`POST ${billKinds[kind].path}/add`, body)
  return { shop, partner, nails, receive, add }
}

const transfers = `GET ${billKinds[billTypes.transfer].path}`

test('the lines of transfers are listed at their booked values, and filtered by warehouse and type', async () => {
  const { shop, nails, receive, add } = business()
  const transfer = (commitType: string, number: number, costPrice: number, allotPrice = 0) =>
    add(12, {
      hmxCStorehouseId: '1',
      hmxRStorehouseId: '2',
      commitType,
      hmxAllotOrderInfoList: [{ goodsId: nails, unitId: '1', number, costPrice, allotPrice }],
    })
  receive(2)
  const [same, reversed] = [await transfer('1', 4, 2), await transfer('1', 1, 2)]
  // The goods cost more by the time they leave.
  receive(4)
  // By now 20 nails have cost 20 + 40 = 60, an average of 3. Auditing books the first transfer at
  // 4 × 3 = 12, not at the 4 × 2 entered.
  for (const { id } of [same, reversed]) shop.command(id, commandCodes.audit)
  shop.command(reversed.id, commandCodes.reverse)
  const changed = await transfer('2', 2, 3, 5)

  // The saved transfer still uses its entered prices: 2 × 5 = 10, of which 2 × (5 - 3) = 4 is
  // above cost. The reversed one is left out, and the newest comes first.
  expect((await shop.ask(`${transfers}/queryRecords`)).records).toMatchObject([
    { hmxAllotOrderId: changed.id, hmxAllotOrder: { billOrderStatus: 0 }, sumPrice: 10, sumAllotAllprice: 4 },
    {
      hmxAllotOrderId: same.id,
      hmxAllotOrder: { billOrderStatus: 5 },
      sumPrice: 12,
      sumCostPrice: 3,
      sumAllotAllprice: 0,
    },
  ])
  expect(await shop.ask(`${transfers}/queryRecordsTotal`)).toEqual({ totalCount: 2, sumNumber: 6, sumPrice: 22 })

  // Without the two extra flags the reversed transfer stays hidden, so only the last case reaches
  // 3.
  const cases: [object, number][] = [
    [{ cStorehouseId: '1', rStorehouseId: '2' }, 2],
    [{ cStorehouseId: '2' }, 0],
    [{ commitType: '2' }, 1],
    [{ billStatus: 0 }, 1],
    [{ keywords: '钉' }, 2],
    [{ keywords: '螺' }, 0],
    [{ goodsId: nails, isShowHcdj: true, showFlag: 1 }, 3],
  ]
  for (const [query, total] of cases)
    expect(await shop.ask(`${transfers}/queryDetails`, query), JSON.stringify(query)).toMatchObject({ total })

  // With view permission for transfers alone, quantities stay visible but amounts are hidden, in
  // rows and in totals.
  const clerk = shop.hire({ 调拨单: ['view'] })
  const billQuery = 'GET /hmxStorehouseGoods/hmxStorehouseGoods/billQuery'
  expect((await clerk.ask(`${transfers}/queryRecords`)).records[0]).toMatchObject({
    sumNumber: 2,
    sumPrice: hiddenFigure,
  })
  expect(await clerk.ask(billQuery, { billTypeId: 12, billStatus: 0 })).toMatchObject({
    records: [{ id: changed.id, billAccount: hiddenFigure }],
    billAccount: hiddenFigure,
  })
  // A kind that the clerk may not view gives an empty list, not a refusal.
  expect(await clerk.ask(billQuery, { billTypeId: 2 })).toMatchObject({ total: 0 })
})

test('a bill is listed for each warehouse that its head or one of its lines names, and only then can be opened there', async () => {
  const { shop, partner, nails, receive, add } = business()
  const elsewhere = receive(2).id
  const moved = { unitId: '1', goodsId: nails, number: 1, costPrice: 2 }
  const warehouseIds = { hmxCStorehouseId: '1', hmxRStorehouseId: '2' }
  const transfer = await add(billTypes.transfer, { ...warehouseIds, commitType: '1', hmxAllotOrderInfoList: [moved] })
  // The second line alone ties this order to warehouse 2.
  const lines = [line(nails, 1, 5), line(nails, 1, 5, { hmxStorehouseId: '2' })]
  const shared = shop.save(billTypes.salesOrder, bill(partner, lines))
  // This bill names no warehouse, so the keeper sees it, but a search for warehouse 2 does not
  // find it.
  const raised = { accountId: '1', remark: '盘点', infoList: [{ changeTypeName: '长款', changeMoney: 3 }] }
  const withoutGoods = await add(billTypes.fundsRaised, { billType: billTypes.fundsRaised, ...raised })
  shop.setParameter('enable_storehouse_permission_area', '1')
  const keeper = shop.hire(allPermissions, { storehouseIds: ['2'] })
  const idsIn = async ({ ask }: Pick<typeof shop, 'ask'>, request: string, data = {}) =>
    (await ask(request, data)).records.map(({ id }: { id: string }) => id).sort()

  const search = 'POST /elasticsearchOrder/queryByOrder'
  const listed = await idsIn(keeper, search)
  expect(listed).toEqual([transfer.id, shared.id, withoutGoods.id])
  expect(await idsIn(keeper, `${transfers}/queryRecords`)).toEqual([transfer.id])
  expect(await idsIn(shop, search, { storehouseId: '2' })).toEqual([transfer.id, shared.id])
  const open = (id: string) => headFor({ ...shop.call, member: keeper.member }, 'view', id).id
  expect(listed.map(open)).toEqual(listed)
  expect(() => open(elsewhere)).toThrow('没有使用此仓库的权限')
})

test('balance adjustments of accounts are listed by line, and filtered by type and account', async () => {
  const { shop, add } = business()
  const change = (billType: number, accountId: string, ...amounts: number[]) =>
    add(billType, {
      billType,
      accountId,
      remark: '盘点',
      infoList: amounts.map((changeMoney) => ({ changeTypeName: '长款', changeMoney })),
    })
  const { id } = await change(19, '1', 3, 4)
  await change(20, '2', 9)

  const list = (query: object) => shop.ask(`GET ${billKinds[billTypes.fundsRaised].path}/queryRecords`, query)
  // On its own, billTypeId 19 lists both types; billType or billStatus beside it narrows the list
  // to that type. Rows run from the newest bill back, and within a bill from its last line: 9, 4,
  // 3.
  const cases: [object, number[]][] = [
    [{ billTypeId: 19 }, [9, 4, 3]],
    [{ billTypeId: 19, billType: 19 }, [4, 3]],
    [{ billTypeId: 20 }, [9]],
    [{ billTypeId: 19, billStatus: 0 }, [4, 3]],
    [{ billTypeId: '19,20', billStatus: 0 }, [9, 4, 3]],
    [{ accountId: '2' }, [9]],
    [{ keywords: '一仓现金' }, [4, 3]],
    [{ keywords: '盘点', billStatus: 0 }, [9, 4, 3]],
  ]
  for (const [query, amounts] of cases)
    expect((await list(query)).records, JSON.stringify(query)).toMatchObject(
      amounts.map((changeMoney) => ({ changeMoney })),
    )
  expect((await list({ billType: 19 })).records[0]).toMatchObject({
    id,
    billType_dictText: '资金增加',
    accountId_dictText: '一仓现金',
    changeTypeName: '长款',
    mainRemark: '盘点',
  })
})

test('the lists show the date of a back-dated bill, not the day of its entry', async () => {
  const { shop, partner, nails, receive } = business()
  receive(2)
  const [sales, stock] = [domainTabs(1, true), domainTabs(3, true)]
  // The indexes must match the order of the tabs. The disassembly also gets a line for goods that
  // come in.
  const lists: [kind: number, tab: DocumentTab, ...moreLines: BillLine[]][] = [
    [billTypes.delivery, sales[1]],
    [billTypes.otherOut, sales[4]],
    [billTypes.loss, stock[1]],
    [billTypes.disassembly, stock[3], line(shop.addGoods('铁'), 1, 2, { side: 'in' })],
  ]
  for (const [kind, { request, summary }, ...moreLines] of lists) {
    shop.save(kind, bill(partner, [line(nails, 1, 2), ...moreLines], { date: '2026-05-02' }))
    const rows = await shop.ask(`${request.method} ${request.path}`, request.fixed as object)
    // Some lists may reply with a bare array instead of records. toMatchObject also compares the
    // lengths of arrays, so bills saved in earlier rounds must not appear here.
    expect((rows.records ?? rows).map(summary), String(kind)).toMatchObject([{ date: '2026-05-02' }])
  }
})

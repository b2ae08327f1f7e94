/*
 * Tests over the server's own requests that a worker tied to one warehouse gets nothing of
 * another. Each test starts from a new business. The first buys the same goods into two
 * warehouses, then runs identical reads as the owner and as a hired worker and compares the
 * results. The second sends cost prices as workers with different rights, and checks the answers
 * and then the stored costs.
 */
import { billTypes, commandCodes } from '@rules/bill/numbers'
import { beforeEach, expect, test } from 'vitest'
import type { BillLine } from '@rules/bill/types'
import { costData } from '../access/books'
import { costOf } from '../ledger/stock'
import { attributes } from '../records/attributes'
import { bill, createBusiness, line } from '../testing'

/**
 * Warehouse ids; they come back as the keys 1 and 2 of the expected prices.
 */
const [here, there] = ['1', '2']
const costPath = '/hmxStorehouseGoods/hmxStorehouseGoods'
const sees = { [costData]: ['view'] }
let shop: ReturnType<typeof createBusiness>

beforeEach(() => {
  shop = createBusiness()
  shop.setParameter('enable_storehouse_permission_area', '1')
})

/**
 * Saves a receipt of one piece at 7 and audits it, so each warehouse has a cost of 7. Fields in
 * `more` are spread last and win over the defaults.
 */
const buy = (goodsId: string, storehouse: string, more: Partial<BillLine>) =>
  shop.command(
    shop.save(
      billTypes.receipt,
      bill(shop.addPartner('厂家'), [line(goodsId, 1, 7, { side: 'in', hmxStorehouseId: storehouse, ...more })], {
        hmxStorehouseId: storehouse,
      }),
    ).id,
    commandCodes.audit,
  )

test('who is kept to one warehouse reads no serial number, cell or cost of another', async () => {
  const [colorId, sizeId] = ['1', '2'].map(
    (attributeType) => attributes.add({ attributeType, attributeGroupId: '', attributeValue: 'x', sort: 1 }).id,
  )
  const drill = shop.addGoods('电钻', { specialFunctionType: '2' })
  const shirt = shop.addGoods('衬衫', {
    specialFunctionType: '1',
    specialFunctionColorId: colorId,
    specialFunctionSizeId: sizeId,
  })
  for (const place of [here, there]) {
    buy(drill, place, { serialNumberList: [{ hmxSerialNumber1: `S${place}` }] })
    buy(shirt, place, { attributeOrderInfoRequest: [{ goodsId: shirt, colorId, sizeId, number: 1 }] })
  }

  const seen = async ({ ask }: Pick<typeof shop, 'ask'>) => {
    // The ids are fixed, so the two drills bought above must get the first two serial numbers.
    const serials = await ask('GET /hmxserialnumber/hmxSerialNumber/listByIds', { ids: '1,2' })
    const inOther = { goodsId: drill, hmxStorehouseId: there }
    const cells = await ask('GET /hmxGoods/hmxGoods/queryAttributeGoodsById', { id: shirt, storeId: '' })
    const places = [here, there].map((hmxStorehouseId) => ({ hmxGoodsId: drill, hmxStorehouseId }))
    const costs: { cosrPrice: unknown }[] = await ask(`POST ${costPath}/getTheCostPriceOfTheProduct`, places)
    return {
      serials: serials.length,
      chosen: (await ask('GET /hmxserialnumber/hmxSerialNumber/listSerailNumber', inOther)).length,
      cells: cells.attributeList[0].sizeList[0].useNumber,
      prices: await ask('GET /hmxGoods/hmxGoods/getPriceById', { goodsId: drill, storehouseIds: `${here},${there}` }),
      costs: costs.map(({ cosrPrice }) => cosrPrice),
    }
  }
  expect(await seen(shop)).toEqual({ serials: 2, chosen: 1, cells: 2, prices: { 1: 7, 2: 7 }, costs: [7, 7] })
  // This worker may view costs, so only the warehouse limit hides anything. The price of the other
  // warehouse is left out, but its cost keeps its place in the list, masked.
  expect(await seen(shop.hire(sees, { storehouseIds: [here] }))).toEqual({
    serials: 1,
    chosen: 0,
    cells: 1,
    prices: { 1: 7 },
    costs: [7, '******'],
  })
})

test('a missing cost is entered by those who audit goods and see costs, for their own warehouse', async () => {
  const nail = shop.addGoods('钉子')
  const hire = (rights: object) => shop.hire({ ...rights }, { storehouseIds: [here] })
  const enter = async ({ send }: Pick<typeof shop, 'send'>, hmxStorehouseId: string, cosrPrice = 5) =>
    (await send(`POST ${costPath}/setTheCostPriceOfTheProduct`, [{ hmxGoodsId: nail, hmxStorehouseId, cosrPrice }]))
      .message
  const seller = hire({ 销售出库: ['verify'] })
  const keeper = hire({ ...sees, 销售出库: ['verify'] })

  expect(await enter(hire({ ...sees, 收款结算单: ['verify'] }), here)).toBe('没有权限！')
  expect(await enter(seller, here)).toMatch('请由有查看成本价权限的人录入“钉子”的成本单价')
  // A price of 0 passes without the right to see costs, and does not stop the keeper from entering
  // 5 below.
  expect(await enter(seller, here, 0)).toBe('操作成功')
  expect(await enter(keeper, there)).toBe('没有使用此仓库的权限')
  expect(await enter(keeper, here)).toBe('操作成功')
  // The refused entry for the other warehouse has stored nothing, so its cost is still 0.
  expect([here, there].map((place) => costOf(nail, place))).toEqual([5, 0])
})

/*
 * Sets stock limits through the requests of the limits page and checks them in its list and in the
 * goods themselves. An empty warehouse id stands for the total of all warehouses, whose limits are
 * kept apart from those of each warehouse. The later tests cover outdated figures, refused limits
 * and users who may use only some warehouses.
 */
import { expect, test } from 'vitest'
import { createBusiness } from '../testing'

const path = '/hmxGoodsWarning/hmxGoodsWarning'

test('limits are set for one warehouse or for all together, and stored in the goods', async () => {
  const shop = createBusiness()
  const [nails, screws] = ['圆钉', '螺丝'].map((name) => shop.addGoods(name))
  // A service has no stock, so it must not appear in the lists below.
  shop.addGoods('送货', { goodsNatureId: '2' })
  // Gives each row as goods, warehouse and lower-upper limit; 0 means that there is none.
  const limitsIn = async (hmxStorehouseId: string) =>
    (await shop.ask(`GET ${path}/queryWarningStock`, { hmxStorehouseId })).records.map(
      (row: Record<string, unknown>) => `${row.goodsName} ${row.hmxStorehouseName} ${row.miniStock}-${row.highStock}`,
    )

  await shop.ask(`POST ${path}/saveOrUpdate`, [
    { hmxGoodsId: nails, hmxStorehouseId: '', miniStock: '20', highStock: '90' },
    { hmxGoodsId: nails, hmxStorehouseId: '2', miniStock: '5', highStock: '30' },
    { hmxGoodsId: screws, hmxStorehouseId: '2', miniStock: '5', highStock: '30' },
  ])
  // An upper limit that is set alone leaves the lower one of each goods, which 0 removes.
  const raise = (more: object) =>
    shop.ask(`POST ${path}/saveOrUpdate`, [
      { hmxGoodsId: nails, hmxStorehouseId: '', highStock: '95', ...more },
      { hmxGoodsId: screws, hmxStorehouseId: '2', highStock: '8', ...more },
    ])
  // Only upper limits are sent: 20-90 becomes 20-95 and 5-30 becomes 5-8. The total of the screws
  // stays 0-0, as limits in a warehouse do not count towards it.
  await raise({})
  expect(await limitsIn('')).toEqual(['螺丝 全部仓库 0-0', '圆钉 全部仓库 20-95'])
  expect(await limitsIn('2')).toEqual(['螺丝 二仓 5-8', '圆钉 二仓 5-30'])
  // An empty lower limit counts as not sent, so the stored 20 still applies and 7 is too low.
  await expect(raise({ highStock: '7', miniStock: '' })).rejects.toThrow('“圆钉”的库存上限数量必须大于等于下限数量20')
  await raise({ miniStock: '0' })

  expect(await limitsIn('')).toEqual(['螺丝 全部仓库 0-0', '圆钉 全部仓库 0-95'])
  expect(await limitsIn('1')).toEqual(['螺丝 一仓 0-0', '圆钉 一仓 0-0'])
  expect(await limitsIn('2')).toEqual(['螺丝 二仓 0-8', '圆钉 二仓 5-30'])
  expect(await shop.ask('GET /hmxGoods/hmxGoods/queryById', { id: nails })).toMatchObject({
    multiStockWarningStatus: 'true',
    goodsWarnings: [
      { hmxStorehouseId: '', highStock: 95 },
      { hmxStorehouseName: '二仓', highStock: 30 },
    ],
  })
})

test('a limit that somebody else has changed since the page showed it is not overwritten', async () => {
  const shop = createBusiness()
  const hmxGoodsId = shop.addGoods('圆钉')
  // Sends one limit together with the figure that the page showed for it. The other limit is not
  // compared.
  const save = (...[name, figure, shown]: [string, number, number]) =>
    shop.send(`POST ${path}/saveOrUpdate`, [{ hmxGoodsId, [name]: figure, shownFigures: { [name]: shown } }])
  expect((await save('highStock', 90, 0)).success).toBe(true)
  // The page still claims 0, but 90 is stored by now.
  expect((await save('highStock', 50, 0)).message).toContain('“圆钉”的库存上下限已被他人修改')
  // The upper limit has changed since, but the shown lower limit of 0 is still right.
  expect((await save('miniStock', 20, 0)).success).toBe(true)
  const [row] = (await shop.ask(`GET ${path}/queryWarningStock`)).records
  expect(row).toMatchObject({ miniStock: 20, highStock: 90 })
})

test('a minimum above the maximum is refused, and so are limits in a warehouse that the user may not use', async () => {
  const shop = createBusiness()
  const hmxGoodsId = shop.addGoods('圆钉')
  shop.setParameter('enable_storehouse_permission_area', '1')
  const keeper = shop.hire({ 库存上下限设置: ['edit'] }, { storehouseIds: ['1'] })
  const saved = async (more: object) =>
    (await keeper.send(`POST ${path}/saveOrUpdate`, [{ hmxGoodsId, highStock: 5, ...more }])).success
  expect(await saved({ hmxStorehouseId: '1' })).toBe(true)
  // The upper limit of 5 is sent along, so a minimum of 6 exceeds it.
  expect(await saved({ hmxStorehouseId: '1', miniStock: 6 })).toBe(false)
  expect(await saved({ hmxStorehouseId: '2' })).toBe(false)
})

test('who may not use a warehouse can copy goods that have limits there, but not change these', async () => {
  const shop = createBusiness()
  const warning = { id: 'a', hmxStorehouseId: '2', miniStock: 5, highStock: 30 }
  const total = { ...warning, id: 'b', hmxStorehouseId: '' }
  const multiStockWarningStatus = true
  const id = shop.addGoods('蜡笔', {
    goodsWarnings: [total, warning],
    stockWarningStatus: true,
    multiStockWarningStatus,
  })
  shop.setParameter('enable_storehouse_permission_area', '1')
  const keeper = shop.hire({ 商品信息: ['view', 'enter'] }, { storehouseIds: ['1'] })
  const { result } = await keeper.send('GET /hmxGoods/hmxGoods/queryById', { id })
  const copy = async (goodsName: string, miniStock: number) => {
    // Only the limit of the second warehouse, which the keeper may not use, can differ from the
    // original.
    const goodsWarnings = [total, { ...warning, miniStock }]
    const sent = { ...(result as object), id: '', copiedId: id, goodsName, goodsWarnings }
    return (await keeper.send('POST /hmxGoods/hmxGoods/appAdd', sent)).message
  }
  expect(await copy('水彩笔', 6)).toContain('没有使用仓库“二仓”的权限')
  // The unchanged 5 passes, and the name is still free because the refused copy was not stored.
  expect(await copy('水彩笔', 5)).toBe('保存成功')
})

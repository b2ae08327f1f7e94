/*
 * Runs the server at the size of a large shop, once through its requests and once by calling the
 * saving code directly. The first test carries one stock of 5,000 goods from the opening entry
 * through a count to the final quantities, so each step builds on the reply or state left by the
 * one before. The second compares two durations instead of setting a fixed limit, so it does not
 * depend on the speed of the machine.
 */
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import { expect, test } from 'vitest'
import { changeBookState } from './access/books'
import { bill, createBusiness, line } from './testing'

/** The limits of requests protect the server, but must not stop a normal business. */

const goodsCount = 5000

test('a shop with 5,000 goods in three units enters its stock, counts all of it, and changes and confirms the count', async () => {
  const shop = createBusiness()
  const { ask } = shop
  const unit = (scale: number) => ({
    id: `unit-${scale}`,
    unit: `${scale}个`,
    scale,
    barCode: '6900000000000',
    specs: '大',
  })
  const prices = { retailPrice: 5, presetPriceOne: 4, presetPriceTwo: 3, presetBidPrice: 2 }
  const goodsManyNorms = [1, 12, 144].map((scale) => ({ ...unit(scale), ...prices }))
  const ids = Array.from({ length: goodsCount }, (_, index) => shop.addGoods(`十字螺丝刀 ${index}`, { goodsManyNorms }))

  // createBusiness hands over a book that is already opened, so it is set back before the opening
  // stock is entered; the openAccount request below opens it again.
  changeBookState({ opened: false })
  const stock = ids.map((goodsId) => ({ goodsId, number: 2, costPrice: 3 }))
  const opening = { hmxStorehouseId: '1', hmxInitialInventoryInfoList: stock }
  const entered = await ask('POST /openAccount/enterOpeningInventory', opening)
  // The reply lists the rows under infoList, but the request takes them as
  // hmxInitialInventoryInfoList. Emptying infoList keeps the 5,000 rows from being sent twice.
  const changed = { ...entered, hmxInitialInventoryInfoList: entered.infoList, infoList: [] }
  expect((await ask('POST /openAccount/editOpeningInventory', changed)).infoList).toHaveLength(goodsCount)
  await ask('GET /openAccount/openAccount', { enableDate: '2026-01-01' })

  const { path } = billKinds[billTypes.count]
  const lines = ids.map((goodsId) => ({ goodsId, number: 2, unitId: 'unit-1' }))
  const head = { checkTime: new Date().toISOString().slice(0, 10), hmxStorehouseId: '1', isReplacementOrder: 1 }
  const { id, orderInfoList } = await ask(`POST ${path}/add`, { ...head, hmxCheckOrderInfoList: lines })
  // The rows of the reply are sent back with the ids they got, and with 3 in place of the 2 in
  // stock, so confirming the count has to add one piece to each of the goods.
  const counted = orderInfoList.map((line: object) => ({ ...line, number: 3 }))
  await ask(`PUT ${path}/edit`, { ...head, id, hmxCheckOrderInfoList: counted })
  await ask(`GET ${path}/preAudit`, { id })
  await ask(`GET ${path}/buildPlusOrMinus`, { id })
  await ask(`GET ${path}/audit`, { id })
  const inStock = await ask('GET /hmxStorehouseGoods/hmxStorehouseGoods/getByMap', { storehouseId: '1' })
  // Comparing with an array also checks its length, so missing or surplus goods fail here as well
  // as a wrong quantity.
  expect(Object.values(inStock)).toMatchObject(Array(goodsCount).fill({ opNumber: 3 }))
}, 120_000)

test('a long delivery without stock is refused as fast as one is saved', () => {
  const shop = createBusiness()
  const buyer = shop.addPartner('甲')
  const lines = Array.from({ length: 1000 }, (_, index) => line(shop.addGoods(`螺丝 ${index}`), 1, 5))
  // The consent is given in both runs, so only the parameter set between them decides whether the
  // bill is refused.
  const save = () => shop.save(billTypes.delivery, bill(buyer, lines), { negativeInventory: true })
  const timeOf = (work: () => unknown) => {
    const start = performance.now()
    work()
    return performance.now() - start
  }
  // The refusal must come first, while the parameter still forbids negative stock. It has to name
  // the last of the 1,000 goods, so a message that stops at the first shortage would fail.
  const refusal = timeOf(() => expect(save).toThrow('螺丝 999'))
  shop.setParameter('allow_negative_inventory', '1')
  // If saving takes 40 ms, the refusal must take less than 120 ms. An error in this second save is
  // not caught, so it fails the test too.
  expect(refusal).toBeLessThan(3 * timeOf(save))
})

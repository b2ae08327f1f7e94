/*
 * Checks the partner codes through requests to a business that is built anew for each test. The
 * setup stores two codes, one for each of two partners and with different goods, and keeps the
 * first in `code` along with its id. The tests then filter the list, save the first code again
 * with and without conflicts, and delete it in three ways. The second code shows that other
 * records stay untouched.
 */
import { beforeEach, expect, test } from 'vitest'
import { createBusiness } from '../testing'

const path = '/hmxCustomerMaterialCode/hmxCustomerMaterialCode'
let shop: ReturnType<typeof createBusiness>
let code: Record<string, string>

const namesIn = async (filter: object) =>
  (await shop.ask(`GET ${path}/list`, filter)).records.map((row: { outerGoodsName: string }) => row.outerGoodsName)

beforeEach(async () => {
  shop = createBusiness()
  const [nails, screws, builder, plumber] = [
    shop.addGoods('圆钉'),
    shop.addGoods('螺丝'),
    shop.addPartner('建筑队'),
    shop.addPartner('水暖店'),
  ]
  code = { companyId: builder, goodsId: nails, goodsUnitId: '12', outerGoodsName: '铁钉', outerGoodsNumber: 'WL-7' }
  // The wrong goods name sent here must have no effect: a later test expects the name from the
  // goods record, 圆钉.
  code.id = await shop.ask(`POST ${path}/add`, { ...code, goodsName: '别的' })
  // This code names no unit, which is accepted.
  await shop.ask(`POST ${path}/add`, { companyId: plumber, goodsId: screws, outerGoodsName: '木螺钉' })
})

// In the first row, 铁钉 matches by its own name and by its goods 圆钉, yet is listed once. 螺丝 occurs
// only in the name of the goods, not in 木螺钉. The fourth row shows that keyword and partner must
// both match.
test.each([
  [{ keyword: '钉' }, ['木螺钉', '铁钉']],
  [{ keyword: 'wl-7' }, ['铁钉']],
  [{ keyword: '螺丝' }, ['木螺钉']],
  [{ keyword: '螺丝', companyId: '1' }, []],
  [{ companyName: '建筑队' }, ['铁钉']],
])('the list is filtered by %o', async (filter, names) => {
  expect(await namesIn(filter)).toEqual(names)
})

test('a partner has one code for a goods, which bills look up', async () => {
  expect((await shop.send(`POST ${path}/add`, code)).message).toBe('该往来单位已有此商品的物料编码，请从列表打开修改')
  // The goods and partner stay the same here, so the code finds itself as the duplicate and must
  // still be accepted.
  await shop.ask(`PUT ${path}/edit`, { ...code, outerGoodsName: '钢钉' })
  expect(await shop.ask(`GET ${path}/queryById`, { id: code.id })).toMatchObject({
    companyName: '建筑队',
    goodsName: '圆钉',
    goodsUnit: '12个',
  })
  // Several goods ids travel as one text separated by commas. The partner narrows the result to
  // his own code.
  const forBill = await shop.ask(`GET ${path}/getCustomerMaterialCodeByGroup`, {
    companyId: code.companyId,
    goodIds: '1,2',
  })
  expect(forBill).toMatchObject([{ goodsId: code.goodsId, outerGoodsName: '钢钉' }])
})

// All three edits start from the same `shown` record, so the last two carry an outdated revision.
// The draft decides: 'second' is refused, while 'first', the draft saved last, is accepted.
test('an outdated page does not overwrite what somebody else has changed, but a repeated save of one page is accepted', async () => {
  const read = () => shop.ask(`GET ${path}/queryById`, { id: code.id })
  const shown = await read()
  await shop.ask(`PUT ${path}/edit`, { ...shown, outerGoodsNumber: 'WL-8', draft: 'first' })
  const { message } = await shop.send(`PUT ${path}/edit`, { ...shown, outerGoodsName: '钢钉', draft: 'second' })
  expect(message).toBe('已被他人修改，请重新打开后再修改')
  await shop.ask(`PUT ${path}/edit`, { ...shown, outerGoodsNumber: 'WL-9', draft: 'first' })
  // The name is still 铁钉, which proves that the refused edit stored nothing.
  expect(await read()).toMatchObject({ outerGoodsName: '铁钉', outerGoodsNumber: 'WL-9' })
})

// Deleting the goods or the partner must take the code along, since a code cannot be shown without
// them.
test.each([
  [`DELETE ${path}/delete`, 'id'],
  ['DELETE /hmxGoods/hmxGoods/delete', 'goodsId'],
  ['DELETE /hmxCompany/hmxCompany/delete', 'companyId'],
])('a code is deleted by %s', async (request, key) => {
  await shop.ask(request, { id: code[key] })
  expect(await namesIn({})).toEqual(['木螺钉'])
})

/*
 * Sends requests to a business that is set up anew before each test, and compares the groups of
 * colours, written as one line of text per group, with what is expected. Attributes are addressed
 * by name through `ids`, because their ids come from the sample data. `send` returns a refusal as
 * a message in the answer, whereas `shop.ask` rejects, so the two are checked differently.
 */
import { beforeEach, expect, test } from 'vitest'
import type { AttributeGroup } from '@rules/goods/attributes'
import { billTypes, commandCodes } from '@rules/bill/numbers'
import { sampleAttributes } from '../sample/attributes'
import { bill, createBusiness, line } from '../testing'
import { attributes } from './attributes'
import { warehouses } from './warehouses'

let ids: Map<string, string>
let shop: ReturnType<typeof createBusiness>

beforeEach(() => {
  shop = createBusiness({ places: [] })
  ids = sampleAttributes()
  // Tests refer to this goods by the id "1". Its two colours and its size are used in the bills
  // below, and its material is what keeps 涤棉 from being deleted.
  shop.addGoods('工作服', {
    goodsWarnings: [],
    specialFunctionType: '1',
    specialFunctionColorId: `${ids.get('军绿')},${ids.get('藏青')}`,
    specialFunctionSizeId: ids.get('均码'),
    colorSizeMaterial: ids.get('涤棉'),
    goodsManyNorms: [{ id: '1', unit: '件', scale: 1 }],
  })
})

const send = (method: string, path: string, data?: object) => shop.send(`${method} /hmxGoods/${path}`, data)

/** Each group of colours with its entries, such as "手套颜色 本白 灰色". */
async function colors(): Promise<{ id?: string; text: string }[]> {
  const { result } = await send('GET', 'attribute/listByGroup?attributeType=1')
  return (result as AttributeGroup[]).map(({ groupId, groupName, children }) => ({
    id: groupId,
    text: [groupName, ...children!.map(({ text }) => text)].join(' '),
  }))
}
const texts = async () => (await colors()).map(({ text }) => text)

test('colours can be added, sorted and moved, and remain when their group is deleted', async () => {
  // The last entry, for ungrouped colours, is not needed here.
  const [gloves, clothes] = await colors()
  // The blanks around the name are dropped on saving. 藏青 also exists among the colours for
  // clothes, which is allowed because names are unique within a group.
  await send('POST', 'attribute/add', { attributeType: '1', attributeGroupId: gloves.id, attributeValue: ' 藏青 ' })
  await send(
    'POST',
    'attribute/sort',
    ['深灰', '藏青', '军绿', '荧光黄'].map((name, sort) => ({ id: ids.get(name), sort })),
  )
  // The four sorted colours have the places 0 to 3, so 黑色 gets 4 and comes last.
  await send('POST', 'attribute/move', { id: [ids.get('黑色')], attributeGroupId: clothes.id })
  expect(await texts()).toEqual(['手套颜色 本白 灰色 橙色 藏青', '工作服颜色 深灰 藏青 军绿 荧光黄 黑色', '未分组'])

  // 军绿 is the first ungrouped colour and gets place 0. When the group is deleted, its other four
  // colours follow with 1 to 4 in their former order.
  await send('POST', 'attribute/move', { id: [ids.get('军绿')], attributeGroupId: '-1' })
  await send('DELETE', 'attributeGroup/delete', { id: clothes.id })
  expect(await texts()).toEqual(['手套颜色 本白 灰色 橙色 藏青', '未分组 军绿 深灰 藏青 荧光黄 黑色'])
})

test('colours that are moved together keep their order, unless the group has one of that name', async () => {
  const [gloves, clothes] = await colors()
  const move = (...names: string[]) =>
    send('POST', 'attribute/move', { id: names.map((name) => ids.get(name)), attributeGroupId: clothes.id })
  // 均码 is a size, so a group of colours cannot take it.
  await move('黑色', '灰色', '均码').then(({ message }) => expect(message).toBe('分组与属性的类型不一致'))
  await move('黑色', '灰色')
  expect(await texts()).toEqual(['手套颜色 本白 橙色', '工作服颜色 藏青 深灰 军绿 荧光黄 黑色 灰色', '未分组'])

  const green = { attributeType: '1', attributeGroupId: gloves.id, attributeValue: '军绿' }
  // `ids` already holds the 军绿 for clothes, so this one for gloves needs a name of its own.
  ids.set('另一种军绿', (await send('POST', 'attribute/add', green)).result)
  expect((await move('本白', '另一种军绿')).message).toBe('“军绿”已存在')
  // 本白 comes before the refused colour in the request and yet is still among the gloves, so a
  // refused move leaves nothing half done.
  expect((await texts())[0]).toBe('手套颜色 本白 橙色 军绿')
})

test('a goods cannot have more combinations of colour and size than a page can load at once', async () => {
  // Writes to the collection directly, which is shorter than sending 151 requests.
  const add = (attributeType: string, count: number) =>
    Array.from({ length: count }, (_, sort) =>
      attributes.add({ attributeType, attributeGroupId: '', attributeValue: `${attributeType}-${sort}`, sort }),
    ).map(({ id }) => id)
  const [colorIds, sizeIds] = [add('1', 100), add('2', 51)]
  const edit = (sizes: string[]) =>
    shop.ask('PUT /hmxGoods/hmxGoods/appEdit', {
      id: '1',
      specialFunctionColorId: colorIds.join(),
      specialFunctionSizeId: sizes.join(),
    })
  await expect(edit(sizeIds)).rejects.toThrow('100种颜色和51种尺码共有5100种组合，一个商品不能超过5000种')
  // One size less makes 100 × 50 = 5000, which is exactly the limit and still allowed. The former
  // colours and size do not count, as no bill uses the goods and they can be dropped.
  await edit(sizeIds.slice(1))
})

test('a deleted colour is not offered any more, not even for the goods that had it', async () => {
  // Of these two the goods has 藏青, so 军绿 is what remains when it is read.
  await send('DELETE', 'attribute/delete', { id: `${ids.get('深灰')},${ids.get('藏青')}` })
  expect((await texts())[1]).toBe('工作服颜色 军绿 荧光黄')
  const { result } = await send('GET', 'hmxGoods/queryById', { id: '1' })
  expect(result).toMatchObject({ specialFunctionColorId: ids.get('军绿'), specialFunctionColorStr: '军绿' })
})

test('goods in a deleted colour can still be sold, returned and reported', async () => {
  const [green, blue, size] = ['军绿', '藏青', '均码'].map((name) => ids.get(name)!)
  warehouses.add({ storehouseName: '主仓', disableStatus: '1' })
  // The number of the line must agree with its cells, which hold one piece each.
  const cells = (...colors: string[]) => ({
    number: colors.length,
    attributeOrderInfoRequest: colors.map((colorId) => ({ goodsId: '1', colorId, sizeId: size, number: 1 })),
  })
  const partner = shop.addPartner('厂家')
  const post = (kind: number, ...lines: ReturnType<typeof line>[]) => {
    const { id } = shop.save(kind, bill(partner, lines))
    return shop.command(id, commandCodes.audit)
  }
  // Receives one piece in each colour. 藏青 is sold out before both colours are deleted, while one
  // piece of 军绿 remains.
  post(billTypes.receipt, line('1', 2, 9, { side: 'in', ...cells(green, blue) }))
  const sold = post(billTypes.delivery, line('1', 1, 9, cells(blue)))
  await send('DELETE', 'attribute/delete', { id: `${green},${blue}` })

  const offered = async (attributeIds?: string) => {
    const { result } = await send('GET', 'hmxGoods/queryAttributeGoodsById', { id: '1', storeId: '1', attributeIds })
    return result.attributeList.map(({ colorName }: { colorName: string }) => colorName)
  }
  // Both colours are deleted by now. 军绿 is offered with its remaining piece, but 藏青, with none
  // left, appears when it is asked for by its id.
  expect([await offered(), await offered(blue)]).toEqual([['军绿'], ['军绿', '藏青']])
  const { result } = await send('GET', 'colorSize/getGoodsUsableColorAndSizeList', { goodsId: '1' })
  expect(result.colorList).toHaveLength(2)

  const edit = (changes: object) => shop.ask('PUT /hmxGoods/hmxGoods/appEdit', { id: '1', ...changes })
  // The page does not send the two deleted colours, and they stay stored beside 黑色. The next edit
  // would drop 黑色, which is not deleted, and is refused because the goods is in use, even though
  // no bill has that colour.
  await edit({ specialFunctionColorId: ids.get('黑色') })
  await expect(edit({ specialFunctionColorId: ids.get('灰色') })).rejects.toThrow('颜色“黑色”已在单据中使用，不能取消')
  // This sale and the return below work after the edit, which has kept both deleted colours.
  post(billTypes.delivery, line('1', 1, 9, cells(green)))
  const called = { callDocumentId: sold.lines[0].id, callDocumentType: String(billTypes.delivery) }
  post(billTypes.salesReturn, line('1', 1, 9, { side: 'in', ...called, ...cells(blue) }))

  const again = { attributeType: '1', attributeGroupId: (await colors())[1].id, attributeValue: '藏青' }
  // The same id shows that the deleted colour was restored and no second one was made.
  expect((await send('POST', 'attribute/add', again)).result).toBe(blue)
})

// The data are functions because the table is built before `beforeEach` has filled `ids`.
test.each<[string, string, (id: (name: string) => string | undefined) => object, string]>([
  ['POST', 'attribute/add', () => ({ attributeType: '2', attributeValue: '均码' }), '“均码”已存在'],
  ['POST', 'attribute/edit', (id) => ({ id: id('灰色'), attributeValue: '本白' }), '“本白”已存在'],
  ['POST', 'attributeGroup/add', () => ({ groupType: '1', groupName: '手套颜色' }), '“手套颜色”已存在'],
  ['POST', 'colorSize/addRank', () => ({ attributeValue: '一等品' }), '“一等品”已存在'],
  ['DELETE', 'colorSize/deleteMaterial', (id) => ({ id: id('涤棉') }), '“涤棉”已被商品“工作服”使用，不能删除'],
])('%s %s is refused and changes nothing', async (method, path, data, refusal) => {
  const before = await texts()
  const { success, message } = await send(
    method,
    path,
    data((name) => ids.get(name)),
  )
  expect({ success, message }).toEqual({ success: false, message: refusal })
  expect(await texts()).toEqual(before)
})

import { beforeEach, expect, test } from 'vitest'
import type { AttributeGroup } from '@rules/goods/attributes'
import { sampleAttributes } from '../sample/attributes'
import { createBusiness } from '../testing'

let ids: Map<string, string>
let shop: ReturnType<typeof createBusiness>

beforeEach(() => {
  shop = createBusiness({ places: [] })
  ids = sampleAttributes()
  shop.addGoods('工作服', {
    goodsWarnings: [],
    specialFunctionType: '1',
    specialFunctionColorId: `${ids.get('军绿')},${ids.get('藏青')}`,
    colorSizeMaterial: ids.get('涤棉'),
  })
})

const send = (method: string, path: string, data?: object) => shop.send(`${method} /hmxGoods/${path}`, data)

/** Each group of colours with what is in it, as in "手套颜色 本白 灰色". */
async function colors(): Promise<{ id?: string; text: string }[]> {
  const { result } = await send('GET', 'attribute/listByGroup?attributeType=1')
  return (result as AttributeGroup[]).map(({ groupId, groupName, children }) => ({
    id: groupId,
    text: [groupName, ...children.map(({ text }) => text)].join(' '),
  }))
}
const texts = async () => (await colors()).map(({ text }) => text)

test('colours are added, put in order and moved, and outlive their group', async () => {
  const [gloves, clothes] = await colors()
  await send('POST', 'attribute/add', { attributeType: '1', attributeGroupId: gloves.id, attributeValue: ' 藏青 ' })
  await send(
    'POST',
    'attribute/sort',
    ['深灰', '藏青', '军绿', '荧光黄'].map((name, sort) => ({ id: ids.get(name), sort })),
  )
  await send('POST', 'attribute/move', { id: [ids.get('黑色')], attributeGroupId: clothes.id })
  expect(await texts()).toEqual(['手套颜色 本白 灰色 橙色 藏青', '工作服颜色 深灰 藏青 军绿 荧光黄 黑色', '未分组'])

  await send('POST', 'attribute/move', { id: [ids.get('军绿')], attributeGroupId: '-1' })
  await send('DELETE', 'attributeGroup/delete', { id: clothes.id })
  expect(await texts()).toEqual(['手套颜色 本白 灰色 橙色 藏青', '未分组 军绿 深灰 藏青 荧光黄 黑色'])
})

test('a deleted colour is offered no more, not even by the goods that carried it', async () => {
  await send('DELETE', 'attribute/delete', { id: `${ids.get('深灰')},${ids.get('藏青')}` })
  expect((await texts())[1]).toBe('工作服颜色 军绿 荧光黄')
  const { result } = await send('GET', 'hmxGoods/queryById', { id: '1' })
  expect(result).toMatchObject({ specialFunctionColorId: ids.get('军绿'), specialFunctionColorStr: '军绿' })
})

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

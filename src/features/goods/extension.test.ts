/*
 * Checks what an extension field shows for several goods and what is saved from it, and that the
 * details page gives the opening stock in its own unit.
 */
import type { Goods } from '@rules/goods/types'
import { expect, test } from 'vitest'
import { factsOf } from './detailCards'
import { goodsLayout } from '@/common/columns/goods'
import { commonTexts, extensionsOf, textsToWrite } from './extension'

const [color] = extensionsOf(goodsLayout())

// A single text is saved even if untouched, so the goods without one gets 红 too. Different texts
// are saved only after a change, and clearing them counts as one.
test.each([
  { texts: ['红', '', '红'], shown: '红', written: { extendField1: '红' } },
  { texts: ['红', '蓝'], shown: '红,蓝', written: {} },
  { texts: ['', undefined], shown: '', written: {} },
  { texts: ['红', '蓝'], shown: '红,蓝', typed: '', written: { extendField1: '' } },
  { texts: ['红'], shown: '红', typed: '红,大', written: { extendField1: '红,大' } },
])('$texts are shown as “$shown”, and typing $typed saves $written', ({ texts, shown, typed, written }) => {
  const [common] = commonTexts(
    [color],
    texts.map((extendField1) => ({ extendField1 })),
  )
  expect(common.text).toBe(shown)
  expect(textsToWrite([{ ...common, text: typed ?? common.text }])).toEqual(written)
})

test('the opening stock on the details page has the unit in which it was entered', () => {
  const row = { storehouseId: '1', storehouseId_dictText: '门店', costPrice: 93, stockPrice: 1860 }
  const shown = (number: string | number) => {
    const goods = { goodsManyNorms: [{ unit: '片' }], initialInventoryInfos: [{ ...row, number, unit: '箱' }] }
    // The card of the opening stock is added last, and its second fact is the quantity.
    return factsOf(goods as unknown as Goods, []).at(-1)!.facts[1]
  }
  expect([shown(20), shown('')]).toEqual([
    ['期初库存数', '20 箱'],
    ['期初库存数', ''],
  ])
})

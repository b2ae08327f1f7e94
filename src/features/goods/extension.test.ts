import { expect, test } from 'vitest'
import { goodsLayout } from '@/common/columns/goods'
import { commonTexts, extensionsOf, textsToWrite } from './extension'

const [color] = extensionsOf(goodsLayout())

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

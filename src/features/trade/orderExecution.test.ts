/*
 * Renders the list to an HTML string, without a DOM, and reads the quantities from the markup.
 */
import { expect, test } from 'vitest'
import { h } from 'vue'
import { renderToString } from 'vue/server-renderer'
import OrderExecutionList from './OrderExecutionList.vue'

test('executed and open quantities that are repeating decimals are shown with two decimals', async () => {
  // 19 pieces of 3 boxes of 12.
  const delivery = { id: '1', number: 1.583333333, noNumber: 1.416666667, ischecked: false }
  const shown = await renderToString(
    h(OrderExecutionList, { list: [delivery, { ...delivery, number: 3, noNumber: 0 }] }),
  )
  // Two matches are expected per entry, executed before open: 17 of 36 pieces are 1.4166… boxes,
  // shown as 1.42.
  expect([...shown.matchAll(/执行数量.*?<dd[^>]*>([^<]*)/g)].map(([, quantity]) => quantity)).toEqual([
    '1.58',
    '1.42',
    '3',
    '0',
  ])
})

/*
 * Checks which menu entries stay enabled for a family, status, permission menu and usability, then
 * which status a bill shows. Rights are stored first because the expected entries depend on them.
 */
import { storage } from '@/platform/storage'
import { blankBill } from '@rules/bill/blank'
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import { expect, test } from 'vitest'
import { changeMoreOperation } from './more'
import { shownStatus } from './statusCommands'

test('the More menu follows status, rights and what is out of use', () => {
  storage.set('userPermissions', {
    销售出库: ['cancel', 'de-approval', 'red-flush', 'print'],
    销售订单: ['cancel', 'stop', 'complete'],
    销售换货: [],
  })
  // Joining keeps the family's order, so each expectation fixes the sequence too.
  const offered = (...given: Parameters<typeof changeMoreOperation>) =>
    changeMoreOperation(...given)
      .filter(({ disable }) => !disable)
      .map(({ text }) => text)
      .join()
  const steps = '上一单,下一单'
  expect(offered('orderTransactions', 66, '销售出库')).toBe(`单据扩展属性,${steps}`)
  // The status may be a string: `Number` turns '5' into 5 before the strict `includes` in
  // `onlyAt`.
  expect(offered('orderTransactions', '5', '销售出库')).toBe(`反审,红冲,复制单据,办理过程,单据核对,${steps},打印`)
  expect(offered('orderTransactions', 25, '销售出库')).toContain('作废')
  expect(offered('orderTransactions', 5, '销售出库', false)).toBe(steps)
  // Printing drops out because the families' print entry needs a right, unlike the one in
  // `operations`.
  expect(offered('orderTransactions', 5, '销售换货')).toBe(`复制单据,办理过程,单据核对,${steps}`)
  expect(offered('xiaoshouOrder', 0, '销售订单')).toBe(`作废,终止,复制单据,执行情况,单据扩展属性,办理过程,${steps}`)
  expect(offered('xiaoshouOrder', 30, '销售订单')).toBe(`复制单据,执行情况,单据扩展属性,办理过程,${steps}`)
  expect(offered('payment', 66, '转账单')).toBe(`办理过程,单据扩展属性,${steps}`)
  expect(offered(billKinds[billTypes.expense].more!, 5, '一般费用单')).toBe(`复制单据,办理过程,${steps}`)
  // Without a menu, the right to print counts as given.
  expect(offered('faPiao', 5)).toBe(`打印,${steps}`)
})

test.each([
  ['a completed order', 5, 30],
  ['a receipt with the same mark', 2, 5],
])('where %s stands', (_case, type, shown) => {
  // Execution 1 turns 5 into 30 only where the family can be terminated.
  expect(shownStatus({ ...blankBill(), status: 5, execution: 1 }, billKinds[type])).toBe(shown)
})

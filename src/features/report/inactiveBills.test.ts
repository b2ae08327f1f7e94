/*
 * Runs each row through both functions, so that the shown texts and the inactive status are
 * checked against the same data.
 */
import { expect, test } from 'vitest'
import { inactiveStatus, statesOf } from './inactiveBills'

test.for([
  [{ orderStatus_dictText: '已审核' }, ['未结销', '已审核'], ['未结销', '已审核'], ''],
  [{ buyOrderStatus_dictText: '已红冲' }, ['未结销', '已红冲'], ['已红冲'], '已红冲'],
  [{ billStatus_dictText: '待审核', status_dictText: '未完成' }, ['未完成'], ['待审核'], '待审核'],
  [{ orderState_dictText: '已作废' }, ['签', '已结销', '已作废'], ['签', '已作废'], '已作废'],
  [{ invoiceStatus: 1 }, undefined, ['已作废'], '已作废'],
  [{ invoiceStatus: '0' }, undefined, [], ''],
] as const)('the row %o with the states %o shows %o', ([row, states, shown, inactive]) => {
  // `as const` makes the states readonly, so they are copied. Undefined is passed on and takes the
  // default, an empty list.
  expect(statesOf(row, states && [...states])).toEqual(shown)
  expect(inactiveStatus(row)).toBe(inactive)
})

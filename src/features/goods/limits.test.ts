/*
 * Checks how typed stock limits are compared and in which form they are sent.
 */
import { cloneObj } from '@/common/utils/util'
import { expect, test } from 'vitest'
import { limitsFault, writtenLimits } from './limits'

// An empty limit counts as 0, so a lower limit alone exceeds the upper one. The pair 9 and 10
// needs a comparison of numbers: as texts, 9 would be the greater.
test.each([
  ['', '', '必须设置库存上限或者下限！请重新设置！'],
  ['0', '0', '必须设置库存上限或者下限！请重新设置！'],
  ['', '5', '库存上限数量必须大于等于下限数量！请重新设置！'],
  ['9', '10', '库存上限数量必须大于等于下限数量！请重新设置！'],
  ['10', '', undefined],
  ['10', '10', undefined],
])('an upper limit of "%s" and a lower limit of "%s" are checked', (highStock, miniStock, fault) => {
  expect(limitsFault({ highStock, miniStock })).toBe(fault)
})

test('an empty limit is left out, and a limit of 0 is sent', () => {
  const sent = (miniStock: string) =>
    cloneObj(
      writtenLimits(
        [{ goodsId: 'g1', goodsName: '圆钉' }],
        { storehouseId: '', storehouseName: '全部仓库', highStock: '8', miniStock },
        'b1',
        '',
      ),
    )
  // `writtenLimits` itself keeps the key with the value undefined, so the check is on the copy.
  expect(sent('')[0]).not.toHaveProperty('miniStock')
  expect(sent('0')).toMatchObject([{ hmxGoodsId: 'g1', hmxStorehouseId: '', highStock: '8', miniStock: '0' }])
})

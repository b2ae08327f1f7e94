/*
 * Parameters and the enable date go through storage: each test writes them first and then checks
 * what the reading functions make of them.
 */
import { storage } from '@/platform/storage'
import { expect, test } from 'vitest'
import { getSupplementTime, getToFixedListData, setSysConfig, sysConfig } from './session'

test('parameters are stored as flags, except for formats and rates, and missing ones get their default', () => {
  setSysConfig([
    { code: 'allow_negative_inventory', value: '1' },
    { code: 'sales_status', value: '0' },
    { code: 'unit_price', value: '0.0000' },
    { code: 'price', value: '0.000' },
    { code: 'tax_rate', value: '13' },
    { code: 'store', value: 'https://shop.test' },
  ])
  expect(sysConfig()).toMatchObject({
    allow_negative_inventory: true,
    sales_status: false,
    business_statement: true,
    tax_rate: '13',
    store: false,
  })
  // The format 0.0000 gives 4 places. 0.000 is not a known format, so the price falls back to 2.
  expect(getToFixedListData()).toEqual({
    unitPrice: 4,
    formatUnitPrice: false,
    allPrice: 2,
    formatAllPrice: false,
    number: 2,
  })

  setSysConfig()
  expect(sysConfig().allow_negative_inventory).toBe(false)
})

// Only a date before the enable date is refused: midnight of that day passes, one second earlier
// does not. Without an enable date nothing is refused.
test.each([
  ['2024-01-04', '2024-01-05', '补单日期不能超过当前账期时间2024年1月5日'],
  ['2024-01-05 00:00:00', '2024-01-05', ''],
  ['2024-01-04 23:59:59', '2024-01-05', '补单日期不能超过当前账期时间2024年1月5日'],
  ['2024-01-04', '', ''],
])('a bill of %s in a book enabled on %s', (billDate, enableDate, refusal) => {
  storage.set('account_enableDate', enableDate)
  expect(getSupplementTime(billDate)).toBe(refusal)
})

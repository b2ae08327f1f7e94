/*
 * Checks that the number of a bill type is found by its name in the stored dictionaries.
 */
import { storage } from '@/platform/storage'
import { expect, test } from 'vitest'
import { getBillTypeByText } from './dictionaries'

test('a bill type comes from the dictionary of the server', () => {
  // No dictionary is stored yet, which counts as an unknown name.
  expect(getBillTypeByText('销售订单')).toBe(-1)
  storage.set('sysAllDictItems', { document_type: [{ text: '销售订单', value: '5' }] })
  expect(getBillTypeByText('销售订单')).toBe('5')
  expect(getBillTypeByText('盘点单')).toBe(-1)
})

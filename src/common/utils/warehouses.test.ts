/*
 * Drives the loading of warehouses through a stubbed `fetch` whose replies the tests release by
 * hand. This lets a test choose the order in which requests finish and change the bill while one
 * is pending. The tests need each load to call `fetch` before it returns, because they use its
 * entry in `answers` at once.
 */
import { storage } from '@/platform/storage'
import { expect, test, vi } from 'vitest'
import { reactive } from 'vue'
import { useWarehouses } from './warehouses'

/**
 * The mark may be the text '1' or the number 1. w1 and w2 are both marked, so w2 wins as the later
 * one; w3 is marked too, but stopped, and drops out first.
 */
const warehouses = [
  { id: 'w1', storehouseName: '主仓', isDefault: '1', status: true },
  { id: 'w2', storehouseName: '分仓', isDefault: 1, status: true },
  { id: 'w3', storehouseName: '旧仓', isDefault: '1', status: false },
]

/** Each request waits until the test answers it. */
function serve() {
  const answers: ((result: unknown, code?: number) => void)[] = []
  vi.stubGlobal('fetch', () => {
    return new Promise((resolve) =>
      answers.push((result, code = 200) =>
        resolve(Response.json({ success: code === 200, code, message: '无', result })),
      ),
    )
  })
  return answers
}

test('a new bill gets the last default warehouse in use, and stopped warehouses are disabled', async () => {
  const bill = reactive({ hmxStorehouseId: '', hmxOutStorehouseId: 'w3' })
  const { ckOptions, getWarehouseDataForBill, getWarehouseData, ...checks } = useWarehouses(bill)
  const answers = serve()
  const loaded = getWarehouseDataForBill('hmxStorehouseId')
  answers[0](warehouses)
  await loaded
  expect(bill).toEqual({ hmxStorehouseId: 'w2', hmxOutStorehouseId: 'w3' })
  expect(ckOptions.value.map(({ value, text, disable }) => [value, text, disable])).toEqual([
    ['w1', '主仓', false],
    ['w2', '分仓', false],
    ['w3', '旧仓', true],
  ])
  // The bill names no partner, which counts as usable, so only the stopped w3 on the outgoing side
  // makes checks fail.
  expect([checks.hasInCompany.value, checks.hasOutCompany.value, checks.hasInOutStore.value]).toEqual([
    true,
    false,
    false,
  ])
  bill.hmxOutStorehouseId = 'w1'
  expect(checks.hasInOutCompany.value).toBe(true)

  const refused = getWarehouseData()
  answers[1](null, 500)
  await refused
  // A refusal empties the options, so w2, still on the bill, is no longer found and counts as not
  // in use.
  expect(ckOptions.value).toEqual([])
  expect(checks.hasInStorehouse.value).toBe(false)
})

test('an outdated reply is ignored, and the default does not replace a warehouse chosen meanwhile', async () => {
  const bill = reactive({ hmxStorehouseId: '' })
  const { ckOptions, getWarehouseData } = useWarehouses(() => bill)
  const answers = serve()
  const loaded = [getWarehouseData('hmxStorehouseId'), getWarehouseData('hmxStorehouseId')]
  bill.hmxStorehouseId = 'w1'
  // The second request is answered first; the empty list that then arrives for the first one must
  // not clear the options.
  answers[1](warehouses)
  answers[0]([])
  await Promise.all(loaded)
  expect(ckOptions.value.map(({ id }) => id)).toEqual(['w1', 'w2'])
  expect(bill.hmxStorehouseId).toBe('w1')
})

test.each([
  [{}, true],
  [{ hmxCompanyId: 5 }, true],
  [{ companyId: '6' }, false],
  [{ hmxCompanyId: 'unknown' }, false],
])('the partner of %o may be used: %s', (bill, usable) => {
  storage.set('WLDW', [
    { id: '5', status: 0 },
    { id: '6', status: 1 },
  ])
  expect(useWarehouses(bill).hasCompany.value).toBe(usable)
})

import { billBrowser } from '@/features/bill/browsing'
import { billWords } from '@/features/bill/definition'
import type { useBill } from '@/features/bill/editor'
import TradeBill from '@/features/trade/TradeBill.vue'
import { definition } from '@/pages/purchaseBills/purchaseWarehousing/purchaseWarehousing'
import { open, signIn } from '@/testing/phone'
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import type { Bill, TradeBill as Trade } from '@rules/bill/types'
import { expect, test } from 'vitest'
import { startSession } from '../../access/users'
import { createApp } from '../../app'
import { bill, createBusiness, line } from '../../testing'

/** A business with five receipts, whose owner has signed in. */
async function createReceipts() {
  const shop = createBusiness()
  const app = createApp('')
  const send = (url: unknown, init?: RequestInit) => app.request(String(url), init)
  await signIn(shop.call.user, startSession(shop.call.user.id), shop.id, send as typeof fetch)
  const bought = bill(shop.addPartner('客户'), [line(shop.addGoods('钉子'), 1, 3, { side: 'in' })])
  const save = () => shop.save(billTypes.receipt, bought).id
  return { save, ids: Array.from({ length: 5 }, save) }
}

test('who steps from bill to bill sees each one once, also if others save new ones meanwhile', async () => {
  const { save, ids } = await createReceipts()
  const browser = billBrowser(billKinds[billTypes.receipt].path, ['preOrNextOrder', {}], billWords)
  const seen: unknown[] = []
  for (const [direction, savedBefore] of [[1], [1], [1, 2], [1, 1], [2], [2, 3], [2]] as [1 | 2, number?][]) {
    Array.from({ length: savedBefore ?? 0 }, save)
    const found = await browser.step(direction, {} as Bill)
    seen.push((found?.buyOrderPage as { id: string }).id)
  }
  expect(seen).toEqual([4, 3, 2, 1, 2, 3, 4].map((index) => ids[index]))
})

test.each([
  ['previous', 4, 1, 3],
  ['next', 0, 2, 1],
] as const)('the first step to the %s bill never leads to the same one', async (_name, from, direction, to) => {
  const { ids } = await createReceipts()
  const path = '/pages/purchaseBills/purchaseWarehousing/purchaseWarehousing'
  type Page = { editor: ReturnType<typeof useBill<Trade>> }
  const { editor } = await open<Page>(path, { id: ids[from] }, TradeBill, { definition })
  expect(editor.bill.value.id).toBe(ids[from])
  await editor.switchoverBill(direction)
  expect(editor.bill.value.id).toBe(ids[to])
})

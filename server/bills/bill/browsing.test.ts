/*
 * Runs the client's bill browser and editor pages against a server app in the same process, to
 * test stepping from one bill to its neighbours. Each test first signs in the owner of a new
 * business, and `send` hands the requests of the client straight to `app.request`. Bills are saved
 * through the server side, so a test knows their ids in the order of creation and can compare them
 * with what the client shows.
 */
import { billBrowser } from '@/features/bill/browsing'
import { billWords } from '@/features/bill/definition'
import type { useBill } from '@/features/bill/editor'
import TradeBill from '@/features/trade/TradeBill.vue'
import { definition } from '@/pages/purchaseBills/purchaseWarehousing/purchaseWarehousing'
import ProductionPicking from '@/pages/productionManage/productionPicking/productionPicking.vue'
import { open, settled, signIn } from '@/testing/phone'
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import type { Bill, TradeBill as Trade } from '@rules/bill/types'
import { expect, test } from 'vitest'
import { startSession } from '../../access/users'
import { createApp } from '../../app'
import { bill, createBusiness, line } from '../../testing'

/** A business whose owner has signed in. */
async function enterBusiness() {
  const shop = createBusiness()
  const app = createApp('')
  const send = (url: unknown, init?: RequestInit) => app.request(String(url), init)
  await signIn(shop.call.user, startSession(shop.call.user.id), shop.id, send as typeof fetch)
  return shop
}

async function createReceipts() {
  const shop = await enterBusiness()
  const bought = bill(shop.addPartner('客户'), [line(shop.addGoods('钉子'), 1, 3, { side: 'in' })])
  const save = () => shop.save(billTypes.receipt, bought).id
  // Oldest first, so `ids[4]` is the newest receipt.
  return { save, ids: Array.from({ length: 5 }, save) }
}

test('who steps from bill to bill sees each one once, also if others save new ones meanwhile', async () => {
  const { save, ids } = await createReceipts()
  const browser = billBrowser(billKinds[billTypes.receipt].path, ['preOrNextOrder', {}], billWords)
  const seen: unknown[] = []
  // Each pair is a direction and how many receipts others save just before the step. A page number
  // counted from the newest would go wrong here: with 5 receipts, pages 1 and 2 are indexes 4 and
  // 3, but after two more, page 3 is index 7 - 3 = 4 again.
  for (const [direction, savedBefore] of [[1], [1], [1, 2], [1, 1], [2], [2, 3], [2]] as [1 | 2, number?][]) {
    Array.from({ length: savedBefore ?? 0 }, save)
    const found = await browser.step(direction, {} as Bill)
    seen.push((found?.buyOrderPage as { id: string }).id)
  }
  expect(seen).toEqual([4, 3, 2, 1, 2, 3, 4].map((index) => ids[index]))
})

// Both rows start at an end of the list, where the first page in that direction is the open bill
// itself.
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

test('who steps from a picking to its copy, or back, has changed neither', async () => {
  const shop = await enterBusiness()
  // No boards were received, and `refuseShort` accepts a shortage only with both this setting and
  // the user's consent.
  shop.setParameter('allow_negative_inventory', '1')
  const [chairs, boards] = ['椅子', '木板'].map((name) => shop.addGoods(name))
  const [, copy] = [2, 3].map((number) => {
    const product = line(chairs, number, 30, { side: 'none', productKey: 'chairs' })
    const neededFor = [{ productKey: 'chairs', pieces: 4 }]
    const lines = [product, line(boards, number * 4, 5, { neededFor })]
    return shop.save(billTypes.picking, bill('', lines), { negativeInventory: true }).id
  })
  type Page = { production: { editor: ReturnType<typeof useBill<Trade>> } }
  const { editor } = (await open<Page>(billKinds[billTypes.picking].page, { id: copy }, ProductionPicking)).production
  await editor.switchoverBill(1)
  await settled()
  // The first picking has 2 chairs and 2 * 4 = 8 boards, the copy 3 and 12.
  expect(editor.bill.value.lines).toMatchObject([{ number: 2 }, { number: 8 }])
  expect(editor.isEdited()).toBe(false)
})

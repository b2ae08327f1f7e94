/*
 * Runs phone pages against the real server app in one process, to check how rights that change on
 * the server reach a page that is already in use. `signIn` hands the page a function that passes
 * its requests to `app.request`, so no network is involved. The tests then work the page through
 * its composables and read the result from the server's own collections.
 */
import { useRights } from '@/features/permissions/useRights'
import { useBill } from '@/features/bill/editor'
import SummaryCard from '@/features/home/SummaryCard.vue'
import { changePrice } from '@/features/lines/billLine'
import TradeBill from '@/features/trade/TradeBill.vue'
import { definition as receipt } from '@/pages/purchaseBills/purchaseWarehousing/purchaseWarehousing'
import Home from '@/pages/home/home.vue'
import PowerSetsAdd from '@/pages/power_sets/power_sets_add.vue'
import { open, run, settled, signIn } from '@/testing/phone'
import { billTypes } from '@rules/bill/numbers'
import { allPermissions } from '@rules/menus'
import { expect, test } from 'vitest'
import { createApp } from '../app'
import { warehouses } from '../records/warehouses'
import { bill, createBusiness, line } from '../testing'
import { bills } from '../bills/bill/store'
import type { TradeBill as Trade } from '@rules/bill/types'
import { costData, roles } from './books'
import { startSession } from './users'

test('a role with all warehouses also gets later ones, until one is unticked; ticking each does not bring them back', async () => {
  const shop = createBusiness()
  const { userRoleId: rid } = shop.hire({}).member
  const { user } = shop.call
  const app = createApp('')
  await signIn(user, startSession(user.id), shop.id, (url, init) => app.request(String(url), init) as Promise<Response>)
  const { rights } = await open<{ rights: ReturnType<typeof useRights> }>(
    '/pages/power_sets/power_sets_add',
    { rid },
    PowerSetsAdd,
  )
  const save = async () => {
    await rights.saveSets()
    await settled()
    return roles.get(rid)!.storehouseIds
  }
  // These ids are read before the new warehouse is added, so `others` lacks it. The page was
  // opened earlier, too.
  const [first, ...others] = warehouses.ids({})
  warehouses.add({ storehouseName: '新仓' })
  // An undefined list stands for all warehouses, including later ones.
  expect(await save()).toBeUndefined()

  const row = rights.ticks.ckOptions!.find(({ id }) => id === first)!
  rights.ticks.toggle(row)
  expect(await save()).toEqual(others)

  for (const other of rights.ticks.ckOptions!) if (!other.selected) rights.ticks.toggle(other)
  expect(await save()).toEqual([first, ...others])
  // Only this switch brings back the undefined list. Ticking every box above stored a fixed list
  // of ids.
  rights.ticks.toggleLaterWarehouses()
  expect(await save()).toBeUndefined()
})

/** A clerk who has not signed in yet, and a saved receipt of 5 nails at 7. */
function hireClerk() {
  const shop = createBusiness()
  const goodsManyNorms = [{ id: '1', unit: '个', scale: 1, unitType: '基本单位', presetBidPrice: 7 }]
  const goodsId = shop.addGoods('钉子', { goodsWarnings: [], goodsManyNorms })
  const bought = bill(shop.addPartner('甲厂'), [line(goodsId, 5, 7, { side: 'in' })])
  const { id } = shop.save(billTypes.receipt, bought)
  const { user, member } = shop.hire(allPermissions)
  // Without arguments this stores an empty list, which takes away the right to see costs. All
  // other permissions stay granted.
  const allow = (...codes: 'view'[]) =>
    void roles.change(member.userRoleId, { permissions: { ...allPermissions, [costData]: codes } })
  const app = createApp('')
  const enter = (send = async (url: string, init?: RequestInit) => app.request(url, init)) =>
    signIn(user, startSession(user.id), shop.id, (url, init) => send(String(url), init))
  return { app, goodsId, id, allow, enter }
}

async function openReceipt(id: string) {
  // The editor belongs to the page, so a small component inside it calls `useBill` in its setup
  // and hands the result to the test.
  const Inside = { setup: () => ({ editor: useBill<Trade>() }) }
  const { editor } = await open<{ editor: ReturnType<typeof useBill<Trade>> }>(
    '/pages/purchaseBills/purchaseWarehousing/purchaseWarehousing',
    { id },
    TradeBill,
    { definition: receipt },
    [Inside, {}],
  )
  return editor
}

test('a price counts that is typed after the home page has read the right to see costs, and then a figure that was asked for without', async () => {
  const { app, id, allow, enter } = hireClerk()
  allow()
  await enter(async (url, init) => {
    const reply = await app.request(url, init)
    // The server answers at once, but the page gets the reply 50 ms later, so replies to later
    // requests can overtake it.
    if (url.includes('getOperationsStatement')) await new Promise((resolve) => setTimeout(resolve, 50))
    return reply
  })
  allow('view')
  await run(Home, {}, [SummaryCard, { menus: ['经营报表'] }])

  const editor = await openReceipt(id)
  changePrice(editor.bill.value.lines[0], 'salePrice', '9')
  await editor.confirmSave()
  await settled()
  // 5 nails at the new price of 9 make 45. If the typed price were dropped, the total would still
  // be 35.
  expect(bills.get<Trade>(id)).toMatchObject({ total: 45 })
})

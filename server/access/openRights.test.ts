import { useRights } from '@/features/permissions/useRights'
import PowerSetsAdd from '@/pages/power_sets/power_sets_add.vue'
import { open, settled, signIn } from '@/testing/phone'
import { expect, test } from 'vitest'
import { createApp } from '../app'
import { warehouses } from '../records/warehouses'
import { createBusiness } from '../testing'
import { roles } from './books'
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
  const [first, ...others] = warehouses.ids({})
  warehouses.add({ storehouseName: '新仓' })
  expect(await save()).toBeUndefined()

  const row = rights.ticks.ckOptions!.find(({ id }) => id === first)!
  rights.ticks.toggle(row)
  expect(await save()).toEqual(others)

  for (const other of rights.ticks.ckOptions!) if (!other.selected) rights.ticks.toggle(other)
  expect(await save()).toEqual([first, ...others])
  rights.ticks.toggleLaterWarehouses()
  expect(await save()).toBeUndefined()
})

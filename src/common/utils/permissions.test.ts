/*
 * Checks how stored permissions become operation flags, menu access and navigation. The cases
 * write the storage keys that the functions read on each call, so a new value takes effect at
 * once. The last case follows an entry up to the page on top of the stack.
 */
import { toast } from '@/platform/dialogs'
import { reLaunch, topPage } from '@/platform/stack'
import { storage } from '@/platform/storage'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { handlePermissions, mayOpenApplication, yingyongNavTo, type ApplicationTitle } from './permissions'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const granted = (flags: object) => Object.entries(flags).flatMap(([flag, on]) => (on ? [flag] : []))

test('operation codes grant exactly their flags', () => {
  expect(granted(handlePermissions('销售订单'))).toEqual([])
  storage.set('userPermissions', { 销售订单: ['enter', 'cancel'], 采购订单: ['pre-verify'] })
  // "enter" grants the first two flags and "cancel" the last two. Their order is that of the
  // grants table, not of the stored codes.
  expect(granted(handlePermissions('销售订单'))).toEqual(['XinZeng', 'LuRu', 'ShanChu', 'ZuoFei'])
  expect(granted(handlePermissions('采购订单'))).toEqual(['YuShen'])
  expect(granted(handlePermissions('盘点单'))).toEqual([])
})

// 账户信息 is looked up as 银行账户, so its own title in the menus does not open it. 系统重置 needs both its
// menu and leader 1.
test.each<[ApplicationTitle, string[] | undefined, number, boolean]>([
  ['账户信息', ['银行账户'], 0, true],
  ['账户信息', ['账户信息'], 1, false],
  ['账套管理', undefined, 0, true],
  ['系统重置', ['系统重置'], 0, false],
  ['系统重置', ['系统重置'], 1, true],
])('%s with the menus %j and leader %i may be opened: %s', (title, menus, isLeader, allowed) => {
  storage.set('menuPermissions', menus)
  storage.set('isLeader', isLeader)
  expect(mayOpenApplication(title)).toBe(allowed)
})

test('an application opens only with its permission', () => {
  reLaunch('pages/home/home')
  const warehouses = { title: '仓库信息', path: '/pages/warehouse/warehouse' } as const
  yingyongNavTo(warehouses)
  expect(topPage.value?.path).toBe('pages/home/home')
  expect(toast.value?.text).toBe('没有权限！')
  storage.set('menuPermissions', ['仓库信息'])
  yingyongNavTo(warehouses)
  expect(topPage.value?.path).toBe('pages/warehouse/warehouse')
})

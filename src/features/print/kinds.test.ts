/*
 * Checks the table of bill kinds against the tables that printing depends on: default columns,
 * print fields and page routes. A kind added to one but not to the others fails here.
 */
import { getDefaultColumn } from '@/common/utils/setColumn'
import { Bluetooth } from '@/platform/bluetooth'
import { billKinds } from '@rules/bill/kinds'
import { allPermissions } from '@rules/menus'
import { bill as fieldTables } from '@rules/print/fields'
import { expect, test, vi } from 'vitest'
import type { PrintData } from './printedBill'
import { printNavigate } from './routing'

// The rest of the module stays real; only `navigateTo` does nothing, so that `printNavigate` opens
// no page.
vi.mock('@/platform/stack', async (load) => ({ ...(await load<object>()), navigateTo: () => undefined }))

const kinds = Object.values(billKinds)

test('every column layout that a user can change has a default', () => {
  const layouts = kinds.flatMap(({ layouts }) => layouts)
  expect(layouts.filter((name) => !getDefaultColumn(name)?.length)).toEqual([])
})

test('every kind of bill that a user may print has its fields and a page that prints it', () => {
  Bluetooth.isCanPrint = true
  const printed = kinds.filter(({ menu }) => allPermissions[menu].includes('print'))
  // Stock transfers have two print types, which are named after their column layouts.
  const names = printed.flatMap(({ name, layouts }) => (name in fieldTables ? name : layouts))
  // Comparing with an empty list makes a failure show the kinds that lack fields.
  expect(printed.filter(({ name, layouts }) => ![name, ...layouts].some((each) => each in fieldTables))).toEqual([])
  // The second argument of `expect` names the bill type in the failure message.
  for (const billType of names) expect(printNavigate({ billType } as PrintData), billType).toBe(true)
})

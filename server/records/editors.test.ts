/*
 * Compares the fields of the record editors with the fields the server reads for the same route,
 * so that nothing a user types is silently dropped. `fieldsRead` records the names while a route
 * handles an empty request, and the test looks for editor fields missing among them.
 */
import { basicFields } from '@/features/goods/editor/fields'
import { carriers } from '@/features/record/carriers'
import type { Field } from '@/features/record/recordKind'
import { moneyAccounts } from '@/features/record/moneyAccounts'
import { partners } from '@/features/record/partners'
import { warehouses } from '@/features/record/warehouses'
import { expect, test } from 'vitest'
import { routes } from '../app'
import type { Call } from '../core/api'
import { createBusiness } from '../testing'

/** The fields that the server reads from a request. It refuses an empty record only after reading them all. */
function fieldsRead(path: string): Set<PropertyKey> {
  const { call } = createBusiness()
  const names = new Set<PropertyKey>()
  // `void` discards the Set returned by `add`, so each property reads as undefined and the route
  // ends in the refusal expected below.
  const data = new Proxy({}, { get: (_, name) => void names.add(name) }) as Call['data']
  const { route } = routes.find((one) => one.path === path)!
  expect(() => route.answer({ ...call, data })).toThrow('不能为空')
  return names
}

test.each([
  ...[partners, carriers, warehouses, moneyAccounts].map(({ title, path, save, cards }) => ({
    title,
    path: `${path}/${save.add[1]}`,
    fields: cards.flatMap((card) => [...card.fields, ...(card.switch ? [{ key: card.switch }] : [])]) as Field[],
  })),
  { title: '商品', path: '/hmxGoods/hmxGoods/appAdd', fields: basicFields },
])('the server reads every field that the editor of $title sends', ({ path, fields }) => {
  const names = fieldsRead(path)
  // Read-only fields are skipped, since users cannot fill them in.
  expect(fields.filter(({ key, readOnly: fixed }) => !fixed && !names.has(key))).toEqual([])
})

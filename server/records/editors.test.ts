import { carriers } from '@/features/record/carriers'
import { moneyAccounts } from '@/features/record/moneyAccounts'
import { partners } from '@/features/record/partners'
import { warehouses } from '@/features/record/warehouses'
import { expect, test } from 'vitest'
import { routes } from '../app'
import type { Call } from '../core/api'
import { createBusiness } from '../testing'

test.each([partners, carriers, warehouses, moneyAccounts])('what the editor of $title sends is kept', async (kind) => {
  const { call } = createBusiness()
  const asked = new Set<PropertyKey>()
  const data = new Proxy({}, { get: (_, name) => void asked.add(name) }) as Call['data']
  const saving = `${kind.path}/${kind.save.add[1]}`
  const { route } = routes.find(({ path }) => path === saving)!
  // An empty record is refused, once the server has asked for its fields.
  expect(() => route.answer({ ...call, data })).toThrow('不能为空')
  const sent = kind.cards.flatMap(({ switch: own, fields }) => [
    own,
    ...fields.map((field) => !field.fixed && field.key),
  ])
  expect(sent.filter((key) => key && !asked.has(key))).toEqual([])
})

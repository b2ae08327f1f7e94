/*
 * Runs the client's column layout functions against the server's app within one process, to check
 * that a save based on an outdated reading is refused while saves based on the current one go
 * through.
 */
import { editColumn, selectColumn } from '@/common/utils/setColumn'
import type { Column } from '@/common/columns/column'
import { signIn } from '@/testing/phone'
import { expect, test } from 'vitest'
import { createApp } from '../app'
import { createBusiness } from '../testing'
import { startSession } from './users'

const api = '盘点单'
const path = '/fieldshowsetting/hmxAccountBookFieldShowSetting'

test('a column layout that somebody else has changed is not overwritten after another page has read the new one', async () => {
  const { id, call, ask } = createBusiness()
  const app = createApp('')
  // selectColumn and editColumn are given no connection, so signIn has to come before them. Its
  // last argument hands requests straight to the app, without a network.
  await signIn(call.user, startSession(call.user.id), id, async (url, init) => app.request(String(url), init))
  const stored = async () => JSON.parse((await ask(`GET ${path}/getByApiAndAccountBookId`, { api })).fieldSetting)
  const read = async () => {
    const layout = await selectColumn(api)
    return layout.code === 200 ? layout.updateId : undefined
  }
  const columns = (props: string) => [{ props } as Column]

  await ask(`POST ${path}/add`, { api, fieldSetting: '[{"props":"number"}]' })
  const first = await read()
  const { id: settingId } = await ask(`GET ${path}/getByApiAndAccountBookId`, { api })
  await ask(`PUT ${path}/edit`, { id: settingId, api, fieldSetting: '{"unit":{"props":"unit"}}', revision: 1 })
  const second = await read()

  expect((await editColumn(api, columns('norms'), first)).message).toContain('已被他人修改')
  expect(Object.keys(await stored())).toEqual(['unit'])
  expect((await editColumn(api, columns('norms'), second)).success).toBe(true)
  // Uses second again although the save before has already changed the layout, so a page can save
  // repeatedly without reading anew. Only price is left, because a save replaces the whole layout.
  expect((await editColumn(api, columns('price'), second)).success).toBe(true)
  expect(Object.keys(await stored())).toEqual(['price'])
})

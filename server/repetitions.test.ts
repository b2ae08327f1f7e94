import { expect, test } from 'vitest'
import { startSession } from './access/users'
import { createApp } from './app'
import { createBusiness } from './testing'

test('a request that the browser sends again is carried out once, and gets the same reply', async () => {
  const shop = createBusiness()
  const app = createApp('')
  const token = startSession(shop.call.user.id)
  async function add(id: string) {
    const headers = { 'X-Access-Token': token, 'AccountBook-Id': shop.id, 'X-Request-Id': id }
    const body = JSON.stringify({ goodsTypeName: '五金' })
    return (await app.request('/api/hmxGoodsType/hmxGoodsType/add', { method: 'POST', headers, body })).json()
  }
  const [first, second] = await Promise.all([add('one'), add('one')])
  expect(first).toMatchObject({ success: true })
  expect([second, await add('one')]).toEqual([first, first])
  const categories = () => shop.ask('GET /hmxGoodsType/hmxGoodsType/typeList')
  expect(await categories()).toHaveLength(1)
  await add('two')
  expect(await categories()).toHaveLength(2)
})

import { expect, test } from 'vitest'
import { createBusiness } from '../../testing'

test('each name gets the matching goods that are in use, without costs for users who may not see them', async () => {
  const shop = createBusiness()
  shop.addGoods('羊角锤', { goodsWarnings: [], goodsNumber: 'GJ001' })
  shop.addGoods('橡皮锤', { goodsWarnings: [], disabledStatus: '2' })
  const goodsNameList = ['橡皮锤', '', 'GJ001']
  const entries = await shop.hire({}).ask('POST /elasticsearch/aggregationsSearch', { goodsNameList, storehouseId: '' })
  expect(entries).toMatchObject([
    { goodsName: '橡皮锤', list: [] },
    { goodsName: '', list: [] },
    { goodsName: 'GJ001', list: [{ goodsName: '羊角锤', costPrice: '******' }] },
  ])
})

test('a new goods is found at once, and only in its own account book', async () => {
  const shop = createBusiness()
  const countMatches = async (business = shop) => {
    const request = { goodsNameList: ['羊角锤'], storehouseId: '' }
    const [{ list }] = (await business.ask('POST /elasticsearch/aggregationsSearch', request)) as { list: unknown[] }[]
    return list.length
  }
  shop.addGoods('橡皮锤', { goodsWarnings: [] })
  expect(await countMatches()).toBe(0)
  shop.addGoods('羊角锤', { goodsWarnings: [] })
  expect(await countMatches()).toBe(1)
  expect(await countMatches(createBusiness())).toBe(0)
})

test.each([
  ['POST /gptAnalysis/textAnalysis', { param: '' }, '没有识别到商品和数量'],
  ['GET /gptAnalysis/qwenvlAnalysis', { imageUrl: 'http://127.0.0.1/a.png' }, '图片不存在'],
  ['GET /gptAnalysis/qwenvlAnalysis', { imageUrl: '/api/files/../stockbook.db' }, '图片不存在'],
  ['POST /oauth/2.0/token', {}, '还没有设置语音识别'],
  ['POST /pro_api', { format: 'wav' }, '还没有设置语音识别'],
])('%s with %j is refused', (request, data, message) =>
  expect(createBusiness().ask(request, data)).rejects.toThrow(message),
)

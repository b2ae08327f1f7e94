import { beforeAll, expect, test } from 'vitest'
import { costData } from './access/books'
import { allPermissions } from '@rules/menus'
import { operations } from './access/operations'
import { routes } from './app'
import { readCostedLine } from './bills/stockBills'
import { otherTypes } from './records/otherTypes'
import { bill, createBusiness, line } from './testing'

/** What holds for every request that reads a book, whoever has added it. */

const readings = routes
  .filter(({ route }) => route.access === 'book')
  .map(({ methods: [method], path }) => `${method} ${path}`)
  .filter((request) => /(query|(?<!ac)count|list|get|sum|detail|order|stat|store|analy)[^/]*$/i.test(request))
  .filter((request) => !/\/(add|edit|del|batch|update|change|stop|set|qwenvl)[^/]*$/.test(request))

/** No other figure of the book looks like the cost, or like the profit on a sale. */
const [cost, price] = [7777.77, 9000]
const secret = /7777\.|1222\.2/

/** What is owed to a supplier is shown to who pays him, and the sums of other income and expenses hold finds and losses. */
const ofWholeSums = /countPay|PayAndCollection|operat\w+statements?\//i

let shop: ReturnType<typeof createBusiness>
let questions: object[]

beforeAll(() => {
  shop = createBusiness()
  const [goodsId, partner] = [shop.addGoods('钉子', { goodsWarnings: [] }), shop.addPartner('厂家')]
  const priced = (side: 'in' | 'out' | 'none', at = cost) => [line(goodsId, 1, at, { side })]
  const costed = (side: 'in' | 'out') => [readCostedLine({ goodsId, number: 1, unitId: '1', costPrice: cost }, side)]
  const written: [kind: number, own: object][] = [
    [1, { lines: priced('none') }],
    [2, { lines: [line(goodsId, 10, cost, { side: 'in' })] }],
    [3, { lines: priced('out') }],
    [6, { lines: priced('out', price) }],
    [10, { lines: costed('out') }],
    [11, { lines: costed('in') }],
    [12, { lines: costed('out'), hmxOutStorehouseId: '1', hmxStorehouseId: '2', commitType: '1' }],
    [25, { lines: priced('in'), typeId: otherTypes.add({ description: '赠送', type: 1 }).id }],
    [26, { lines: priced('out', price), typeId: otherTypes.add({ description: '样品', type: 2 }).id }],
    [38, { lines: priced('out') }],
    [39, { lines: priced('in') }],
    [40, { lines: priced('in') }],
  ]
  const subjects = { goodsId, hmxGoodsId: goodsId, companyId: partner, beginTime: '2026-01-01', endTime: '2026-12-31' }
  questions = written.map(([kind, own]) => {
    const { id } = shop.command(shop.save(kind, bill(partner, [], own)).id, 5)
    return { ...subjects, id, orderId: id, orderType: kind, billType: kind }
  })
  questions.push({ beginTime: '2026-01-01', endTime: '2026-12-31' })
})

async function telling({ send }: Pick<typeof shop, 'send'>) {
  const found = new Set<string>()
  for (const request of readings)
    for (const question of questions) if (secret.test(JSON.stringify(await send(request, question)))) found.add(request)
  return [...found].filter((request) => !ofWholeSums.test(request))
}

test('who has every right but the sight of costs reads no cost and no profit, and reading is not logged', async () => {
  const clerk = shop.hire({ ...allPermissions, [costData]: [] })
  const logged = operations.ids({})
  expect((await telling(shop)).join()).toMatch(/getBuyOrderById.*salesMarginDetailList/)
  expect(await telling(clerk)).toEqual([])
  expect(operations.ids({})).toEqual(logged)
}, 120_000)

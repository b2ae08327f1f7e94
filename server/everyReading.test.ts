/*
 * Sends every reading request to a small business whose amounts are easy to recognize, and checks
 * which users can learn them. `business` builds the bills and the queries that name them, and
 * `requestsWithCosts` searches the replies for a pattern. The last test compares the replies of
 * two businesses that differ only in one cost. Each test also shows that the owner does get the
 * numbers, since an empty result would otherwise prove nothing.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { costData } from './access/books'
import { allPermissions } from '@rules/menus'
import { operations } from './access/operations'
import { readCostedLine } from './bills/stock/stockBills'
import { postOpening } from './ledger/postings'
import { toUnits } from './ledger/units'
import { carriers } from './records/carriers'
import { otherTypes } from './records/otherTypes'
import { bill, createBusiness, line, readRequests } from './testing'

/** Tests that apply to every request that reads an account book, including future ones. */

/** The cost and the profit (1222.23) of each goods sold. No other number in the account book looks like them. */
const [cost, price] = [7777.77, 9000]
/**
 * The profit is 9000 − 7777.77 = 1222.23. The pattern leaves out the last digits, so that amounts
 * rounded to one decimal are found, too.
 */
const secret = /7777\.|1222\.2/

/**
 * Requests whose totals may contain costs: payables, for those who pay suppliers, and the totals of other income and
 * expenses, which include stock losses and overflows.
 */
const hasAllowedTotals = /countPay|PayAndCollection|operat\w+statements?\//i

type Shop = ReturnType<typeof createBusiness>

beforeEach(() => {
  // Only the date is faked, and it stands still, so two businesses made one after the other get
  // the same times. Timers stay real.
  vi.useFakeTimers({ toFake: ['Date'] })
  return () => vi.useRealTimers()
})

/** A business with audited bills of many kinds, and queries that name each of them. */
function business(openingCost = cost): { shop: Shop; queries: object[] } {
  const shop = createBusiness()
  const [goodsId, partner] = [shop.addGoods('钉子', { goodsWarnings: [] }), shop.addPartner('厂家')]
  postOpening('2026-01-01', {
    moves: [{ line: '', goods: goodsId, storehouse: '1', number: toUnits(1), value: toUnits(openingCost) }],
  })
  const tradeLines = (side: 'in' | 'out' | 'none', at = cost) => [line(goodsId, 1, at, { side })]
  const stockLines = (side: 'in' | 'out') => [
    readCostedLine({ goodsId, number: 1, unitId: '1', costPrice: cost }, side),
  ]
  const carrier = carriers.add({ expressName: '快运', expressStatus: '0' } as never).id
  const logistics = { hmxExpressId: carrier, expressNumber: '1', expressPayPrice: 0, expressPrice: 5, accounts: [] }
  // The order matters: the opening stock of one piece and the ten of kind 2 come first, so that
  // the later lines that take out one each find stock.
  const billsToSave: [kind: number, fields: object][] = [
    [1, { lines: tradeLines('none') }],
    [2, { lines: [line(goodsId, 10, cost, { side: 'in' })], logistics }],
    [3, { lines: tradeLines('out') }],
    [6, { lines: tradeLines('out', price) }],
    [10, { lines: stockLines('out') }],
    [11, { lines: stockLines('in') }],
    [12, { lines: stockLines('out'), hmxOutStorehouseId: '1', hmxStorehouseId: '2', commitType: '1' }],
    [25, { lines: tradeLines('in'), typeId: otherTypes.add({ description: '赠送', type: 1 }).id }],
    [26, { lines: tradeLines('out', price), typeId: otherTypes.add({ description: '样品', type: 2 }).id }],
    [38, { lines: tradeLines('out') }],
    [39, { lines: tradeLines('in') }],
    [40, { lines: tradeLines('in') }],
  ]
  // The same id stands under several names, so that one query fits requests that read different
  // fields.
  const commonFields = {
    goodsId,
    hmxGoodsId: goodsId,
    companyId: partner,
    hmxCompanyId: partner,
    beginTime: '2026-01-01',
    endTime: '2026-12-31',
  }
  const queries: object[] = billsToSave.map(([kind, fields]) => {
    const { id } = shop.command(shop.save(kind, bill(partner, [], fields)).id, 5)
    return { ...commonFields, id, orderId: id, orderType: kind, billType: kind }
  })
  return { shop, queries: [...queries, { beginTime: '2026-01-01', endTime: '2026-12-31' }] }
}

const hireWithoutCosts = (shop: Shop) => shop.hire({ ...allPermissions, [costData]: [] })

/**
 * Searches the whole reply as text, so a number is found whatever field holds it. The twelve bills
 * make 13 queries together with the one that has only dates.
 */
async function requestsWithCosts({ send }: Pick<Shop, 'send'>, queries: object[], searched = secret) {
  const found = new Set<string>()
  for (const request of readRequests)
    for (const query of queries) if (searched.test(JSON.stringify(await send(request, query)))) found.add(request)
  return [...found].filter((request) => !hasAllowedTotals.test(request))
}

test('a user without permission for costs reads no cost or profit anywhere, and reading is not logged', async () => {
  const { shop, queries } = business()
  const clerk = hireWithoutCosts(shop)
  const logged = operations.ids({})
  expect((await requestsWithCosts(shop, queries)).join()).toMatch(/getBuyOrderById.*salesMarginDetailList/)
  expect(await requestsWithCosts(clerk, queries)).toEqual([])
  expect(operations.ids({})).toEqual(logged)
}, 120_000)

test('who only counts the stock reads nowhere at which price something was sold', async () => {
  const { shop, queries } = business()
  const soldAt = RegExp(`\\b${price}\\b`)
  expect((await requestsWithCosts(shop, queries, soldAt)).join()).toMatch(/getAppPriorityConfValById/)
  // This user may see costs, so 7777.77 in a reply is no failure here. Only the price of 9000 is
  // searched for.
  const counter = shop.hire({ 盘点单: allPermissions.盘点单, [costData]: ['view'] })
  expect(await requestsWithCosts(counter, queries, soldAt)).toEqual([])
}, 120_000)

test('what the opening stock has cost changes no reply to a user without permission for costs, not even a sum', async () => {
  async function replies(openingCost: number, phoneIn: (shop: Shop) => Pick<Shop, 'send'>, requests: string[]) {
    const { shop, queries } = business(openingCost)
    const { send } = phoneIn(shop)
    const found = requests.map(async (request) =>
      JSON.stringify(await Promise.all(queries.map((one) => send(request, one)))),
    )
    return Promise.all(found)
  }
  async function revealing(phoneIn: (shop: Shop) => Pick<Shop, 'send'>, requests: string[]) {
    // The second business is made only after all replies of the first have come. Both are built
    // alike except for the opening cost, so a reply that differs depends on it.
    const [one, other] = [await replies(5000, phoneIn, requests), await replies(6000, phoneIn, requests)]
    return requests.filter((_, index) => one[index] !== other[index])
  }
  const withProfits = readRequests.filter((request) => /salesMarginDetailList|customercreation/.test(request))
  expect(await revealing((shop) => shop, withProfits)).toEqual(withProfits)
  expect(await revealing(hireWithoutCosts, readRequests)).toEqual([])
}, 120_000)

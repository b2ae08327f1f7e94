/*
 * Checks that long work leaves the server responsive. The first two tests send requests to a real
 * server, one with slow corrections and one with very large bodies. The others call the time limit
 * and the handover to another thread directly in the test process.
 */
import { expect, test } from 'vitest'
import { addBusyGoods } from '../e2e/busyGoods'
import { longestWait } from '../e2e/bench/result'
import { connect } from '../e2e/client'
import { Server } from '../e2e/server'
import { enterBook, openDatabase } from './core/database'
import { moveLongWorkTo, withinLimit } from './core/longWork'
import { createBusiness } from './testing'

test('while a request takes long, others are answered, and changes to its account book wait for it', async ({
  onTestFinished,
}) => {
  const server = await Server.create()
  onTestFinished(() => server.remove())
  const owner = await connect(server)
  openDatabase(server.dataFolder)
  enterBook(owner.accountBookId)
  const { unaudit, audit, costOfSales } = await addBusyGoods(owner, 15, 10_000)

  for (const [correct, cost] of [
    [unaudit, 2],
    [audit, 3],
  ] as const) {
    // The correction and the new partner are started without awaiting them, so that both are under
    // way while the list is requested again and again.
    const start = performance.now()
    const correction = correct()
    const partner = owner.call('POST', '/hmxCompany/hmxCompany/add', { companyName: `厂家${cost}` })
    const wait = await longestWait(correction, () => owner.call('GET', '/hmxCompany/hmxCompany/listNoPage'))
    // If the correction blocked the server, a single list request would wait for nearly all of the
    // elapsed time, not for less than half.
    expect(wait).toBeLessThan((performance.now() - start) / 2)
    expect(costOfSales()).toBe(cost)
    // The change that had to wait is carried out in the end, not dropped.
    expect(await owner.call('GET', '/hmxCompany/hmxCompany/queryById', { id: await partner })).toMatchObject({
      companyName: `厂家${cost}`,
    })
  }
}, 60_000)

test('a very large request is answered, whether it changes an account book, creates one or only reads', async ({
  onTestFinished,
}) => {
  const server = await Server.create()
  onTestFinished(() => server.remove())
  const { call } = await connect(server)
  const large = { unknownField: 'x'.repeat(1_200_000) }
  const id = await call('POST', '/hmxCompany/hmxCompany/add', { companyName: '厂家', ...large })
  expect(await call('GET', '/hmxCompany/hmxCompany/queryById', { id })).toMatchObject({ companyName: '厂家' })
  const book = await call('POST', '/accountbookinfo/hmxAccountBook/add', { companyName: '新账套', ...large })
  expect(book).toMatchObject({ companyName: '新账套' })
  expect(await call('POST', '/elasticsearchOrder/queryByOrder', large)).toHaveProperty('records')
}, 60_000)

test('even a regular expression that would never end is broken off', () => {
  // The nested repetition can split 100 letters in 2^99 ways, and the final b makes each of them
  // fail.
  const search = () => /^(?:a+)+$/.test(`${'a'.repeat(100)}b`)
  expect(() => withinLimit(search, '内容太多')).toThrow('内容太多')
  expect(withinLimit(() => 1, '内容太多')).toBe(1)
})

test.each([
  ['POST /gptAnalysis/textAnalysis', { param: '灯泡2个' }],
  ['POST /elasticsearch/aggregationsSearch', { goodsNameList: ['灯泡'] }],
])('%s is answered in another thread', async (request, data) => {
  const body = new TextEncoder().encode('{"success":true,"result":"answered there"}')
  moveLongWorkTo(async () => ({ status: 200, headers: {}, body }))
  expect(await createBusiness().ask(request, data)).toBe('answered there')
})

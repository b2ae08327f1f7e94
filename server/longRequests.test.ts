import { expect, test } from 'vitest'
import { addBusyGoods } from '../e2e/busyGoods'
import { connect } from '../e2e/client'
import { Server } from '../e2e/server'
import { enterBook, openDatabase } from './core/database'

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
    const start = performance.now()
    let [isDone, longestWait] = [false, 0]
    const correction = correct().finally(() => (isDone = true))
    const partner = owner.call('POST', '/hmxCompany/hmxCompany/add', { companyName: `厂家${cost}` })
    while (!isDone) {
      const sent = performance.now()
      await owner.call('GET', '/hmxCompany/hmxCompany/listNoPage')
      longestWait = Math.max(longestWait, performance.now() - sent)
    }
    await correction
    expect(longestWait).toBeLessThan((performance.now() - start) / 2)
    expect(costOfSales()).toBe(cost)
    expect(await owner.call('GET', '/hmxCompany/hmxCompany/queryById', { id: await partner })).toMatchObject({
      companyName: `厂家${cost}`,
    })
  }
}, 60_000)

/*
 * Measures how the server answers when the large business is behind it. One bench records the API
 * requests that the home page sends on a reload and replays them with `fetch`, so 50 phones need
 * no 50 browsers. The other asks for the partner list right after a write to one partner.
 */
import { randomUUID } from 'node:crypto'
import { sql } from '../../server/core/database'
import { test } from './largeBusiness'
import { measureMedian, recordResult, timeOf } from './result'

test('50 phones open the home page together', async ({ owner: _, phone, task }) => {
  const { page } = phone
  await phone.signIn()
  await phone.settles()
  const sent: [address: string, request: RequestInit][] = []
  page.on('request', (request) => {
    if (request.url().includes('/api/'))
      sent.push([request.url(), { method: request.method(), headers: request.headers(), body: request.postData() }])
  })
  await Promise.all([page.waitForResponse(/listNoPage/), page.reload()])
  await phone.settles()

  const open = () =>
    Promise.all(
      sent.map(async ([address, request]) => {
        // Gives every replay an id of its own instead of the recorded one.
        const headers = { ...(request.headers as object), 'X-Request-Id': randomUUID() }
        return (await fetch(address, { ...request, headers })).arrayBuffer()
      }),
    )
  const time = await measureMedian(5, () => timeOf(() => Promise.all(Array.from({ length: 50 }, open))))
  recordResult(task, time, 1000, 'ms', `${sent.length} requests each`)
})

test('the list of 2,000 partners, after one of them was changed', async ({ owner, task }) => {
  const time = await measureMedian(15, () => {
    // The document is set to itself, so the row is written before each request while its data stay
    // the same.
    sql('UPDATE partner SET doc = doc WHERE id = 1').run()
    return timeOf(() => owner.call('GET', '/hmxCompany/hmxCompany/listNoPage'))
  })
  recordResult(task, time, 50, 'ms')
})

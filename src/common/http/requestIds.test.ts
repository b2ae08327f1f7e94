import { expect, test, vi } from 'vitest'
import { navigateTo } from '@/platform/stack'
import { identify, type Outcome } from './requestIds'

/** Sends requests one after the other, some seconds apart. Returns a number for each id, counted from 0. */
function idsOf(...requests: [content: unknown, outcome?: Outcome][]): number[] {
  vi.useFakeTimers({ now: new Date('2026-05-01 10:59:58') })
  const ids = requests.map(([content, outcome = 'unknown']) => {
    const { id, ended } = identify('POST /add', JSON.stringify(content))
    vi.advanceTimersByTime(11_000)
    ended(outcome)
    return id
  })
  vi.useRealTimers()
  identify('POST /add').ended('done')
  return ids.map((id) => ids.indexOf(id))
}

test('a request without a reply keeps its id when it is sent again', () => {
  const [hardware, tools] = [{ name: '五金' }, { name: '工具' }]
  expect(idsOf([hardware], [hardware])).toEqual([0, 0])
  expect(idsOf([hardware, 'done'], [hardware])).toEqual([0, 1])
  expect(idsOf([hardware, 'refused'], [hardware])).toEqual([0, 1])
  expect(idsOf([hardware], [tools, 'refused'], [hardware])).toEqual([0, 1, 0])
})

test('what is set back to an earlier value is a new change', () => {
  const [low, high] = [{ price: 100 }, { price: 200 }]
  expect(idsOf([low], [high], [low])).toEqual([0, 1, 2])
  expect(idsOf([low], [high, 'done'], [low])).toEqual([0, 1, 2])
})

test('requests that were sent together keep their ids', () => {
  const sendBoth = () => ['red', 'blue'].map((name) => identify('POST /color', name))
  const first = sendBoth()
  first.forEach(({ ended }) => ended('unknown'))
  const again = sendBoth()
  again.forEach(({ ended }) => ended('done'))
  expect(again.map(({ id }) => id)).toEqual(first.map(({ id }) => id))
})

test('a request that is sent twice while its reply is still to come keeps its id', () => {
  const send = (name: string) => identify('POST /category', name)
  const [tools, again] = [send('tools'), send('tools')]
  expect(again.id).toBe(tools.id)
  expect([send('paint'), send('tools')].map(({ id }) => id)).not.toContain(tools.id)
  // One of the two replies is enough: what is entered afterwards is new.
  for (const outcomes of [['done', 'unknown'] as const, ['unknown', 'done'] as const]) {
    const name = outcomes.join()
    const sent = [send(name), send(name)]
    sent.forEach(({ ended }, index) => ended(outcomes[index]))
    expect(send(name).id).not.toBe(sent[0].id)
  }
})

test('the time of sending makes no difference, but any other time does', () => {
  const at = (time: string, entered = '') => ({ time, stamp: new Date(time).getTime(), entered })
  expect(idsOf([at('2026-05-01 10:59:58')], [at('2026-05-01 11:00:09')])).toEqual([0, 0])
  expect(idsOf([at('2026-05-01 08:00:00')], [at('2026-05-01 09:00:00')])).toEqual([0, 1])
  const entered = '2026-05-01 10:59:56'
  expect(idsOf([at('2026-05-01 10:59:58', entered)], [at('2026-05-01 11:00:09', entered)])).toEqual([0, 0])
})

test('the same request from another page is a new one', () => {
  const { id, ended } = identify('POST /add')
  ended('unknown')
  navigateTo('pages/wode/setting')
  expect(identify('POST /add').id).not.toBe(id)
})

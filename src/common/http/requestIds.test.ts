/*
 * Checks when a repeated change gets the id of its earlier attempt and when it gets a new one.
 * Unanswered changes are kept at module level and outlast a test, so the tests use different
 * addresses or settle what they sent. Ids are random and are therefore compared only with each
 * other.
 */
import { expect, test } from 'vitest'
import { navigateTo } from '@/platform/stack'
import { identify } from './requestIds'

/** Sends requests one after the other. Returns a number for each id, counted from 0. */
function idsOf(...requests: [content: string, isAnswered?: boolean][]): number[] {
  const ids = requests.map(([content, isAnswered = false]) => {
    const { id, ended } = identify('POST /add', content)
    ended(isAnswered)
    return id
  })
  // Other content for the same address drops the entries that are left, and the answer removes
  // this one too, so the next call starts empty.
  identify('POST /add').ended(true)
  // Gives the position of the first equal id, so a, a, b would become 0, 0, 2.
  return ids.map((id) => ids.indexOf(id))
}

test('a request without a reply keeps its id when it is sent again', () => {
  expect(idsOf(['tools'], ['tools'], ['tools'])).toEqual([0, 0, 0])
  expect(idsOf(['tools', true], ['tools'])).toEqual([0, 1])
})

test('what is set back to an earlier value is a new change', () => {
  expect(idsOf(['100'], ['200'], ['100'])).toEqual([0, 1, 2])
  expect(idsOf(['100'], ['200', true], ['100'])).toEqual([0, 1, 2])
})

test('requests that were sent together keep their ids', () => {
  const sendBoth = () => ['red', 'blue'].map((name) => identify('POST /color', name))
  const first = sendBoth()
  // Sending blue has dropped red; ended(false) puts red back, so the second round finds both.
  first.forEach(({ ended }) => ended(false))
  const again = sendBoth()
  again.forEach(({ ended }) => ended(true))
  expect(again.map(({ id }) => id)).toEqual(first.map(({ id }) => id))
})

test('a request that is sent twice while its reply is still to come keeps its id', () => {
  const send = (name: string) => identify('POST /category', name)
  const [tools, again] = [send('tools'), send('tools')]
  expect(again.id).toBe(tools.id)
  expect([send('paint'), send('tools')].map(({ id }) => id)).not.toContain(tools.id)
  // One of the two replies is enough: what is entered afterwards is new.
  for (const outcomes of [
    [true, false],
    [false, true],
  ]) {
    const sent = [send('tape'), send('tape')]
    // Both sends share one record whose isAnswered stays true, so a later false does not put it
    // back.
    sent.forEach(({ ended }, index) => ended(outcomes[index]))
    expect(send('tape').id).not.toBe(sent[0].id)
  }
})

test('the same request from another page is a new one', () => {
  const { id, ended } = identify('POST /add')
  ended(false)
  navigateTo('pages/wode/setting')
  expect(identify('POST /add').id).not.toBe(id)
})

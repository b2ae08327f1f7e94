/*
 * Checks the turns, the limit and the recovery of the fair queue.
 */
import { expect, test } from 'vitest'
import { createFairQueue } from './queue'

test('clients take turns, and one who asks for too much at once is refused', async () => {
  const done: string[] = []
  const add = createFairQueue(3)
  const ask = (client: string, name: string) => add(client, async () => done.push(name)).catch((error) => error.message)
  const replies = ['a1', 'a2', 'a3', 'a4', 'b1', 'b2'].map((name) => ask(name[0], name))
  // Replies are the lengths `push` returns: a2 gets 3, after b1. a4 already finds three waiting.
  expect(await Promise.all(replies)).toEqual([1, 3, 5, '服务器正忙，请稍后再试', 2, 4])
  expect(done).toEqual(['a1', 'b1', 'a2', 'b2', 'a3'])
  expect(await ask('a', 'a5')).toBe(6)
})

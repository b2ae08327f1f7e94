import { expect, test, vi } from 'vitest'
import { navigateTo } from '@/platform/stack'
import { identify } from './requestIds'

/** Sends a request without a reply and, some seconds later, another one. Tells whether both have the same id. */
function isSame(first: unknown, second: unknown, isAnswered = false): boolean {
  vi.useFakeTimers({ now: new Date('2026-05-01 10:59:58') })
  const { id, ended } = identify('/add', JSON.stringify(first))
  vi.setSystemTime(new Date('2026-05-01 11:00:09'))
  ended(isAnswered)
  const again = identify('/add', JSON.stringify(second))
  vi.useRealTimers()
  again.ended(true)
  return again.id === id
}

test('a request without a reply keeps its id when it is sent again', () => {
  expect(isSame({ name: '五金' }, { name: '五金' })).toBe(true)
  expect(isSame({ name: '五金' }, { name: '五金' }, true)).toBe(false)
  expect(isSame({ name: '五金' }, { name: '工具' })).toBe(false)
})

test('the time of sending makes no difference, but a time that was chosen does', () => {
  const at = (time: string) => ({ time, stamp: new Date(time).getTime() })
  expect(isSame(at('2026-05-01 10:59:58'), at('2026-05-01 11:00:09'))).toBe(true)
  expect(isSame(at('2026-05-01 08:00:00'), at('2026-05-01 09:00:00'))).toBe(false)
})

test('the same request from another page is a new one', () => {
  const { id, ended } = identify('/add')
  ended(false)
  navigateTo('pages/wode/setting')
  expect(identify('/add').id).not.toBe(id)
})

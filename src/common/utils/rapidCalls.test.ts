/*
 * Checks on fake time which of several calls get through each wrapper.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { debounce, throttle } from './rapidCalls'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

// The calls come at 0, 40, 80 and 200 ms. Throttling rests until 100, and the debounce timer,
// restarted at 80, ends at 180, so the fourth call starts afresh.
test.each([
  ['throttled', (run: (call: number) => void) => throttle(run, 100), [1, 4]],
  ['debounced', (run: (call: number) => void) => debounce(run, 100), [3, 4]],
  ['debounced at once', (run: (call: number) => void) => debounce(run, 100, true), [1, 4]],
])('three quick calls and a late one, %s', (_, wrap, passed) => {
  const run = vi.fn()
  const call = wrap(run)
  for (const [pause, number] of [
    [0, 1],
    [40, 2],
    [40, 3],
    [120, 4],
  ]) {
    vi.advanceTimersByTime(pause)
    call(number)
  }
  vi.runAllTimers()
  expect(run.mock.calls.flat()).toEqual(passed)
})

/*
 * Checks with fake timers that the time a message stays depends on its text, while the callback
 * comes after a fixed delay.
 */
import { toast } from '@/platform/dialogs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { showText } from './toast'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('a message stays until it can be read, but what follows it does not wait longer', () => {
  const next = vi.fn()
  showText('保存成功', next)
  vi.advanceTimersByTime(1100)
  expect(toast.value).toBeUndefined()
  showText('往来单位[宏图装饰工程公司]已在单据中使用，不能删除', next)
  vi.advanceTimersByTime(1100)
  expect(next).toHaveBeenCalledTimes(2)
  // The long message is now 3000 ms old and still visible, though its callback ran within 1100 ms.
  vi.advanceTimersByTime(1900)
  expect(toast.value).toBeDefined()
  vi.advanceTimersByTime(3000)
  expect(toast.value).toBeUndefined()
})

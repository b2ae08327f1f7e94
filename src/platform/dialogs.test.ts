/*
 * Drives the shared loading mask with overlapping work, and checks its text and whether the back
 * key may leave the page; each test must end with an empty mask, since that state belongs to the
 * module.
 */
import { expect, test } from 'vitest'
import { dismissDialog, holdLoading, loading, showToast, stopWaiting, whileReading, withLoading } from './dialogs'

test('the loading mask lasts as long as the work that it covers, whatever toasts say meanwhile', async () => {
  let finish = () => {}
  const saving = withLoading(new Promise<void>((resolve) => (finish = resolve)), '正在保存')
  const release = holdLoading()
  showToast('库存不足')
  release()
  expect(loading.value).toBe('正在保存')
  expect(dismissDialog()).toBe(true)
  finish()
  await saving
  expect(loading.value).toBe('')
})

test('the user can leave while data is only being read, but not while something is saved as well', () => {
  whileReading(new Promise(() => undefined))
  const release = holdLoading()
  expect(dismissDialog()).toBe(true)
  release()
  expect(loading.value).not.toBe('')
  expect(dismissDialog()).toBe(false)
  // The promise never settles, so only this call removes its entry.
  stopWaiting()
  expect(loading.value).toBe('')
})

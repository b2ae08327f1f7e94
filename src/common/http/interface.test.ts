import { loading, mayLeave } from '@/platform/dialogs'
import { storage } from '@/platform/storage'
import { expect, test, vi } from 'vitest'
import { getAction, postAction, reasonOr, SignedOut, withReason } from './interface'

test.each([
  [{ success: false, message: null }, '保存失败'],
  [{ success: false, message: '库存不足' }, '库存不足'],
  [{ code: 500 }, '保存失败'],
  [{ code: 200, message: null }, ''],
  [{ success: true, code: 0, message: '保存成功！' }, '保存成功！'],
])('the reply %o shows the message "%s"', (body, shown) => {
  const { message } = withReason(body as never)
  expect(message && reasonOr(message, '保存失败')).toBe(shown)
  expect(message !== '').toBe(shown !== '')
})

test('a late reply is dropped once the user has gone to another account book', async () => {
  storage.set('account_book_id', '1')
  vi.stubGlobal('fetch', async () => {
    storage.set('account_book_id', '2')
    return Response.json({ success: true, code: 200, message: '', result: [] })
  })
  await expect(getAction('/hmxCompany/hmxCompany/listNoPage')).rejects.toBeInstanceOf(SignedOut)
})

test('the back key works as soon as the reply to a change is there, though the loading mask stays a moment', async () => {
  vi.stubGlobal('fetch', async () => Response.json({ success: true, code: 200, message: '', result: [] }))
  const saving = postAction('/hmxCompany/hmxCompany/appEdit', {}, true)
  expect(mayLeave.value).toBe(false)
  await saving
  expect(loading.value).not.toBe('')
  expect(mayLeave.value).toBe(true)
})

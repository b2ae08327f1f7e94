/*
 * Checks how requests treat refusals without a reason, a change of account book, the loading mask
 * and lost replies. Tests that send a request first replace `fetch` with a stub that plays the
 * server.
 */
import { loading, mayLeave } from '@/platform/dialogs'
import { storage } from '@/platform/storage'
import { delays } from '@/platform/timing'
import { expect, test, vi } from 'vitest'
import { getAction, postAction, reasonOr, request, SignedOut, withReason } from './interface'

test.each([
  [{ success: false, message: null }, '保存失败'],
  [{ success: false, message: '库存不足' }, '库存不足'],
  [{ code: 500 }, '保存失败'],
  [{ code: 200, message: null }, ''],
  [{ success: true, code: 0, message: '保存成功！' }, '保存成功！'],
])('the reply %o shows the message "%s"', (body, shown) => {
  // `{ code: 500 }` counts as refused even without `success`, so the fallback appears. `{ code:
  // 200, message: null }` is no refusal: its message becomes empty, and `&&` passes that on.
  const { message } = withReason(body as never)
  expect(message && reasonOr(message, '保存失败')).toBe(shown)
  expect(message !== '').toBe(shown !== '')
})

test('a late reply is dropped once the user has gone to another account book', async () => {
  storage.set('account_book_id', '1')
  vi.stubGlobal('fetch', async () => {
    // Switches while the request is under way, after `request` has noted the sender, so its later
    // comparison fails.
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

// One attempt plus two repetitions make three, so two losses are made good and three are not. An
// address that does not start with `/` gets a single attempt.
test.each([
  ['our server', undefined, 2, '成功', 3],
  ['our server', undefined, 3, '无法连接服务器，请检查网络', 3],
  ['another server', 'https://other.example', 1, '无法连接服务器，请检查网络', 1],
])('%s (%s): after %i lost replies, the user reads "%s"', async (_, baseUrl, lost, shown, attempts) => {
  delays.repetition = 0
  const sent: (string | null)[] = []
  vi.stubGlobal('fetch', async (_url: string, { headers }: RequestInit) => {
    sent.push(new Headers(headers).get('X-Request-Id'))
    if (sent.length <= lost) throw new TypeError('Failed to fetch')
    return Response.json({ success: true, code: 200, message: '成功', result: null })
  })
  const { message } = await request({ url: '/hmxCompany/hmxCompany/add', baseUrl }).catch((error: Error) => error)
  // A set of size 1 shows that all attempts carried the same id; for the other server it holds
  // just null, since the header is left out.
  expect([message, sent.length, new Set(sent).size]).toEqual([shown, attempts, 1])
})

/*
 * Renders the component to a string, with the file dialog, the toast and `fetch` replaced, and
 * takes its `upload` function from the default slot. `importing` does the whole round and returns
 * what was sent and what the parent received, so each test only compares these two.
 */
import { showText } from '@/common/utils/toast'
import { chooseFile } from '@/platform/files'
import { storage } from '@/platform/storage'
import { afterEach, expect, test, vi } from 'vitest'
import { h } from 'vue'
import { renderToString } from 'vue/server-renderer'
import ImportExport from './vnlc-import-export.vue'

// Vitest moves these calls above the imports, so the component gets the mocks as well.
vi.mock('@/platform/files')
vi.mock('@/common/utils/toast')
// Without the reset, a toast or file from one test would carry over into the next.
afterEach(() => {
  vi.resetAllMocks()
  vi.unstubAllGlobals()
})

async function importing(file: File | undefined, answer?: object) {
  const server = vi.fn(async (_address: string, _request: RequestInit) => Response.json(answer))
  vi.stubGlobal('fetch', server)
  vi.mocked(chooseFile).mockResolvedValue(file)
  storage.set('userToken', 'session')
  storage.set('account_book_id', '7')

  const onImportSuccess = vi.fn()
  let uploading: Promise<void> | undefined
  // The slot starts the upload while it renders and keeps the promise; `void` makes it return
  // nothing to render.
  const controls = ({ upload }: { upload(): Promise<void> }) => void (uploading = upload())
  await renderToString(h(ImportExport, { table: async () => [], onImportSuccess }, { default: controls }))
  // Rendering has finished, so the slot has run and `uploading` is set.
  await uploading
  return { requests: server.mock.calls, received: onImportSuccess.mock.calls.flat() }
}

const file = new File(['名称'], '客户.xlsx')

test('the chosen file is uploaded with the session token, and the parent gets the reply as text', async () => {
  const answer = { success: true, message: '/files/1' }
  const { requests, received } = await importing(file, answer)
  const [[address, { headers, body }]] = requests
  expect(address).toMatch(/\/sys\/common\/upload$/)
  expect(headers).toEqual({ 'X-Access-Token': 'session', 'AccountBook-Id': '7' })
  expect((body as FormData).get('file')).toHaveProperty('name', file.name)
  expect(received).toEqual([JSON.stringify(answer)])
})

test('a refused file shows the reason and emits no success', async () => {
  expect((await importing(file, { success: false, message: '文件太大' })).received).toEqual([])
  expect(showText).toHaveBeenCalledWith('文件太大')
})

test('without a file nothing is sent', async () => {
  expect(await importing(undefined)).toEqual({ requests: [], received: [] })
})

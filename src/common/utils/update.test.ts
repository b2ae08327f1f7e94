/*
 * Runs the update from the server's offer to the installation, with a fake installer, a stubbed
 * fetch and a chosen user agent. A check stops at the question until the test answers the modal,
 * so tests start it without awaiting it, let pending work finish, answer, and only then await it.
 * Progress is kept in storage under keys that start with update_, and the installer's reports
 * drive the rest.
 */
import { updatePackage, versionCode, type UpdatePackage } from '@/platform/device'
import { modal, toast } from '@/platform/dialogs'
import { storage } from '@/platform/storage'
import { beforeEach, expect, test, vi } from 'vitest'
import { checkVersionCode, type Update } from './update'

/**
 * Hoisting runs this before the imports, so the global installer exists when the device module is
 * loaded. The module hands its listener to follow, and holds then reports package states through
 * it.
 */
const device = vi.hoisted(() => {
  let report: (current: UpdatePackage | undefined) => void
  const installer = {
    follow: (listener: typeof report) => void (report = listener),
    holds: (id: string, state: UpdatePackage['state']) => report({ id, state, received: 0, total: 0 }),
    download: vi.fn((_address: string) => {
      installer.holds('7', 'downloading')
      return '7'
    }),
    install: vi.fn(async () => {}),
    remove: vi.fn(() => report(undefined)),
  }
  globalThis.packageInstaller = installer
  return installer
})

const android = 'Mozilla/5.0 (Linux; Android 10)'
const iphone = 'Mozilla/5.0 (iPhone; CPU iPhone OS 17_0 like Mac OS X)'
const link = 'https://updates.test/app.apk'

function published(changes: Partial<Update>) {
  const record = { platform: 1, versionNumber: versionCode + 1, updateContent: '更快', updateLink: link, ...changes }
  vi.stubGlobal('fetch', async () => Response.json({ success: true, result: { records: [record] } }))
}

const stored = () => storage.keys().filter((key) => key.startsWith('update_'))
/**
 * A timer fires only after the promise callbacks that are already queued, so the stubbed replies
 * have been handled by then.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve))

beforeEach(() => {
  vi.clearAllMocks()
  vi.stubGlobal('navigator', { userAgent: android })
  updatePackage.value = undefined
  toast.value = undefined
  published({})
})

test('an accepted update is downloaded, and installed when it is complete', async () => {
  const check = checkVersionCode()
  await settled()
  // This check reaches getVersionCode while the first question is still open and returns there
  // without a second one.
  void checkVersionCode()
  await settled()
  expect(modal.value).toMatchObject({ content: '更快', confirmText: '立即更新', showCancel: true })
  modal.value!.answer(true)
  await check
  expect(modal.value, 'a second return to the foreground asks nothing new').toBeUndefined()
  expect(device.download).toHaveBeenCalledExactlyOnceWith(link)
  expect(storage.get('update_installing_version')).toBe(versionCode + 1)
  expect(storage.get('update_download_id')).toBe('7')

  await checkVersionCode()
  expect(toast.value?.text).toBe('更新包下载中，完成后自动安装')
  expect(device.install).not.toHaveBeenCalled()

  device.install.mockRejectedValueOnce(new Error('wrong signature'))
  // The id must equal the stored update_download_id, or the watcher ignores the report. Here it
  // starts the installation without another check.
  device.holds('7', 'ready')
  await settled()
  expect(device.install).toHaveBeenCalledOnce()
  expect(toast.value?.text).toBe('安装失败，请重试')
  // A failed installation forgets the update, so the next check can offer it again.
  expect(stored()).toEqual([])
})

// A ready package is installed only if the accepted version is above the running one. An equal
// version is already in place, and a missing one counts as 0, so both packages are removed and the
// question is asked afresh.
test.each([
  { accepted: versionCode + 1, outcome: 'installed' },
  { accepted: versionCode, outcome: 'removed' },
  { accepted: undefined, outcome: 'removed' },
])('a package found at the start, accepted as version $accepted, is $outcome', async ({ accepted, outcome }) => {
  storage.set('update_installing_version', accepted)
  // No download with the id 3 was started here, so the watcher leaves it alone and the check
  // decides.
  device.holds('3', 'ready')
  const check = checkVersionCode()
  await settled()
  expect(device.install).toHaveBeenCalledTimes(outcome === 'installed' ? 1 : 0)
  expect(device.remove).toHaveBeenCalledTimes(outcome === 'removed' ? 1 : 0)
  expect(Boolean(modal.value)).toBe(outcome === 'removed')
  // An unanswered question would keep the asking flag set and silence the questions of later
  // tests.
  modal.value?.answer(false)
  await check
})

// An offer that is not newer clears the stored keys. An offer for another platform counts as no
// offer, and the check ends before it clears anything.
test.each([
  { given: { versionNumber: versionCode }, left: [] },
  { given: { platform: 2 }, left: ['update_installing_version'] },
])('nothing is offered for $given', async ({ given, left }) => {
  storage.set('update_installing_version', versionCode)
  published(given)
  await checkVersionCode()
  expect(modal.value).toBeUndefined()
  expect(stored()).toEqual(left)
})

test('the user sees no message if the server does not reply', async () => {
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('offline')))
  await checkVersionCode()
  expect(toast.value).toBeUndefined()
})

test.each([
  ['an iPhone opens the store', iphone, 2, 'https://store.test/app', true],
  ['an iPhone does not run a script address', iphone, 2, 'javascript:alert(1)', false],
  ['a package is downloaded over https only', android, 1, 'http://updates.test/app.apk', false],
])('%s', async (_, userAgent, platform, updateLink, opened) => {
  const open = vi.fn()
  vi.stubGlobal('window', { open })
  vi.stubGlobal('navigator', { userAgent })
  published({ platform, updateLink, isForcedUpdate: 1 })
  const check = checkVersionCode()
  await settled()
  expect(modal.value!.showCancel).toBe(false)
  modal.value!.answer(true)
  await check
  expect(open).toHaveBeenCalledTimes(opened ? 1 : 0)
  expect(Boolean(toast.value)).toBe(!opened)
  expect(device.download).not.toHaveBeenCalled()
  // The accepted version is stored before the address is opened or downloaded, so it remains even
  // when the address is refused. No download key is written without a download id.
  expect(stored()).toEqual(['update_installing_version'])
})

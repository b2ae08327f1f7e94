/*
 * Tests `useSharing` with a real `PagedList` whose replies the test controls, and with a plain
 * list of three bills. The first test follows the chosen ids through several reloads, the second
 * follows `share` up to the question and the page it opens.
 */
import PagedList from '@/components/PagedList.vue'
import { modal } from '@/platform/dialogs'
import { reLaunch, topPage } from '@/platform/stack'
import { delays } from '@/platform/timing'
import { run } from '@/testing/phone'
import { expect, test, vi } from 'vitest'
import { reactive, type Ref } from 'vue'
import { useSharing } from './useSharing'

interface List {
  records: Ref<{ id: string }[]>
  ended: Ref<boolean>
  reload(): Promise<void>
  loadRest(): Promise<void>
}

test('bills stay chosen while a slow line loads the list for another filter, if they are in it again', async () => {
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      disconnect = vi.fn()
    },
  )
  delays.oldRows = 10
  reLaunch('pages/home/home')
  // Each call of `load` puts its own `resolve` here, so a request stays open until the test calls
  // `answer` with the ids.
  let answer = (_ids: string[]) => {}
  const load = async () => {
    const ids = await new Promise<string[]>((resolve) => (answer = resolve))
    return { success: true, result: ids.map((id) => ({ id })) }
  }
  const list = await run<List>(PagedList, { load })
  // `reactive` unwraps the refs, so `shown` has the plain values that `useSharing` reads and still
  // triggers its watcher.
  const shown = reactive({ records: list.records, complete: list.ended, loadRest: list.loadRest })
  const { marked, toggle } = await run<ReturnType<typeof useSharing>>({ setup: () => useSharing(() => shown) })
  answer(['1', '2', '3'])
  await vi.waitFor(() => expect(shown.records).toHaveLength(3))
  // An empty set starts the choosing; undefined would mean that the user is not choosing.
  marked.value = new Set()
  toggle('1')
  toggle('3')

  // The rounds build on each other: '1' is dropped in the second because the reply lacks it, and
  // the last reply leaves nothing chosen.
  for (const [ids, chosen] of [
    [
      ['1', '2', '3', '4'],
      ['1', '3'],
    ],
    [['3', '4'], ['3']],
    [[], []],
  ]) {
    const loading = list.reload()
    await vi.waitFor(() => expect(shown.records).toEqual([]))
    // Lets the watcher run while the list is empty but not complete. If it cleared the choice
    // then, the first round would fail.
    await new Promise((resolve) => setTimeout(resolve))
    answer(ids)
    await loading
    await vi.waitFor(() => expect([...marked.value!]).toEqual(chosen))
  }
})

test('bills of several customers are shared together only after a question', async () => {
  reLaunch('pages/home/home')
  const records = ['永昌维修部', '永昌维修店', '永昌维修店'].map((hmxCompanyId_dictText, index) => ({
    id: String(index),
    hmxCompanyId: hmxCompanyId_dictText,
    hmxCompanyId_dictText,
  }))
  const list = { records, complete: true, loadRest: vi.fn() }
  const { marked, share } = await run<ReturnType<typeof useSharing>>({ setup: () => useSharing(() => list) })
  marked.value = new Set(['0', '1'])
  // Not awaited yet, because `share` only continues after the question is answered.
  const sharing = share({ type: 6 })
  expect(modal.value?.content).toContain('永昌维修部、永昌维修店')
  modal.value!.answer(false)
  await sharing
  expect(topPage.value?.path).toBe('pages/home/home')

  marked.value = new Set(['1', '2'])
  await share({ type: 6 })
  expect(modal.value).toBeUndefined()
  expect(topPage.value).toMatchObject({ path: 'pages/sharingSettings/sharingSettings', params: { billId: '1,2' } })
})

import PagedList from '@/components/PagedList.vue'
import { reLaunch } from '@/platform/stack'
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
  let answer = (_ids: string[]) => {}
  const load = async () => {
    const ids = await new Promise<string[]>((resolve) => (answer = resolve))
    return { success: true, result: ids.map((id) => ({ id })) }
  }
  const list = await run<List>(PagedList, { load })
  const shown = reactive({ records: list.records, complete: list.ended, loadRest: list.loadRest })
  const { marked, toggle } = await run<ReturnType<typeof useSharing>>({ setup: () => useSharing(() => shown) })
  answer(['1', '2', '3'])
  await vi.waitFor(() => expect(shown.records).toHaveLength(3))
  marked.value = new Set()
  toggle('1')
  toggle('3')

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
    await new Promise((resolve) => setTimeout(resolve))
    answer(ids)
    await loading
    await vi.waitFor(() => expect([...marked.value!]).toEqual(chosen))
  }
})

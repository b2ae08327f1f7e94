import { reLaunch } from '@/platform/stack'
import { run } from '@/testing/phone'
import { expect, test, vi } from 'vitest'
import type { Ref } from 'vue'
import PagedList from './PagedList.vue'

interface List {
  records: Ref<{ id: number }[]>
  refresh(): Promise<void>
  loadRest(): Promise<void>
}

test('a list that is read again while somebody else adds a row shows each row once', async () => {
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      disconnect = vi.fn()
    },
  )
  let ids = [9, 8, 7, 6, 5, 4, 3, 2, 1]
  const size = 3
  let whenRead = (_pageNo: number) => {}
  async function load(pageNo: number) {
    whenRead(pageNo)
    const records = ids.slice((pageNo - 1) * size, pageNo * size).map((id) => ({ id }))
    return { success: true, result: { records, total: ids.length, size } }
  }
  reLaunch('pages/home/home')
  const list = await run<List>(PagedList, { load })
  await list.loadRest()
  expect(list.records.value.map(({ id }) => id)).toEqual(ids)

  whenRead = (pageNo) => {
    if (pageNo === 2 && ids.length === 9) ids = [10, ...ids]
  }
  await list.refresh()
  await list.loadRest()
  expect(list.records.value.map(({ id }) => id)).toEqual(ids)
})

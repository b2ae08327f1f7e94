/*
 * Runs the list component against a fake server: `load` cuts pages out of an array that the test
 * changes between two requests. Rows then move across page borders, so a list that merely appended
 * pages would repeat or miss some. The last test instead holds a reply back, to see how long rows
 * of the old filter stay.
 */
import { reLaunch } from '@/platform/stack'
import { delays } from '@/platform/timing'
import { run } from '@/testing/phone'
import { beforeEach, expect, test, vi } from 'vitest'
import type { Ref } from 'vue'
import PagedList from './PagedList.vue'

interface List {
  records: Ref<{ id: number; rowKey?: number }[]>
  ended: Ref<boolean>
  reload(): Promise<void>
  restart(): Promise<void>
  refresh(): Promise<void>
  loadRest(): Promise<void>
}

beforeEach(() => {
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      disconnect = vi.fn()
    },
  )
  reLaunch('pages/home/home')
})

test('a list that is read again while somebody else adds a row shows each row once', async () => {
  let ids = [9, 8, 7, 6, 5, 4, 3, 2, 1]
  const size = 3
  let whenRead = (_pageNo: number) => {}
  async function load(pageNo: number) {
    whenRead(pageNo)
    const records = ids.slice((pageNo - 1) * size, pageNo * size).map((id) => ({ id }))
    return { success: true, result: { records, total: ids.length, size } }
  }
  const list = await run<List>(PagedList, { load })
  await list.loadRest()
  expect(list.records.value.map(({ id }) => id)).toEqual(ids)

  whenRead = (pageNo) => {
    // Page 1 was read as 9, 8, 7. With 10 put in front, page 2 is 7, 6, 5: row 7 comes twice, and
    // 10 is on no page read so far. The check of the length lets this happen only once.
    if (pageNo === 2 && ids.length === 9) ids = [10, ...ids]
  }
  await list.refresh()
  await list.loadRest()
  expect(list.records.value.map(({ id }) => id)).toEqual(ids)
})

test('a list of bills to audit shows each once, also if meanwhile one is added and an old one audited', async () => {
  const size = 3
  let ids = [9, 8, 7, 6, 5, 4, 3, 2, 1]
  async function load(pageNo: number) {
    // One row is added and one removed, so the total stays 9 and does not give the change away.
    if (pageNo === 2 && ids[0] === 9) ids = [10, ...ids.filter((id) => id !== 2)]
    const records = ids.slice((pageNo - 1) * size, pageNo * size).map((id) => ({ id }))
    return { success: true, result: { records, total: ids.length, size } }
  }
  const list = await run<List>(PagedList, { load })
  await list.loadRest()
  expect(list.records.value.map(({ id }) => id)).toEqual(ids)
})

test.each([
  ['one has risen', [8, 1, 2, 3, 4, 5, 6, 7, 9]],
  ['one has risen to the middle, and a new one is at the top', [10, 1, 2, 3, 9, 4, 5, 6, 7, 8]],
  ['one has fallen', [2, 3, 4, 5, 6, 7, 8, 9, 1]],
  ['one has risen and another fallen', [9, 2, 3, 4, 5, 6, 7, 1, 8]],
])('a list that is sorted by amounts shows each row once, also if meanwhile %s', async (_, newOrder) => {
  const size = 2
  let ids = [1, 2, 3, 4, 5, 6, 7, 8, 9]
  const shown: number[][] = []
  async function load(pageNo: number) {
    // Pages 1 to 3 have brought rows 1 to 6 by now. In the case of the fallen row, page 4 then
    // holds 8 and 9, and 7 has slipped onto page 3.
    if (pageNo === 4) ids = newOrder
    if (pageNo === 5) shown.push(list.records.value.map(({ id }) => id))
    // `previousKey` tells which row the server has before this one. In that case it is 7 for row
    // 8, while the last row loaded is 6, which reveals the gap.
    const keys = ids.map((id, index) => ({ id, rowKey: id, previousKey: ids[index - 1] }))
    const records = keys.slice((pageNo - 1) * size, pageNo * size)
    return { success: true, result: { records, total: ids.length, size } }
  }
  const list = await run<List>(PagedList, { load })
  await list.loadRest()
  shown.push(list.records.value.map(({ id }) => id))
  // The rows seen when page 5 is requested must already follow the new order, not just those at
  // the end.
  for (const rows of shown) expect(rows).toEqual(newOrder.slice(0, rows.length))
})

test.each([
  ['the reply is slow', () => {}],
  ['the user pulls the list meanwhile', (list: List) => void list.restart()],
])('the rows of the previous filter do not stay under a new one if %s', async (_, meanwhile) => {
  delays.oldRows = 20
  let answer = () => {}
  const answered = new Promise<void>((resolve) => (answer = resolve))
  let filter = 1
  async function load() {
    const records = [{ id: filter }]
    // Only the new filter waits for `answer`, so the first list loads at once.
    if (filter > 1) await answered
    return { success: true, result: { records, total: 1, size: 3 } }
  }
  const list = await run<List>(PagedList, { load })
  await list.loadRest()
  expect([list.records.value, list.ended.value]).toEqual([[{ id: 1 }], true])

  filter = 2
  const reloading = list.reload()
  meanwhile(list)
  expect(list.records.value).toEqual([{ id: 1 }])
  // 60 ms is well beyond the 20 ms set for `oldRows`, so the old rows must be gone although the
  // reply is still pending.
  await new Promise((resolve) => setTimeout(resolve, 60))
  expect([list.records.value, list.ended.value]).toEqual([[], false])
  answer()
  await reloading
  await list.loadRest()
  expect([list.records.value, list.ended.value]).toEqual([[{ id: 2 }], true])
})

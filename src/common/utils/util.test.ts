import { toast } from '@/platform/dialogs'
import { reLaunch, topPage } from '@/platform/stack'
import { storage } from '@/platform/storage'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import * as util from './util'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const granted = (flags: object) => Object.entries(flags).flatMap(([flag, on]) => (on ? [flag] : []))

test('operation codes grant exactly their flags', () => {
  expect(granted(util.handlePermissions('销售订单'))).toEqual([])
  storage.set('userPermissions', { 销售订单: ['enter', 'cancel'], 采购订单: ['pre-verify'] })
  expect(granted(util.handlePermissions('销售订单'))).toEqual(['XinZeng', 'LuRu', 'ShanChu', 'ZuoFei'])
  expect(granted(util.handlePermissions('采购订单'))).toEqual(['YuShen'])
  expect(granted(util.handlePermissions('盘点单'))).toEqual([])
})

test.each([
  ['账户信息', ['银行账户'], 0, true],
  ['账户信息', ['账户信息'], 1, false],
  ['账套管理', undefined, 0, true],
  ['系统重置', ['系统重置'], 0, false],
  ['系统重置', ['系统重置'], 1, true],
])('%s with the menus %j and leader %i may be opened: %s', (title, menus, isLeader, allowed) => {
  storage.set('menuPermissions', menus)
  storage.set('isLeader', isLeader)
  expect(util.mayOpenApplication(title)).toBe(allowed)
})

test('an application opens only with its permission', () => {
  reLaunch('pages/home/home')
  const warehouses = { title: '仓库信息', path: '/pages/warehouse/warehouse' }
  util.yingyongNavTo(warehouses)
  expect(topPage.value?.path).toBe('pages/home/home')
  expect(toast.value?.text).toBe('没有权限！')
  storage.set('menuPermissions', ['仓库信息'])
  util.yingyongNavTo(warehouses)
  expect(topPage.value?.path).toBe('pages/warehouse/warehouse')
})

test.each([
  ['2024-02-25T12:00', 1, '2024-02-25', '2024-03-02'],
  ['2024-03-02T12:00', 1, '2024-02-25', '2024-03-02'],
  ['2024-02-10T12:00', 2, '2024-02-01', '2024-02-29'],
  ['2024-02-10T12:00', 3, '2024-01-01', '2024-12-31'],
  ['2024-02-10T12:00', 4, '2023-01-01', '2023-12-31'],
  ['2024-05-10T12:00', 5, '2024-03-01', '2024-05-10'],
  ['2024-05-10T12:00', 6, '', ''],
])('on %s preset %i runs from %s to %s', (now, preset, startDate, endDate) => {
  vi.setSystemTime(new Date(now))
  storage.set('account_book_info', { id: '7', enableDate: '2024-03-01' })
  expect(util.getAppointedDate(preset)).toEqual({ startDate, endDate })
})

test.each([
  ['2024-03-05 09:07:00', 'yyyy-MM-dd hh:mm', '2024-03-05 09:07'],
  ['2024-03-05', 'yy年M月d日 h:m:s', '24年3月5日 0:0:0'],
])('%s as %s is %s', (date, pattern, text) => {
  expect(util.formatDate(date, pattern)).toBe(text)
})

test.each([
  ['throttled', (run: (call: number) => void) => util.throttle(run, 100), [1, 4]],
  ['debounced', (run: (call: number) => void) => util.debounce(run, 100), [3, 4]],
  ['debounced at once', (run: (call: number) => void) => util.debounce(run, 100, true), [1, 4]],
])('three quick calls and a late one, %s', (_, wrap, passed) => {
  const run = vi.fn()
  const call = wrap(run)
  for (const [pause, number] of [
    [0, 1],
    [40, 2],
    [40, 3],
    [120, 4],
  ]) {
    vi.advanceTimersByTime(pause)
    call(number)
  }
  vi.runAllTimers()
  expect(run.mock.calls.flat()).toEqual(passed)
})

test('a bill type comes from the dictionary of the server', () => {
  expect(util.getBillTypeByText('销售订单')).toBe(-1)
  storage.set('sysAllDictItems', { document_type: [{ text: '销售订单', value: '5' }] })
  expect(util.getBillTypeByText('销售订单')).toBe('5')
  expect(util.getBillTypeByText('盘点单')).toBe(-1)
})

test.each([
  ['13800000000', true],
  ['1380000000', false],
  ['138000000001', false],
  ['23800000000', false],
])('mobile number %s: %s', (number, valid) => {
  toast.value = undefined
  expect(util.checkPhoneNumber(number)).toBe(valid)
  expect(toast.value).toEqual(valid ? undefined : { text: '请输入正确的手机号' })
})

test('blanks alone are no input', () => {
  expect(['', '  ', undefined, 0, ' a '].map(util.inputValid)).toEqual([false, false, false, false, true])
})

test('a single unit is the basic one, of several it is marked', () => {
  const piece = { id: '1', unit: '个', scale: 1, unitType: '基本单位' }
  const box = { id: '2', unit: '箱', scale: 12 }
  expect([[], [box], [box, piece]].map(util.getBasicUnitId)).toEqual(['', '2', '1'])
  expect(util.getUnitScale([piece, box], '箱')).toBe(12)
  expect(util.getUnitScale([piece, box], '')).toBe('')
})

test('lists become records and records lists', () => {
  const columns = [
    { props: 'a', width: 1 },
    { props: 'b', width: 2 },
  ]
  const record = util.handleArrayToObject(columns, 'props')
  expect(record).toEqual({ a: columns[0], b: columns[1] })
  expect(util.handleObjectToArray(record)).toEqual(columns)
})

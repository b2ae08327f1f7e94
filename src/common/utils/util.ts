import type { AccountBook } from '@/common/utils/session'
import { showToast } from '@/platform/dialogs'
import { navigateTo } from '@/platform/stack'
import { storage } from '@/platform/storage'
import { after, delays } from '@/platform/timing'
import { add0, getMonthEndDate, getMonthStartDate, getTodayDate, GetDateStr, getYear, readDate } from './dateFormatter'

/** Small functions that every page may use. The sign-in page loads them: nothing heavy belongs here. */

export {
  formatDate as formatDateFn,
  formatHMS as getTimeHMS,
  getTodayDate as getCurrentMonthToday,
} from './dateFormatter'

/** Each flag with the operation codes that grant it. */
const grants = {
  XinZeng: ['enter'],
  LuRu: ['enter'],
  XiuGai: ['edit'],
  ShanChu: ['cancel', 'delete'],
  ZuoFei: ['cancel'],
  ShenHe: ['verify'],
  FanShen: ['de-approval'],
  HongChong: ['red-flush'],
  DaYin: ['print'],
  FenXiang: ['share'],
  DaoRu: ['import'],
  DaoChu: ['export'],
  WanCheng: ['complete'],
  ZhongZhi: ['stop'],
  YuShen: ['pre-verify'],
  SunYiDan: ['profitloss'],
  FinalConfirm: ['final-confirm'],
  ChongSuan: ['store-recalcul'],
  XuNiKuCun: ['vir-store-set'],
  ZiDingYiFuZhuHeSuan: ['assist_custom'],
  QiYongWaiBiHeSuan: ['enableForeignCurrency'],
}
export type Permissions = Record<keyof typeof grants, boolean>

/** What the user may do with the bills or records of a menu. */
export function handlePermissions(menu: string): Permissions {
  const codes = storage.get<Record<string, string[]>>('userPermissions')?.[menu] ?? []
  const flags = Object.entries(grants).map(([flag, granting]) => [flag, granting.some((code) => codes.includes(code))])
  return Object.fromEntries(flags)
}

/** Entries whose menu bears another name in the permissions. */
const menuNames: Record<string, string> = {
  价格优先级: '价格优先级设置',
  '开账/反开账': '期初开账/反开账',
  期初账户: '期初账户余额',
  账户信息: '银行账户',
}

export const handlePagePermissions = (menu: string) =>
  (storage.get<string[]>('menuPermissions') ?? []).includes(menuNames[menu] ?? menu)

/** What goods cost, and what shows it: the prices of purchases, and profits. */
export const seesCosts = () => handlePagePermissions('查看商品成本价及经营数据')

const leadersOnly = ['系统重置', '系统恢复']

/** Whether the user is offered an entry of the applications. The way to the other account books is open to everybody. */
export function mayOpenApplication(title: string): boolean {
  if (title === '账套管理') return true
  if (leadersOnly.includes(title) && Number(storage.get('isLeader')) !== 1) return false
  return handlePagePermissions(title)
}

export function yingyongNavTo({ title, path }: { title: string; path: string }): void {
  if (mayOpenApplication(title)) navigateTo(path)
  else showToast('没有权限！', delays.noticeToast)
}

export interface DateRange {
  startDate: string
  endDate: string
}

/** 0 today, 1 this week from Sunday on, 2 this month, 3 this year, 4 last year, 5 since the account book was opened. */
export function getAppointedDate(preset: number): DateRange {
  const today = getTodayDate()
  const weekday = new Date().getDay()
  const ranges = [
    [today, today],
    [GetDateStr(weekday), GetDateStr(weekday - 6)],
    [getMonthStartDate(), getMonthEndDate()],
    [getYear('s'), getYear('e')],
    [getYear('s', -1), getYear('e', -1)],
    [storage.get<AccountBook>('account_book_info')?.enableDate || today, today],
  ]
  const [startDate, endDate] = ranges[preset] ?? ['', '']
  return { startDate, endDate }
}

/** Fills a pattern such as "yyyy-MM-dd hh:mm" from a date text. */
export function formatDate(text: string, pattern: string): string {
  const date = readDate(text)
  const parts: [RegExp, number][] = [
    [/M+/, date.getMonth() + 1],
    [/d+/, date.getDate()],
    [/h+/, date.getHours()],
    [/m+/, date.getMinutes()],
    [/s+/, date.getSeconds()],
  ]
  const withYear = pattern.replace(/y+/, (run) => String(date.getFullYear()).slice(-run.length))
  return parts.reduce(
    (filled, [letters, value]) => filled.replace(letters, (run) => String(run.length > 1 ? add0(value) : value)),
    withYear,
  )
}

/** Passes a call on and drops those that follow it too soon. */
export function throttle<Given extends unknown[]>(action: (...given: Given) => void, wait = delays.throttle) {
  let resting = false
  return function (this: unknown, ...given: Given): void {
    if (resting) return
    resting = true
    after(wait, () => (resting = false))
    action.apply(this, given)
  }
}

/** Of calls in quick succession only one counts: the last, once it is quiet, or the first, at once. */
export function debounce<Given extends unknown[]>(
  action: (...given: Given) => void,
  wait = delays.debounce,
  atOnce = false,
) {
  let timer: ReturnType<typeof after> | undefined
  return function (this: unknown, ...given: Given): void {
    const first = !timer
    clearTimeout(timer)
    timer = after(wait, () => {
      timer = undefined
      if (!atOnce) action.apply(this, given)
    })
    if (atOnce && first) action.apply(this, given)
  }
}

export interface DictItem {
  text: string
  value: string
}

export const getDictItemsByCode = (code: string): DictItem[] =>
  storage.get<Record<string, DictItem[]>>('sysAllDictItems')?.[code] ?? []

/** The number under which the server knows a kind of bill; -1 for a name that it does not know. */
export const getBillTypeByText = (billName: string) =>
  getDictItemsByCode('document_type').find(({ text }) => text === billName)?.value ?? -1

export const showToastNoIcon = (text: string) => showToast(text)

export const inputValid = (value?: string | number | null) => Boolean(value && String(value).replaceAll(' ', ''))

export function checkPhoneNumber(text: string): boolean {
  const valid = /^1\d{10}$/.test(text)
  if (!valid) showToastNoIcon('请输入正确的手机号')
  return valid
}

/** A unit in which goods are counted; `scale` says how many basic units it holds. */
export interface UnitRow {
  id: string
  unit: string
  scale: number | string
  unitType?: string
}

const pickUnit = (rows: UnitRow[] | null | undefined, wanted: (row: UnitRow) => boolean) =>
  rows?.length === 1 ? rows[0] : rows?.find(wanted)

export const getBasicUnitId = (rows?: UnitRow[] | null) =>
  pickUnit(rows, ({ unitType }) => unitType === '基本单位')?.id ?? ''

export const getUnitScale = (rows: UnitRow[] | null | undefined, name: string) =>
  (name && pickUnit(rows, ({ unit }) => unit === name)?.scale) ?? ''

export const cloneObj = <T>(value: T): T => JSON.parse(JSON.stringify(value))

export const handleObjectToArray = <T>(values: T[] | Record<string, T>): T[] =>
  Array.isArray(values) ? values : Object.values(values)

export const handleArrayToObject = <T>(values: T[] | Record<string, T>, key: keyof T): Record<string, T> =>
  Array.isArray(values) ? Object.fromEntries(values.map((value) => [value[key], value])) : values

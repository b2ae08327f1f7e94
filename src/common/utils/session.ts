import { getAction } from '@/common/http/interface'
import { openingStates } from '@rules/openingStates'
import { parameterDefaults, type ParameterEntry, type Parameters } from '@rules/parameters'
import { showToast } from '@/platform/dialogs'
import { storage } from '@/platform/storage'
import { delays } from '@/platform/timing'
import { readDate } from './dateFormatter'

/** The signed-in user, the current account book and its system parameters. */

export interface UserInfo {
  id: string
  username: string
  realname?: string
  phone?: string
}

/** An account book as the server lists and reads it. */
export interface AccountBook {
  id: string
  companyName: string
  enableDate?: string
  avatar?: string
  isLeader?: number
  isAllowLogin?: number
  /** The reason why the account book cannot be used. */
  fault?: string
}

interface DecimalPlaces {
  unitPrice: number
  formatUnitPrice: boolean
  allPrice: number
  formatAllPrice: boolean
  number: number
}

/** The parameters that are stored as the server sends them. All others are flags. */
const textParameters = new Set(['unit_price', 'num', 'price', 'tax_rate', 'vat_rate'])

const places: Record<string, number> = { '0': 0, '0.00': 2, '0.0000': 4, '0.00000000': 8, '0.000000000000': 12 }
export const getFixedlength = (format: unknown) => places[String(format)] ?? 2

/** Stores the system parameters of the account book. Parameters that are not in the list get their default. */
export function setSysConfig(list: ParameterEntry[] = []): void {
  const received = list.map(({ code, value }) => [code, textParameters.has(code) ? value : Number(value) === 1])
  const parameters: Parameters = { ...parameterDefaults, ...Object.fromEntries(received) }
  const { separator } = parameters
  storage.set('sysConfigList', parameters)
  storage.set('toFixedList', {
    unitPrice: getFixedlength(parameters.unit_price),
    formatUnitPrice: separator,
    allPrice: getFixedlength(parameters.price),
    formatAllPrice: separator,
    number: getFixedlength(parameters.num),
  } satisfies DecimalPlaces)
}

export function sysConfig(): Parameters {
  if (!storage.get('sysConfigList')) setSysConfig()
  return storage.get('sysConfigList')!
}

export const getToFixedListData = (): DecimalPlaces =>
  storage.get('toFixedList') ?? { unitPrice: 2, formatUnitPrice: true, allPrice: 2, formatAllPrice: true, number: 2 }

export const getAccountBookId = () => storage.get<string>('account_book_id') ?? ''

/** Reads the record. If the reply is lost, there is none: papers must neither name another business nor an old address. */
async function loadAccountBook(id: string) {
  storage.remove('account_book')
  storage.remove('account_enableDate')
  const { success, message, result } = await getAction<AccountBook>('/accountbookinfo/hmxAccountBook/queryById', { id })
  if (!success) return showToast(message)
  storage.set('account_book', result)
  storage.set('account_enableDate', result.enableDate ?? '')
}

/** Sets the current account book, and loads its record unless that is there. */
export async function setAccountBookId(id: string): Promise<void> {
  const loadedId = storage.get<AccountBook>('account_book')?.id
  if ([getAccountBookId(), loadedId].every((known) => String(known) === String(id))) return
  storage.set('account_book_id', id)
  await loadAccountBook(id)
}

/** Reloads the record of the account book, because opening or reopening it changes the enable date. */
export const refreshAccountBook = () => loadAccountBook(getAccountBookId())

export const setOpenAccountType = (state: unknown) => storage.set('openAccountType', state)

/** Whether the account book has been opened. From then on its opening data is read-only. */
export const isBookOpened = () => Number(storage.get('openAccountType')) === openingStates.opened

export const getUserInfoName = () => {
  const user = storage.get<UserInfo>('userInfo')
  return user?.realname || user?.username || ''
}
export const getUserInfoId = () => storage.get<UserInfo>('userInfo')?.id

/** The fields of a bill that the rules for back-dating (补单) need. */
interface BackDatedBill {
  orderNumber?: string
  isSupplement?: boolean
  isReplacementOrder?: boolean
}

export const mayBackDate = () => Boolean(storage.get<Record<string, string[]>>('userPermissions')?.['补录单据'])

/** Whether the user may switch 补单 on the bill. Shows a message if not. */
export function supplementPermissions(bill: BackDatedBill): boolean {
  const granted = mayBackDate()
  if (granted && !bill.orderNumber) return true
  showToast(granted ? '已生成单据编号，不可修改补单！' : '没有补录单据的权限！', delays.toast)
  return false
}

/** The date of a bill is fixed unless the bill is back-dated and has no number yet. */
export const timeDisabled = (bill: BackDatedBill) => !bill.isSupplement || Boolean(bill.orderNumber)
export const timeDisabledFinance = (bill: BackDatedBill) => !bill.isReplacementOrder || Boolean(bill.orderNumber)

/** Returns a message if a back-dated bill must not have this date, or an empty text. */
export function getSupplementTime(billDate: string): string {
  const enableDate = storage.get<string>('account_enableDate') ?? ''
  if (!(readDate(billDate) < readDate(enableDate))) return ''
  const [year, month, day] = enableDate.slice(0, 10).split('-').map(Number)
  return `补单日期不能超过当前账期时间${year}年${month}月${day}日`
}

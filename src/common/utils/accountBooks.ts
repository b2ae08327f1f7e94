import { getAction, postAction } from '@/common/http/interface'
import { openingStates } from '@rules/opening'
import type { ParameterEntry } from '@rules/parameters'
import { showLoading, hideLoading, showToast } from '@/platform/dialogs'
import { rebuildPages, reLaunch } from '@/platform/stack'
import { storage } from '@/platform/storage'
import { syncAccountPeriodCache } from './dateFormatter'
import { keepPermissions, type PermissionMap } from './permissions'
import { getAccountBookId, setAccountBookId, setOpenAccountType, setSysConfig, type AccountBook } from './session'

/** Entering, switching and leaving account books. */

/** Keeps whether the user holds the book in use. */
export async function getIsLeader(): Promise<number> {
  const { result } = await getAction<number>('/accountbookusing/hmxAccountBookUserUsing/getUserIsLeader', {
    hmxAccountBookId: getAccountBookId(),
    userId: storage.get('userId'),
  })
  storage.set('isLeader', result || 0)
  return result || 0
}

export async function loadParameters(): Promise<void> {
  const { success, result } = await getAction<{ sysConfigList?: ParameterEntry[] | null } | null>(
    '/sysConfig/systemConfig/queryByHmxAccountBookId',
    {},
  )
  if (success) setSysConfig(result?.sysConfigList ?? [])
}

/** Leads to where the opening of the book in use stands; an opened book goes on with the caller's step. */
export async function getOpenAccountFlag(onOpened: () => void): Promise<void> {
  const { success, message, result } = await getAction<{ value: unknown } | null>('/openAccount/getOpenAccountType', {})
  if (!success) return showToast(message)
  const state = Number(result?.value)
  const { entering, opened } = openingStates
  if (state !== entering && state !== opened) return reLaunch('/pages/login/chooseBillWay')
  setOpenAccountType(result!.value)
  if (state === opened) onOpened()
  else reLaunch('/pages/login/billProcess')
}

export async function listAccountBooks(): Promise<AccountBook[] | undefined> {
  const { success, message, result } = await getAction<AccountBook[] | null>(
    `/accountbookinfo/hmxAccountBook/getAccountBookByUserId/${storage.get('userId')}`,
  )
  if (success) return result ?? []
  showToast(message)
}

/** Tells the server which book is in use; it answers with what the user may do there. */
export const useAccountBook = (accountBookId: string) =>
  postAction<PermissionMap>('/accountbookusing/hmxAccountBookUserUsing/updateByUserId', {
    accountBookId,
    userId: storage.get('userId'),
  })

/** Makes another book the one in use, on the server, on the phone and on every open page. */
export async function switchAccountBook(id: string): Promise<boolean> {
  showLoading()
  try {
    const { success, message, result } = await useAccountBook(id)
    if (!success) {
      showToast(message)
      return false
    }
    storage.keepThis()
    takeToken()
    keepPermissions(result)
    storage.remove('WLDW')
    await Promise.all([setAccountBookId(id), getIsLeader(), loadParameters()])
    forgetBookBefore(id)
    rebuildPages()
    return true
  } finally {
    hideLoading()
  }
}

/** What the phone knows of the book in use is read by pages that are built before home is shown again. */
function forgetBookBefore(id: string): void {
  const book = storage.get<AccountBook>('account_book')
  for (const key of ['account_book_info', 'account_book_name', 'current_account_period_start']) storage.remove(key)
  if (book?.id === id) keepBookInUse(book)
}

export function keepBookInUse(book: AccountBook): Promise<void> {
  storage.set('account_book_name', book.companyName)
  storage.set('account_book_info', book)
  return syncAccountPeriodCache()
}

/** The token of a user without a book becomes the token of the session. */
function takeToken(): void {
  const token = storage.get('userToken-temp')
  if (!token) return
  storage.set('userToken', token)
  storage.remove('userToken-temp')
}

/** Ends the session; the sign-in page clears what it left on the phone. */
export async function signOut(): Promise<void> {
  const { success, message } = await getAction('/sys/logout', {})
  if (success) reLaunch('/pages/login/login')
  else showToast(message)
}

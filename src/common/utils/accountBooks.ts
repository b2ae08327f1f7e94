import { getAction, postAction } from '@/common/http/interface'
import { openingStates } from '@rules/openingStates'
import type { ParameterEntry } from '@rules/parameters'
import { holdLoading, showToast } from '@/platform/dialogs'
import { rebuildPages, reLaunch, topPage } from '@/platform/stack'
import { storage } from '@/platform/storage'
import { syncAccountPeriodCache } from './dateFormatter'
import { storePermissions, type PermissionMap } from './permissions'
import {
  getAccountBookId,
  setAccountBookId,
  setOpenAccountType,
  setSysConfig,
  sysConfig,
  type AccountBook,
} from './session'

/** Entering, switching and leaving account books. */

/** Reads and stores whether the user is the owner of the current account book. Undefined if the server refuses. */
export async function getIsLeader(): Promise<number | undefined> {
  const { success, message, result } = await getAction<number>(
    '/accountbookusing/hmxAccountBookUserUsing/getUserIsLeader',
    {
      hmxAccountBookId: getAccountBookId(),
      userId: storage.get('userId'),
    },
  )
  storage.set('isLeader', result || 0)
  if (success) return result || 0
  showToast(message)
}

export async function loadParameters(): Promise<void> {
  const { success, result } = await getAction<{ sysConfigList?: ParameterEntry[] | null } | null>(
    '/sysConfig/systemConfig/queryByHmxAccountBookId',
    {},
  )
  if (success) setSysConfig(result?.sysConfigList ?? [])
}

/** Whether negative stock is allowed now. Another user may have changed that since the phone read the parameters. */
export async function allowsNegativeStock(): Promise<boolean> {
  await loadParameters()
  return sysConfig().allow_negative_inventory
}

let isSwitching = false

/**
 * Opens the page for the next step if the account book is not opened yet. Otherwise calls `onOpened`. Does neither if the
 * user has gone to another page before the reply, since a bill that he has begun there would be lost.
 */
export async function getOpenAccountFlag(onOpened: () => void): Promise<void> {
  const [book, page] = [getAccountBookId(), topPage.value]
  const { success, message, result } = await getAction<{ value: unknown } | null>('/openAccount/getOpenAccountType', {})
  // While an account book is being reset, the reply is late, and the user may have chosen another book meanwhile.
  if (isSwitching || book !== getAccountBookId()) return
  if (!success) return showToast(message)
  const state = Number(result?.value)
  const { entering, opened } = openingStates
  const isChosen = state === entering || state === opened
  if (isChosen) setOpenAccountType(state)
  if (page !== topPage.value) return
  if (state === opened) onOpened()
  else reLaunch(isChosen ? '/pages/login/billProcess' : '/pages/login/chooseBillWay')
}

export async function listAccountBooks(): Promise<AccountBook[] | undefined> {
  const { success, message, result } = await getAction<AccountBook[] | null>(
    `/accountbookinfo/hmxAccountBook/getAccountBookByUserId/${storage.get('userId')}`,
  )
  if (success) return result ?? []
  showToast(message)
}

/** Sets the current account book on the server. The reply contains the permissions of the user in it. */
export const selectAccountBook = (accountBookId: string) =>
  postAction<PermissionMap>('/accountbookusing/hmxAccountBookUserUsing/updateByUserId', {
    accountBookId,
    userId: storage.get('userId'),
  })

/** Switches to another account book, on the server, on the phone and on all open pages. */
export async function switchAccountBook(id: string): Promise<boolean> {
  const release = holdLoading()
  isSwitching = true
  try {
    const { success, message, result } = await selectAccountBook(id)
    if (!success) {
      showToast(message)
      return false
    }
    storage.takeOwnership()
    promoteTemporaryToken()
    storePermissions(result)
    storage.remove('WLDW')
    try {
      await Promise.all([setAccountBookId(id), getIsLeader(), loadParameters()])
    } finally {
      // Also if a reply was lost, since the pages show the previous book. The home page reads again what is missing.
      replacePreviousBook(id)
      rebuildPages()
    }
    return true
  } finally {
    isSwitching = false
    release()
  }
}

/**
 * Puts the stored data of this account book in the place of the previous one at once, because papers and reports may read
 * it before home has listed the account books.
 */
export function replacePreviousBook(id: string): void {
  const book = storage.get<AccountBook>('account_book')
  for (const key of ['account_book_info', 'account_book_name', 'current_account_period_start']) storage.remove(key)
  if (book?.id === id) storeCurrentBook(book)
}

export function storeCurrentBook(book: AccountBook): Promise<void> {
  storage.set('account_book_name', book.companyName)
  storage.set('account_book_info', book)
  return syncAccountPeriodCache()
}

/** Turns the temporary token, which a user without an account book gets, into the token of the session. */
function promoteTemporaryToken(): void {
  const token = storage.get('userToken-temp')
  if (!token) return
  storage.set('userToken', token)
  storage.remove('userToken-temp')
}

/** Ends the session. The sign-in page then clears the stored data. */
export async function signOut(): Promise<void> {
  const { success, message } = await getAction('/sys/logout', {})
  if (success) reLaunch('/pages/login/login')
  else showToast(message)
}

import { showDialog } from '@/platform/dialogs'
import { storage } from '@/platform/storage'

/**
 * New bills that were sent, while their reply is missing: the names of their kinds, by draft key. The server may have stored
 * them. Saving again stores no second one, but who leaves the page or loses it, and enters the bill anew, must know. So
 * they are kept through a restart of the application.
 */
const key = 'unansweredBills'
const unanswered = () => storage.get<Record<string, string>>(key) ?? {}

export const mayBeStored = (draft: string) => draft in unanswered()

export const noteSent = (draft: string, name: string) => storage.set(key, { ...unanswered(), [draft]: name })

export function noteAnswered(draft: string): void {
  const others = Object.entries(unanswered()).filter(([sent]) => sent !== draft)
  if (others.length) storage.set(key, Object.fromEntries(others))
  else storage.remove(key)
}

/** Tells the user after a restart. */
export function tellUnanswered(): void {
  const names = [...new Set(Object.values(unanswered()))]
  storage.remove(key)
  if (names.length)
    showDialog({
      title: '单据可能已经保存',
      content: `上次保存${names.join('、')}时没有收到回复。请先在单据查询中核对，以免重复录入或漏掉审核。`,
    })
}

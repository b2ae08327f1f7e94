import { showDialog } from '@/platform/dialogs'
import { storage } from '@/platform/storage'

/**
 * What the user has ordered for bills while the reply is missing, by their draft keys: "保存销售出库单". The server may have
 * done it or not. Saving again stores no second bill, but who leaves the page or loses it must know: he would enter the bill
 * anew, or take it for audited. So this is kept through a restart of the application.
 */
const key = 'unansweredBills'

/** How to find out whether a bill was stored. 单据查询 lists no settlements, account transfers and stock counts. */
export const whereToLook = '请先在单据查询中核对（结算单、转账单和盘点单请在其页面点“更多”中的“上一单”）'

const unanswered = () => storage.get<Record<string, string>>(key) ?? {}

export const mayBeStored = (draft: string) => draft in unanswered()

/** `command` is what the request does: "保存" or the name of another command. */
export const noteSent = (draft: string, command: string, kind: string) =>
  storage.set(key, { ...unanswered(), [draft]: `${command}${kind}` })

export function noteAnswered(draft: string): void {
  const others = Object.entries(unanswered()).filter(([sent]) => sent !== draft)
  if (others.length) storage.set(key, Object.fromEntries(others))
  else storage.remove(key)
}

/** Tells the user after a restart. */
export function tellUnanswered(): void {
  const commands = [...new Set(Object.values(unanswered()))]
  storage.remove(key)
  if (commands.length)
    showDialog({
      title: '请核对上次的单据',
      content: `上次${commands.join('、')}时没有收到回复。${whereToLook}，以免重复录入或漏掉审核。`,
    })
}

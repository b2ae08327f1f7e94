import type { Permissions } from '@/common/utils/permissions'
import type { Modal } from '@/platform/dialogs'
import type { Params } from '@/platform/stack'
import type { BillKind } from '@rules/bill/kinds'
import type { Bill, Consent } from '@rules/bill/types'
import type { Answer, Refusals } from './confirmations'
import type { BillPrintData } from './printData'
import type { Wire } from './wire'

/** The result of a check that has asked the user, who declined. No message is shown then. */
export const declined = Symbol('declined')
type Verdict = string | typeof declined | false | undefined

/** Returns a message if the bill cannot be sent as it is. */
export type Check<B = Bill> = (bill: B, may: Permissions) => Verdict | Promise<Verdict>

/** A command for a saved bill, such as audit or void. */
export interface Command<B = Bill> {
  /** The code of the command: 5 audit, 10 void, 15 un-audit, 20 red-reverse. */
  code: number
  name: string
  right: keyof Permissions
  checks?: Check<B>[]
  question?: Modal
  /** The action under the path of the kind, with its parameters besides the bill's id. */
  request(consent: Consent): [action: string, params?: Params]
  successMessage: string
  /** The message if the server refuses without a reason. The default is the name of the command with 失败. */
  refused?: string
  /** The changed fields after success, until the bill is read again. Without it, the reply contains the whole bill. */
  becomes?: Partial<B>
  /** Never starts a new bill after this audit, whatever the system parameter says. */
  stays?: boolean
}

/** The actions under the path of the kind. `edit` is the method of the action of that name. */
export interface BillRequests {
  read: string
  edit: 'POST' | 'PUT'
  browse: [action: string, params?: Params | ((shown: Bill) => Params)]
  /** Stores the postscript of a locked bill (with 'saved': of any saved bill). `key` is the parameter for the id. */
  postscript?: [action: string, key: string, from?: 'saved']
}

export const billWords = {
  added: '新增成功！',
  edited: '修改成功！',
  saveFirst: '请先保存！',
  mayNotAudit: '没有审核权限！',
  first: '已经是第一条了',
  last: '已经是最后一条了',
  /** The question before copying; empty for none. */
  copy: '确定要复制当前单据吗？',
  /** The question before copying a stored bill that the user has changed since. */
  copyEdited: '当前单据的修改还未保存，复制后只保留在新单据中，原单据不变。确定要复制吗？',
  copied: '单据复制成功',
  /** The message for a tap on 保存 while a save is running. */
  busy: '',
  /** The message if the server cannot be reached. */
  failed: undefined as ((doing: string) => string) | undefined,
}

/**
 * The bill as last loaded or saved. If `mayBeOutdated` is set, the reply to a later save was lost, so a request must not
 * contain only the changes since then.
 */
export type LastKnown<B> = B & { mayBeOutdated?: boolean }

/** What differs between the kinds of bills. All use the same editor. */
export interface BillDefinition<B extends Bill = Bill> {
  kind: Pick<BillKind, 'name' | 'menu' | 'path'> & Partial<BillKind>
  /** The fields of a new bill, besides those that every bill has. */
  blank(): Omit<B, keyof Bill> & Partial<Pick<Bill, 'date'>>
  /** The fields that get a new value in a copy, besides id, number, status and date. */
  copy?(bill: B): Partial<B>
  read(reply: Wire): B
  /** Writes the save request. `stored` returns the bill as last loaded or saved, for finding changes. */
  write(bill: B, consent: Consent, stored: () => LastKnown<B>): Wire
  requests: BillRequests
  /** The checks before saving. The first message is shown. */
  checks: Check<B>[]
  commands: Partial<Record<'audit' | 'cancel' | 'unaudit' | 'reverse' | 'terminate' | 'complete', Command<B>>>
  words?: Partial<typeof billWords>
  /** The data for printing and sharing, from the bill on the page or from the stored one. */
  printData?(bill: B, stored: () => B): BillPrintData
}

/** A part that joins the editor, such as goods lines or a partner, with the hooks that it needs. */
export interface EditorPart {
  /** False if the bill names a stopped record of this part. */
  usable?(): boolean
  /** Names the stopped record in a message. */
  outOfUse?(): string | undefined
  /** Fields that the part fills in itself. They do not count as changes by the user. */
  derivedFields?: string[]
  /** Resolves when all that the user has already scanned is in the bill. Saving and commands wait for it. */
  arrived?(): Promise<unknown>
  /** Runs before a command. Returns the user's consent, or undefined to cancel the command. */
  before?(command: Pick<Command, 'code' | 'name'>): Promise<Answer> | Answer
  /** Handlers for the server's refusal codes. `command` is missing for a save. Later parts take precedence. */
  refusals?(command?: Pick<Command, 'code' | 'name'>): Refusals
  /** Runs after saving. `added` is true for a new bill. */
  saved?(id: string, added: boolean): void
  afterCommand?(command: Pick<Command, 'code' | 'name'>): void
  /** The page can show only this bill, so none is started after saving or auditing, whatever the parameters say. */
  isOnlyBill?: boolean
  /** Replaces the question before another bill is shown. Returns undefined to ask the standard one. */
  mayLeave?(): Promise<boolean> | undefined
}

import type { Permissions } from '@/common/utils/permissions'
import type { Modal } from '@/platform/dialogs'
import type { Params } from '@/platform/stack'
import type { BillKind } from '@rules/bill/kinds'
import type { Bill, Consent } from '@rules/bill/types'
import type { Answer, Refusals } from './insist'
import type { BillPapers } from './papers'
import type { Wire } from './wire'

/** A check answers so when it has asked the user, and he does not go on. */
export const declined = Symbol('declined')
type Verdict = string | typeof declined | false | undefined

/** Why the bill cannot go to the server as it stands. */
export type Check<B = Bill> = (bill: B, may: Permissions) => Verdict | Promise<Verdict>

/** Something that the server does with a saved bill. */
export interface Command<B = Bill> {
  /** What the parts of an editor know it by: 5 audit, 10 void, 15 un-audit, 20 red-reverse. */
  code: number
  name: string
  right: keyof Permissions
  checks?: Check<B>[]
  question?: Modal
  /** The action under the path of the kind, and what it is told beside the bill's id. */
  request(consent: Consent): [action: string, params?: Params]
  done: string
  /** For a refusal that gives no reason, where the usual words are not wanted. */
  refused?: string
  /** What has changed once it has gone through; without this, the reply is the whole bill. */
  becomes?: Partial<B>
  /** The books have given its lines other values, which the reply does not tell. */
  readsBack?: boolean
  /** Of an audit: no new bill follows it, whatever the account book says. */
  stays?: boolean
}

/** The actions under the path of the kind. */
export interface BillRequests {
  read: string
  edit: 'POST' | 'PUT'
  browse: [action: string, params?: Params | ((shown: Bill) => Params)]
  /** Stores the postscript of a locked bill, or of any that is saved; its id goes under the key. */
  postscript?: [action: string, key: string, from?: 'saved']
}

export const billWords = {
  added: '新增成功！',
  edited: '修改成功！',
  saveFirst: '请先保存！',
  mayNotAudit: '没有审核权限！',
  first: '已经是第一条了',
  last: '已经是最后一条了',
  /** Without this question a bill is copied at once. */
  copy: '确定要复制当前单据吗？',
  copied: '单据复制成功',
  /** For a save while another is under way. */
  busy: '',
  /** For a request that has not reached the server, in the place of its own reason. */
  failed: undefined as ((doing: string) => string) | undefined,
}

/** What a kind of bill tells the editor that every bill has. */
export interface BillDefinition<B extends Bill = Bill> {
  kind: Pick<BillKind, 'name' | 'menu' | 'path'> & Partial<BillKind>
  /** What a new bill has beyond what every bill has. */
  blank(): Omit<B, keyof Bill> & Partial<Pick<Bill, 'date'>>
  /** What a copy does not take as it is, beyond what no bill's copy does. */
  copy?(bill: B): Partial<B>
  read(reply: Wire): B
  /** `stored` is the bill as the server has it, for a request that tells what has changed. */
  write(bill: B, consent: Consent, stored: () => B): Wire
  requests: BillRequests
  /** Before a save, in the order in which the user is told. */
  checks: Check<B>[]
  commands: Partial<Record<'audit' | 'cancel' | 'unaudit' | 'reverse' | 'terminate' | 'complete', Command<B>>>
  words?: Partial<typeof billWords>
  /** Some bills are printed as the page shows them, others as the server has them. */
  papers?(bill: B, stored: () => B): BillPapers
}

/** How a part that not every bill has takes a hand in the work of the editor. */
export interface EditorPart {
  /** Nothing that the part has put into the bill is out of use. */
  usable?(): boolean
  /** What is out of use, in a sentence for the user. */
  outOfUse?(): string | undefined
  /** Fields that the part fills in by itself: they are no change of the user's. */
  told?: string[]
  /** Before a command goes out: what the user accepts for it, or nothing when it shall not go. */
  before?(command: Pick<Command, 'code' | 'name'>): Promise<Answer> | Answer
  /** What it makes of the server's refusals; of a save, when there is no command. Later parts come first. */
  refusals?(command?: Pick<Command, 'code' | 'name'>): Refusals
  /** It was `added` when it has been saved for the first time. */
  saved?(id: string, added: boolean): void
  done?(command: Pick<Command, 'code' | 'name'>): void
  /** Asks in its own way before the bill is left; nothing leaves the question to the editor. */
  mayLeave?(): Promise<boolean> | undefined
}

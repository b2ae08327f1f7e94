import type { Check } from '@/features/bill/definition'
import type { Wire } from '@/features/bill/wire'
import type { BillKind } from '@rules/bill/kinds'
import type { Settlement, WriteOff } from '@rules/bill/settlement'

export interface OpenBill extends WriteOff {
  /** Only the ticked ones are written off. */
  check: boolean
  /** What kind of debt it is, in words. */
  type: string
  handlerName: string
}

/** While it is written, its lines are all that the party has open. */
export type SettlementBill = Settlement<OpenBill>

export type AccountLine = SettlementBill['accounts'][number]

export const ticked = ({ lines }: SettlementBill) => lines.filter(({ check }) => check)

/** What a settlement has of its own. */
export interface SettlementDefinition {
  kind: BillKind
  party: {
    title: string
    companyType: 1 | 2
    /** Where the head of a reply has its name. */
    nameField: 'hmxCompanyId_dictText' | 'hmxExpressId_dictText'
  }
  /** What a new bill starts with. */
  start?: Partial<SettlementBill>

  openBills: {
    /** The action and what it is told; nothing while there is nothing to ask for. */
    request(bill: SettlementBill): [action: string, params: Wire] | undefined
    /** What the user reads of a refusal. */
    refusal?(message: string): string
    /** The chosen line stays chosen when the list is read again. */
    keepsChoice?: boolean
    /** The kind of a debt by the abbreviation in its number; the first that fits counts. */
    kindTexts: Record<string, string>
    /** The kinds of bills that a line leads to. */
    viewed: number[]
  }

  /** After those that every settlement has. */
  checks?: Check<SettlementBill>[]
  /** The fields of the head that are its own, in a request and in a reply. */
  head?(bill: SettlementBill): Wire
  read?(head: Wire): Partial<SettlementBill>
  /** Of a kind that pays in advance: what the head of such a bill has in place of its lines. */
  prepaidHead?: Wire

  words: ReturnType<typeof sectionWords> & ReturnType<typeof messages>
}

export type Way = '收' | '付'

export const sectionWords = (way: Way) => ({
  money: `本次${way}款`,
  accounts: `账户${way}款明细`,
  addRow: way === '收' ? '添加收款账户：' : '添加账户：',
  addButton: '添加帐户',
  dialogAccount: '帐户名称',
  writeOffs: `核销应${way}明细`,
  openAmount: `应${way}金额`,
})

export const messages = (way: Way) => ({
  view: `查看应${way}款`,
  chooseParty: way === '收' ? '请先选择客户!' : '请先选择供应商!',
  noType: `请选择${way}款类型！`,
  nothingOpen: `没有需要核销的应${way}款记录，无法自动分配${way}款!`,
  mayAllocate: `自动分配会覆盖您已录入的本次${way}款金额，是否继续？`,
  allocated: `系统已自动分配应${way}款！`,
  mayRefresh: `刷新明细会覆盖您已录入的本次${way}款金额，是否继续？`,
  nothingTicked: `请先选择核销应${way}明细`,
  unbalanced: `本次${way}款金额合计与账户${way}款明细中的金额合计不一致！`,
})

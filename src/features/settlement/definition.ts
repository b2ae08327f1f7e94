import type { Check } from '@/features/bill/definition'
import type { Wire } from '@/features/bill/wire'
import type { BillKind } from '@rules/bill/kinds'
import type { Settlement, WriteOff } from '@rules/bill/settlement'

export interface OpenBill extends WriteOff {
  /** Only ticked items are settled. */
  check: boolean
  /** The type of the debt as text. */
  type: string
  handlerName: string
}

/** A settlement. Until it is saved, its lines are all open items of the partner or carrier. */
export type SettlementBill = Settlement<OpenBill>

export type AccountLine = SettlementBill['accounts'][number]

export const ticked = ({ lines }: SettlementBill) => lines.filter(({ check }) => check)

/** What differs between the kinds of settlements. */
export interface SettlementDefinition {
  kind: BillKind
  party: {
    title: string
    companyType: 1 | 2
    /** The field with the party's name in a reply. */
    nameField: 'hmxCompanyId_dictText' | 'hmxExpressId_dictText'
  }
  /** Fields of a new settlement. */
  start?: Partial<SettlementBill>

  openBills: {
    /** The request for the open items, or undefined if no party is chosen. */
    request(bill: SettlementBill): [action: string, params: Wire] | undefined
    /** Changes the message of a refusal. */
    refusal?(message: string): string
    /** Keeps the tapped line marked when the list is read again. */
    keepsActiveLine?: boolean
    /** The type texts by the abbreviation in the bill number; the first match counts. */
    kindTexts: Record<string, string>
    /** The kinds of bills that can be opened from a line. */
    viewed: number[]
  }

  /** Further checks before saving. */
  checks?: Check<SettlementBill>[]
  /** Further head fields of a request. */
  head?(bill: SettlementBill): Wire
  read?(head: Wire): Partial<SettlementBill>
  /** Head fields of a prepayment, which has no lines. */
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

import type { Source } from '@/features/bill/callIn'
import type { Check } from '@/features/bill/definition'
import type { Wire } from '@/features/bill/wire'
import type { LineList, StorehouseField } from '@/features/lines/definition'
import type { CostChecked } from '@/features/lines/refusals'
import type { BillKind } from '@rules/bill/kinds'
import type { BillLine, TradeBill } from '@rules/bill/types'

/** The titles of the money rows. */
interface MoneyWords {
  accounts: string
  paid: string
  due: string
  owed: string
  /** What the carrier collects or pays, on bills that can have one. */
  carried?: string
}

/** A kind of bill whose goods can be called into one that buys or sells. */
export interface Callable extends Omit<Source<TradeBill>, 'bring'> {
  contents(reply: Wire): { orderNumber: string; head: Partial<TradeBill>; lines: BillLine[]; rebate?: number }
}

/** What a bill that buys or sells has of its own; the editor does the rest. */
export interface TradeDefinition {
  kind: BillKind
  /** In the order of the page. A bill with a single one takes the default warehouse. */
  storehouses: { field: StorehouseField; title: string }[]
  lists: LineList<TradeBill>[]
  /** On an order: what the day of its delivery is called. */
  dueDate?: string
  money: MoneyWords
  /** After those that every bill has, and the partner and warehouses. */
  checks: Check<TradeBill>[]
  costChecked?: CostChecked
  /** The codes of the refusals that its user only reads, though he may insist on other bills. */
  onlyTold?: number[]
  callIn?: {
    from: Callable[]
    /** What a called line does not take as it is. */
    take?(line: BillLine): Partial<BillLine>
    /** Its menu opens until the bill is both locked and out of use. */
    lenient?: boolean
  }
  /** On an order: the page that lists the bills that carry it out. */
  executionView?: string
  /** When it is shared, the partner can be asked to pay what it comes to. */
  asksToPay?: boolean
  /** The code by which the partner pays stands beside the amount. */
  paymentCode?: boolean
  /** The extension fields of the goods can be changed on its lines. */
  ownGoodsFields?: boolean
}

export const partnerOf = ({ trade }: BillKind) => (trade === 'buys' ? '供应商' : '客户')
export const bidOf = ({ trade }: BillKind) => (trade === 'buys' ? 'purchase' : 'sales')

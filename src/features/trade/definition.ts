import type { Source } from '@/features/bill/callIn'
import type { Check } from '@/features/bill/definition'
import type { Wire } from '@/features/bill/wire'
import type { LineList, StorehouseField } from '@/features/lines/definition'
import type { CostChecked } from '@/features/lines/refusals'
import type { BillKind } from '@rules/bill/kinds'
import type { BillLine, TradeBill } from '@rules/bill/types'

/** The titles of the payment rows. */
interface MoneyWords {
  accounts: string
  paid: string
  due: string
  owed: string
  /** The title for the amount that the carrier collects or pays. */
  carried?: string
}

/** A source for calling in lines (调单) on purchase and sales bills. */
export interface CallInSource extends Omit<Source<TradeBill>, 'bring'> {
  /** Reads the head fields and lines that are copied. */
  contents(reply: Wire): { orderNumber: string; head: Partial<TradeBill>; lines: BillLine[] }
}

/** What differs between purchase and sales bills. All use the same editor. */
export interface TradeDefinition {
  kind: BillKind
  /** The warehouse rows. If there is only one, a new bill gets the default warehouse. */
  storehouses: { field: StorehouseField; title: string }[]
  lists: LineList<TradeBill>[]
  /** The title of the delivery date, on orders. */
  dueDate?: string
  money: MoneyWords
  /** Further checks, after those for the partner and the warehouses. */
  checks: Check<TradeBill>[]
  costChecked?: CostChecked
  /** Refusal codes that the user cannot override on this bill, though he can on others. */
  notOverridable?: number[]
  callIn?: {
    from: CallInSource[]
    /** The fields that get another value in a called-in line. */
    changedFields?(line: BillLine): Partial<BillLine>
    /** 调单 is disabled only when the bill is locked and also names a stopped partner or warehouse. */
    whileLocked?: boolean
  }
  /** The page that lists the bills which execute the order. */
  executionView?: string
  /** A shared bill can ask the partner to pay its amount. */
  asksToPay?: boolean
  /** Shows the payment QR code beside the amount. */
  paymentCode?: boolean
  /** Allows changing the extension fields of the goods on the lines. */
  ownGoodsFields?: boolean
}

export const partnerOf = ({ trade }: BillKind) => (trade === 'buys' ? '供应商' : '客户')
/** The code of the trade direction in the parameter `bid`, which the goods picker and the price tracking read. */
export const bidOf = ({ trade }: BillKind) => (trade === 'buys' ? 'purchase' : 'sales')

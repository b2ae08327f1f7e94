import type { Params } from '@/platform/stack'
import type { BillKind } from '@rules/bill/kinds'
import type { TradeBill, Side } from '@rules/bill/types'

/** A list of goods lines. Most bills have one; an exchange has one for each direction. */
export interface LineList {
  side: Side
  title: string
  /** The key of its column layout. */
  layout: string
  /** Serial numbers are chosen from the warehouse, or come in with the goods. */
  serials?: 'choose' | 'enter'
  /** Goods leave a warehouse: one must be chosen first, and no more leaves than can be used. */
  leaving?: boolean
  /** What the goods picker is told beside the partner, the warehouse and the discount. */
  picker: Params
}

/** Another bill whose lines can be taken over. */
export interface CallIn {
  text: string
  /** The kind of the other bill. */
  type: number
  /** Where the document query finds it. */
  query: { type: number; curIndex: number; title: string }
}

/** The words of the money part, and of the refusals that speak about it. */
export interface MoneyWords {
  accounts: string
  paid: string
  due: string
  owed: string
  carried: string
  /** As the refusals name the money paid now, and the amount of the bill. */
  paidName: string
  dueName: string
}

/** What a bill that buys or sells has of its own; the editor does the rest. */
export interface BillDefinition {
  kind: BillKind
  partner: string
  storehouse: string
  bid: 'sales' | 'purchase'
  lists: LineList[]
  money: MoneyWords
  callIn: CallIn[]
  /** The commands before which goods without a cost are looked for. */
  costChecked: number[]
  /** Where the bill is shown before it is printed. */
  preview: string
}

/** Why the bill cannot be saved as it stands. */
export type Check = (bill: TradeBill) => string | false | undefined

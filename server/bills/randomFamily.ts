import type { BillLine, Side } from '@rules/bill/types'
import type { Ledger } from '../ledger/entries'
import type { Command } from './commands'
import type { Entered } from './family'
import type { AnyBill, StoredBill } from './store'

/** How a family takes part in the test with random bills: with one file in `random/`. */

/** A small business, and the choices that chance makes in it. */
export interface Chance {
  roll(sides: number): number
  pick<T>(choices: readonly T[]): T
  /** In whole cents, above 0 and at most so much. */
  amount(most: number): number
  partner(): string
  carrier(): string
  warehouse(): string
  account(): string
  /** Of any goods in any unit: plain ones, a service, some by colour and size, some by serial number. */
  line(side: Side, warehouse: string): BillLine
  /** So much of a goods as one of these lines would have: its quantity, and which pieces these are. */
  pieces(goodsId: string, side: Side, warehouse: string): Partial<BillLine>
  /** One of the audited bills of a kind. */
  audited<B extends AnyBill>(kind: number): StoredBill<B> | undefined
}

/** What an audited bill should have done, worked out without the code that does it. In yuan and basic units. */
export interface Effects {
  /** Below 0 what leaves; with the value, where the bill gives one. */
  moved?: { line: string; goods: string; storehouse: string; number: number; value?: number }[]
  /** Of partners, carriers and money accounts. */
  balances?: [ledger: Ledger, subject: string, change: number][]
  /** Without the tax. */
  revenue?: number
  /** What it carries out of the lines of orders and plans. */
  executes?: [sourceLine: string, number: number][]
}

export interface RandomFamily<B extends AnyBill = AnyBill> {
  kinds: number[]
  /** The bill may well be refused; nothing, when the business has nothing for one yet. */
  make(kind: number, chance: Chance): Entered<B> | undefined
  effects(bill: StoredBill<B>): Effects
  /** Where they are not audit, void, un-audit and red-reversal. */
  commands?: Command<B>[]
}

import type { BillLine, Side } from '@rules/bill/types'
import type { Ledger } from '../../ledger/entries'
import type { Command } from '../bill/commands'
import type { Entered } from '../bill/family'
import type { AnyBill, StoredBill } from '../bill/store'

/** For the tests with random bills. Each file in `random/` makes the bills of one family and predicts their effects. */

/** Random choices among the records of a small test business. */
export interface RandomChoices {
  roll(sides: number): number
  pick<T>(choices: readonly T[]): T
  /** A random amount above 0 and up to `most`, in whole cents. */
  amount(most: number): number
  partner(): string
  carrier(): string
  warehouse(): string
  account(): string
  /** A line with any goods: it can be a service, or have colours and sizes or serial numbers. */
  line(side: Side, warehouse: string): BillLine
  /** A random quantity of a goods, with its colours and sizes or its serial numbers. */
  pieces(goodsId: string, side: Side, warehouse: string): Partial<BillLine>
  /** A random audited bill of a kind. */
  audited<B extends AnyBill>(kind: number): StoredBill<B> | undefined
}

/**
 * What an audited bill should change in the ledgers, in yuan and basic units. It is computed independently of the code
 * that is tested.
 */
export interface Effects {
  /** Stock movements. Outgoing quantities are negative; `value` is set if the bill determines it. */
  moved?: { line: string; goods: string; storehouse: string; number: number; value?: number }[]
  /** Changes in the balances of partners, carriers and money accounts. */
  balances?: [ledger: Ledger, subject: string, change: number][]
  /** The revenue without tax. */
  revenue?: number
  /** The quantities of order and plan lines that the bill executes. */
  executes?: [sourceLine: string, number: number][]
}

export interface RandomFamily<B extends AnyBill = AnyBill> {
  kinds: number[]
  /** Makes a random bill, which the server may refuse. Undefined if the business has no suitable records. */
  make(kind: number, random: RandomChoices): Entered<B> | undefined
  effects(bill: StoredBill<B>): Effects
  /** Checks what must be true right after an audit. Later bills may change it. */
  checkAudited?(bill: StoredBill<B>): void
  /** The commands to try; by default audit, void, un-audit and red-reverse. */
  commands?: Command<B>[]
}

import type { Bill, Consent } from '@rules/bill/types'
import type { Call } from '../core/api'
import type { Posting } from '../ledger/postings'
import type { AnyBill, Facts, Head, Kept } from './store'

/**
 * Bills that are alike are a family, and a family is one file in `families/`. It says what is its own; saving,
 * numbering, status, rights, holds, the checks of stock and parties, the process log and browsing are the same for all.
 */

/** Who gives a command, what he accepts, and when it happens. */
export interface Occasion {
  call: Call
  consent: Consent
  time: string
}

/** Answers a request under a path, which these kinds of bills share. */
export type Action = (call: Call, kinds: number[]) => unknown

/** What the user enters of a bill; its number, status and creator are the server's. */
export type Entered<B extends Bill> = Omit<B, keyof Bill | 'execution'> & Partial<Bill>

export interface Family<B extends AnyBill = AnyBill> {
  kinds: number[]
  /** By method and name under the path of each kind, as in "GET audit". Most are in `actions.ts`. */
  actions(kind: number): Record<string, Action>

  /** The type that a save names; needed where several kinds share a path. */
  typeSent?(data: Call['data'], kind: number): unknown
  /** Reads a save through descriptions. */
  read(data: Call['data'], kind: number): { bill: Entered<B>; consent?: Consent }
  /** Puts in what the server knows better: names, units, amounts. The lines have their ids by now. */
  workOut?(bill: B & { kind: number }, from: { call: Call; stored?: Kept<B> }): B
  /** What lists and reports ask of the bill. Whom and what it names must exist and be open to the user. */
  facts(bill: B & { kind: number }): Facts

  /** The lines with the prices that only the audit can tell; nothing, when all of them are known. */
  priceAtAudit?(bill: Kept<B>, occasion: Occasion): B['lines'] | undefined
  checkSave?(bill: Kept<B>, occasion: Occasion): void
  checkAudit?(bill: Kept<B>, occasion: Occasion): void
  /** What an audit writes. It is also asked of a saved bill, which holds the goods that it is about to take. */
  posting(bill: Kept<B>): Posting

  /** The head as a page reads it, in a list too. */
  writeHead(head: Head<B>, call: Call): object
  /** The whole bill, as a load, a save and browsing answer it. */
  write(bill: Kept<B>, call: Call): object
}

const known = new Map<number, Family>()

export function defineFamily<B extends AnyBill>(family: Family<B>): Family<B> {
  family.kinds.forEach((kind) => known.set(kind, family as unknown as Family))
  return family
}

export const familyOf = (kind: number): Family => known.get(kind)!

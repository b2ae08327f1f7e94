import type { Bill, Consent } from '@rules/bill/types'
import type { Call } from '../../core/api'
import type { Posting } from '../../ledger/postings'
import type { AnyBill, BillColumns, Head, StoredBill } from './store'

/**
 * A family is a group of similar kinds of bills. Each is defined in one file in the folder of its subject, which holds
 * only what is special about it. All families share saving, numbering, status, rights, reservations, common checks, the process log
 * and browsing.
 */

/** The user who gives a command, what he has consented to, and the time. */
export interface CommandContext {
  call: Call
  consent: Consent
  time: string
}

/** Handles a request. `kinds` are the kinds of bills that share its path. */
export type Action = (call: Call, kinds: number[]) => unknown

/** A bill as the user enters it. The server adds its number, status and creator. */
export type Entered<B extends Bill> = Omit<B, keyof Bill | 'execution'> & Partial<Bill>

export interface Family<B extends AnyBill = AnyBill> {
  kinds: number[]
  /** The request handlers by method and last part of the path, such as "GET audit". Most are in `actions.ts`. */
  actions(kind: number): Record<string, Action>

  /** Reads the bill type from a save request, where several kinds share a path. */
  requestedType?(data: Call['data'], kind: number): unknown
  /** Reads and validates a save request. */
  read(data: Call['data'], kind: number): { bill: Entered<B>; consent?: Consent }
  /** Fills in what the server computes: names, units and amounts. The lines already have their ids. */
  compute?(bill: B & { kind: number }, context: { call: Call; stored?: StoredBill<B> }): B
  /** The columns for lists and reports. The partner, carrier and warehouses in them are checked at save and audit. */
  columns(bill: B & { kind: number }): BillColumns

  /** Completes the lines with what is only known at the audit, such as the usual cost of products. */
  completeAtAudit?(bill: StoredBill<B>, call: Call): B['lines']
  /** Whether the bill may take goods that other saved bills have reserved, since they are missing anyway. */
  takesReserved?(bill: StoredBill<B>): boolean
  checkSave?(bill: StoredBill<B>, context: CommandContext): void
  checkAudit?(bill: StoredBill<B>, context: CommandContext): void
  /** The ids of lines without any known cost. If they come in at 0, the user has to enter one, or accept that. */
  linesWithoutCost?(bill: StoredBill<B>): string[]
  /** The ledger rows that the audit writes. A saved bill reserves the goods that its posting would take. */
  posting(bill: StoredBill<B>): Posting

  /** Converts the head of the bill for a reply. */
  headToReply(head: Head<B>, call: Call): object
  /** Converts the whole bill for a reply. */
  toReply(bill: StoredBill<B>, call: Call): object
}

const familyByKind = new Map<number, Family>()

export function defineFamily<B extends AnyBill>(family: Family<B>): Family<B> {
  family.kinds.forEach((kind) => familyByKind.set(kind, family as unknown as Family))
  return family
}

export const familyOf = (kind: number): Family => familyByKind.get(kind)!

import type { Bill, Consent } from '@rules/bill/types'
import type { Call } from '../core/api'
import type { Posting } from '../ledger/postings'
import type { AnyBill, BillColumns, Head, StoredBill } from './store'

/**
 * A family is a group of similar kinds of bills. Each is defined in one file of `families/`, which holds only what is
 * special about it. All families share saving, numbering, status, rights, reservations, common checks, the process log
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

/** The lines of a bill as its audit completes them. */
export interface AuditedLines<Lines = AnyBill['lines']> {
  lines: Lines
  /**
   * All figures from which the lines were computed. If they are still the same when a bill is un-audited and audited
   * again, the bill keeps its former lines.
   */
  basis: unknown
  /** The ids of goods for which no cost is known. The audit refuses them without the user's consent. */
  withoutCost: string[]
  /** What the audit asks first, since a computed cost may not be what the user expects. */
  doubt?: string
  /** Whether it asks since a computed cost differs much from the usual one. */
  isUnusual?: boolean
  /** Whether later bills will probably show that this cost was wrong. */
  isPreliminary?: boolean
}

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

  /** Computes what is only known at the audit, such as the cost of products. Undefined if there is nothing to compute. */
  completeAtAudit?(bill: StoredBill<B>, call: Call): AuditedLines<B['lines']> | undefined
  /** Whether the bill may take goods that other saved bills have reserved, since they are missing anyway. */
  takesReserved?(bill: StoredBill<B>): boolean
  checkSave?(bill: StoredBill<B>, context: CommandContext): void
  checkAudit?(bill: StoredBill<B>, context: CommandContext): void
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

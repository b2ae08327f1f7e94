import { currentBookId, hasWritten, perTransaction } from './database'

/**
 * What a transaction has done to records and bills. By this the server tells whether an earlier request still holds when
 * the phone sends it again.
 */

/** The most telling kind first: a bill changes other records along with it, and a new record its neighbours. */
const effectKinds = ['newBill', 'bill', 'added', 'changed', 'removed'] as const
type EffectKind = (typeof effectKinds)[number]

export interface Effect {
  /** The account book; empty for the shared database. */
  book: string
  /** The table with the document. */
  table: string
  /** Empty if the document was removed. */
  id: string
  /** Whether it is enough that the document still exists. */
  isNew: boolean
}

/** A request that changes thousands of records is recognised by the first ones. */
const mostNoted = 20

/**
 * Documents that come and go by themselves, that are only saved along with a record, or that are computed anew for each request, as what
 * should be bought.
 */
const passing = ['session', 'deletion', 'unit', 'opening_line', 'suggestion']

const noted = perTransaction(() => new Map<EffectKind, Effect[]>())

export function noteEffect(kind: EffectKind, table: string, id: string, book = currentBookId()): void {
  const effects = noted()?.get(kind) ?? []
  if (effects.length >= mostNoted || passing.includes(table)) return
  effects.push({ book, table, id, isNew: kind === 'newBill' || kind === 'added' })
  noted()?.set(kind, effects)
}

/** The most telling effects of the current transaction. Empty if it has changed nothing, or no record. */
export const effectsOfTransaction = (): Effect[] =>
  (hasWritten() && effectKinds.map((kind) => noted()!.get(kind)).find(Boolean)) || []

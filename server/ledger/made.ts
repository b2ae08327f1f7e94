import { billTypes } from '@rules/bill/numbers'
import { defineSchema, sql } from '../core/database'
import { insert, type PostingHead } from './rows'

/**
 * The products that audited bills name: those for which materials were picked, and those that came in. Products of one
 * batch share what went into them. A batch is a plan, a product that is made without a plan, or a disassembly.
 */

defineSchema(`
  CREATE TABLE IF NOT EXISTS made (
    posting INTEGER NOT NULL, kind INTEGER NOT NULL, line INTEGER NOT NULL,
    batch TEXT NOT NULL, planLine INTEGER NOT NULL, number INTEGER NOT NULL, share INTEGER NOT NULL,
    usual INTEGER NOT NULL DEFAULT 0
  );
  CREATE INDEX IF NOT EXISTS made_posting ON made (posting);
  CREATE INDEX IF NOT EXISTS made_batch ON made (batch, posting, kind)`)

export interface Made {
  line: string
  batch: string
  /** The line of the plan; empty without a plan. */
  planLine: string
  /** In basic units. */
  number: number
  /** By this the product shares a value with others on its bill. It need not be a cost. */
  share: number
  /** What it usually costs, if it came in; 0 if that was not known at the audit. */
  usual: number
}

export const batchOfPlan = (id: string) => `plan/${id}`
export const batchOfProduct = (goods: string) => `goods/${goods}`
export const batchOfDisassembly = (id: string) => `bill/${id}`
export const isWithoutPlan = (batch: string) => batch.startsWith(batchOfProduct(''))

export function insertMade({ posting, kind }: PostingHead, made: Made[]): void {
  made.forEach((one) => insert('made', { posting, kind, ...one, planLine: Number(one.planLine) }))
}

/** The batches of the products for which postings took or returned materials, or which they brought in. */
export function batchesOf(postings: number[]): string[] {
  if (!postings.length) return []
  const rows = sql(
    `WITH changed AS (SELECT value AS posting FROM json_each(?1)
       UNION SELECT picking.id FROM link JOIN posting AS picking ON picking.bill = sourceBill AND picking.live
       WHERE link.posting IN (SELECT value FROM json_each(?1)) AND link.kind = ${billTypes.materialReturn})
     SELECT DISTINCT batch FROM changed JOIN made USING (posting)`,
  ).all(JSON.stringify(postings))
  return (rows as { batch: string }[]).map(({ batch }) => batch)
}

/** The batches whose materials some of these movements took or returned. */
export function batchesWithMaterials(movements: number[]): string[] {
  if (!movements.length) return []
  const rows = sql(
    `SELECT DISTINCT posting FROM movement WHERE id IN (SELECT value FROM json_each(?))
     AND (kind = ${billTypes.materialReturn} OR (number < 0 AND kind IN (${billTypes.picking}, ${billTypes.disassembly})))`,
  ).all(JSON.stringify(movements))
  return batchesOf((rows as { posting: number }[]).map(({ posting }) => posting))
}

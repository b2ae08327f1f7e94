import { sql } from '../database'
import { post, reverse, type PostedBill, type Posting } from './postings'

/** What the books hold before their first bill. */

/** Settlements know under this number what was owed at the start. */
export const opening = 17

export const postOpening = (book: string, date: string, figures: Partial<Posting>) =>
  post({ book, kind: opening, bill: '', date }, figures)

/** Takes back, the last one first, all that no bill has done: openings, and the costs that their goods were given later. */
export function reverseOpenings(book: string): void {
  const standing = sql(
    `SELECT id, book, kind, bill, date FROM posting
     WHERE book = ? AND bill = '' AND reverses IS NULL
       AND id NOT IN (SELECT reverses FROM posting WHERE book = ? AND reverses IS NOT NULL)
     ORDER BY id DESC`,
  ).all(book, book) as (PostedBill & { id: number })[]
  for (const { id, ...posted } of standing) reverse(posted, id)
}

import { billAmounts } from '../../src/common/bill/amounts'
import { billKinds } from '../../src/common/bill/kinds'
import type { Bill } from '../../src/common/bill/types'
import { collection } from '../collection'
import { db, layOut, sql } from '../database'

/** Bills of every kind, with what the server works out from them. */

export interface StoredBill extends Bill {
  hmxAccountBookId: string
  kind: number
  total: number
  due: number
  owed: number
  /** What it did to the books, while it is audited. */
  posting?: number
  /** What a search looks through. */
  summary: string
}

export const bills = collection<StoredBill>(
  'bill',
  ['hmxAccountBookId,kind,status', 'hmxAccountBookId,orderNumber', 'hmxCompanyId', 'hmxStorehouseId', 'sysUserId'],
  ['orderNumber', 'hmxCompanyName', 'summary', 'remark'],
)

export type KeptBill = StoredBill & { id: string }

export function withAmounts(bill: Bill & { hmxAccountBookId: string; kind: number }): StoredBill {
  const { total, due, owed } = billAmounts(bill)
  return { ...bill, total, due, owed, summary: bill.lines.map((line) => line.goodsName).join(' ') }
}

layOut(() => db.exec('CREATE TABLE IF NOT EXISTS counter (name TEXT PRIMARY KEY, last INTEGER NOT NULL) WITHOUT ROWID'))

/** Numbers run by kind and day: XSCKD20260131001. */
export function nextNumber(book: string, kind: number): string {
  const day = new Date().toLocaleDateString('sv').replaceAll('-', '')
  const start = billKinds[kind].abbr.toUpperCase() + day
  const { last } = sql(
    `INSERT INTO counter (name, last) VALUES (?, 1)
     ON CONFLICT (name) DO UPDATE SET last = last + 1 RETURNING last`,
  ).get(`${book}:${start}`) as { last: number }
  return start + String(last).padStart(3, '0')
}

import { carrierItems } from '@rules/bill/numbers'
import { Refusal } from '../core/api'
import { defineSchema, sql } from '../core/database'
import { queryBillNumber, queryNumber, insert, type PostingHead } from './rows'

/**
 * The open items. Each is one debt between the business and a partner or carrier. The rest of an item, which is still to
 * be settled, is the sum of its entries. It is negative for returns, and for deposits and prepayments, which only have a
 * settling entry.
 */

defineSchema(`
  CREATE TABLE IF NOT EXISTS item (
    id INTEGER PRIMARY KEY AUTOINCREMENT, posting INTEGER NOT NULL, kind INTEGER NOT NULL, bill INTEGER NOT NULL,
    date TEXT NOT NULL, handler TEXT NOT NULL, ledger TEXT NOT NULL, subject TEXT NOT NULL, type INTEGER NOT NULL,
    amount INTEGER NOT NULL DEFAULT 0, rest INTEGER NOT NULL DEFAULT 0, live INTEGER NOT NULL DEFAULT 1
  );
  CREATE INDEX IF NOT EXISTS item_posting ON item (posting);
  CREATE INDEX IF NOT EXISTS item_bill ON item (bill, subject);
  CREATE INDEX IF NOT EXISTS item_open ON item (ledger, subject, date) WHERE rest <> 0`)

/** Identifies an open item of a partner or carrier. */
export interface ItemName {
  /** The bill whose debt is settled. Empty for an opening balance; left out for the debt of the posting itself. */
  bill?: string
  /** The type of the bill, or a code of `carrierItems`. */
  type: number
}

export interface Item {
  id: number
  kind: number
  bill: string
  /** The number of the bill; empty for an opening balance. */
  number: string
  date: string
  handler: string
  type: number
  /** The booked amount; 0 for a deposit or a prepayment. */
  amount: number
  /** The booked amount or, for a deposit or a prepayment, the paid amount as a negative number. */
  originalAmount: number
  rest: number
}

/** SQL expression for `originalAmount`. It is 0 for an opening balance that was corrected to 0. */
export const originalAmountOfItem = `iif(item.amount, item.amount, (SELECT ifnull(sum(entry.amount), 0) FROM entry
  WHERE entry.item = item.id AND entry.posting = item.posting AND entry.reason <> 'bill'))`

const items = `SELECT item.id, item.kind, iif(item.bill, CAST(item.bill AS TEXT), '') AS bill, posting.number,
  item.date, item.handler, type, amount, ${originalAmountOfItem} AS originalAmount, rest FROM item JOIN posting ON posting.id = item.posting`

export const findItem = (ledger: string, subject: string, { bill, type }: Required<ItemName>) =>
  sql(`${items} WHERE item.bill = ? AND subject = ? AND ledger = ? AND type = ? AND item.live`).get(
    Number(bill),
    subject,
    ledger,
    type,
  ) as Item | undefined

/** The open items of a partner or carrier, oldest first. */
export const openItems = (ledger: string, subject: string) =>
  sql(`${items} WHERE ledger = ? AND subject = ? AND rest <> 0 ORDER BY item.date, item.posting, item.id`).all(
    ledger,
    subject,
  ) as Item[]

/** Returns a function for the balances of these partners or carriers. Each is the sum of the open items. */
export function balancesOf(ledger: string, subjects: string[]): (subject: string) => number {
  const { sums } = sql(
    `SELECT json_group_object(subject, rest) AS sums FROM (
       SELECT subject, sum(rest) AS rest FROM item
       WHERE ledger = ? AND subject IN (SELECT value FROM json_each(?)) AND rest <> 0 GROUP BY subject)`,
  ).get(ledger, JSON.stringify(subjects)) as { sums: string }
  const balances = new Map(Object.entries(JSON.parse(sums) as Record<string, number>))
  return (subject) => balances.get(subject) ?? 0
}

const defaultTypes: Record<string, number> = {
  carrierReceivable: carrierItems.collects,
  carrierPayable: carrierItems.pays,
}

/** Returns the id of the item that an entry settles. Refuses to settle more than its rest. */
function settleableItemId(item: Item | undefined, amount: number): number {
  if (!item) throw new Refusal('核销的单据不存在或未审核，请刷新明细')
  const name = item.number ? `单据${item.number}` : '期初'
  if (!item.rest) throw new Refusal(`${name}已结清，不能再核销`)
  if (Math.sign(amount) === Math.sign(item.rest) || Math.abs(amount) > Math.abs(item.rest))
    throw new Refusal(`${name}的本次核销金额超出了未结金额`)
  return item.id
}

/** The id of the item to which an entry belongs. If it is the posting's own item, it is created when it is missing. */
export function itemIdFor(
  { posting, kind, bill, date, handler }: PostingHead,
  { ledger, subject, amount, item }: { ledger: string; subject: string; amount: number; item?: ItemName },
): number {
  const type = item?.type ?? defaultTypes[ledger] ?? kind
  const found = findItem(ledger, subject, { bill: item?.bill ?? bill, type })
  if (item?.bill !== undefined) return settleableItemId(found, amount)
  return found?.id ?? insert('item', { posting, kind, bill: Number(bill), date, handler, ledger, subject, type })
}

/** Changes the rest of an item, and its booked amount. */
export function changeRest(item: number, change: number, booked = 0): void {
  sql('UPDATE item SET rest = rest + ?, amount = amount + ? WHERE id = ?').run(change, booked, item)
}

/** The booked amount and the rest of the debt that an audited bill has with its partner. */
export const debtOf = (bill: string) =>
  sql("SELECT amount, rest FROM item WHERE bill = ? AND ledger IN ('receivable', 'payable') AND live").get(bill) as
    Pick<Item, 'amount' | 'rest'> | undefined

/** The other bills whose debts a posting settles. */
export function billsSettledBy(posting: number): string[] {
  const rows = sql(
    `SELECT DISTINCT item.bill FROM entry JOIN item ON item.id = entry.item
     WHERE entry.posting = ? AND item.posting <> entry.posting AND item.bill`,
  ).all(posting) as { bill: number }[]
  return rows.map(({ bill }) => String(bill))
}

export const isOpeningSettled = ({ ledger, subject }: { ledger: string; subject: string }): boolean =>
  Boolean(
    queryNumber('SELECT 1 FROM item WHERE bill = 0 AND subject = ? AND ledger = ? AND rest <> amount', subject, ledger),
  )

/** The number of a bill that has settled one of the posting's items, if there is any. */
export const settlementNumberOf = (posting: number) =>
  queryBillNumber(
    `SELECT posting.number FROM item JOIN entry ON entry.item = item.id JOIN posting ON posting.id = entry.posting
     WHERE item.posting = ? AND entry.posting <> item.posting AND entry.live`,
    posting,
  )

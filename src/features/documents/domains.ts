import type { ReportRow } from '@/features/report/definition'
import { balanceItem, debtChanges, fundChanges, fundItem } from './adjustments'
import {
  disassembleRecords,
  lossRecords,
  otherInOutRecords,
  overflowRecords,
  serialNumberRecords,
  transferRecords,
} from './stock'
import { placed, type DocumentTab } from './tab'
import { purchases, sales, tradeTab, type TradeKind } from './trade'

/** The domains of the document query, each with its tabs. */

export type TradeList = (kind: TradeKind) => DocumentTab

/** A bill that looks for another one asks at other paths. */
export const pickerList: TradeList = (kind) => tradeTab({ ...kind, date: 'createTime' }, 'list')

/** A purchase counts with what is to be paid for it. */
const withAmountDue = (tab: DocumentTab): DocumentTab => ({
  ...tab,
  prepare: (rows: ReportRow[]) => rows.map((row) => ({ ...row, billAccount: row.receivablePrice })),
})

export function domainTabs(domain: number, opening: boolean, list: TradeList = (kind) => tradeTab(kind)) {
  const typed = (type: number) => ({ billTypeId: opening ? '' : type })
  const [orders, ...receipts] = purchases.map(list)
  const tabs: Record<number, DocumentTab[]> = {
    1: [...sales.map(list), otherInOutRecords(26)],
    2: [orders, ...receipts.map(withAmountDue), otherInOutRecords(25)],
    3: [transferRecords(typed(12)), lossRecords, overflowRecords, disassembleRecords, serialNumberRecords],
    5: [fundChanges(fundItem('billType'), typed(19)), debtChanges(balanceItem('orderType'), typed(21))],
  }
  return placed(domain, tabs[domain])
}

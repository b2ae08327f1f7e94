import type { ReportRow } from '@/features/report/definition'
import { billTypes } from '@rules/bill/numbers'
import { balanceItem, debtChanges, fundChanges, fundItem } from './adjustments'
import {
  disassembleRecords,
  lossRecords,
  otherIn,
  otherInOutRecords,
  otherOut,
  overflowRecords,
  serialNumberRecords,
  transferRecords,
} from './stock'
import { placed, type DocumentTab } from './tab'
import { purchases, sales, tradeTab, type TradeKind } from './trade'

/** The domains of the document query, each with its tabs. */

type TradeList = (kind: TradeKind) => DocumentTab

/** A bill that looks for another one asks at other paths. */
export const pickerList: TradeList = (kind) => tradeTab({ ...kind, date: 'createTime' }, 'list')

/** A purchase counts with what is to be paid for it. */
const withAmountDue = (tab: DocumentTab): DocumentTab => ({
  ...tab,
  prepare: (rows: ReportRow[]) => rows.map((row) => ({ ...row, billAccount: row.receivablePrice })),
})

const masked = (tabs: DocumentTab[]) => tabs.map((tab) => ({ ...tab, masked: true }))

/** The numbers by which the page knows its sets of tabs. */
export const domains = { sales: 1, purchases: 2, stock: 3, adjustments: 5 }

export function domainTabs(domain: number, opening: boolean, list: TradeList = (kind) => tradeTab(kind)) {
  const typed = (type: number) => ({ billTypeId: opening ? '' : type })
  const [orders, ...receipts] = purchases.map(list)
  const tabs = {
    [domains.sales]: [...masked(sales.map(list)), otherInOutRecords(otherOut)],
    [domains.purchases]: [...masked([orders, ...receipts.map(withAmountDue)]), otherInOutRecords(otherIn)],
    [domains.stock]: [
      ...masked([transferRecords(typed(billTypes.transfer)), lossRecords, overflowRecords]),
      disassembleRecords,
      serialNumberRecords,
    ],
    [domains.adjustments]: masked([
      fundChanges(fundItem('billType'), typed(billTypes.fundsRaised)),
      debtChanges(balanceItem('orderType'), typed(billTypes.receivableRaised)),
    ]),
  }
  return placed(domain, tabs[domain])
}

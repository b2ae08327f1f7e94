/*
 * Assembles the document query tabs for one group of bills. Ready-made tabs from the trade, stock
 * and adjustment modules are grouped under their domain, some are marked as masked, and the chosen
 * group goes through withTabPosition. A caller can pass another list function to have the trade
 * tabs built differently within the same groups.
 */
import { domains } from '@/features/bill/domains'
import type { ReportRow } from '@/features/report/definition'
import { billTypes } from '@rules/bill/numbers'
import { balanceItem, debtChanges, fundChanges, fundItem } from './adjustments'
import {
  countRecords,
  disassembleRecords,
  lossRecords,
  otherIn,
  otherInOutRecords,
  otherOut,
  overflowRecords,
  serialNumberRecords,
  transferRecords,
} from './stock'
import { withTabPosition, type DocumentTab } from './tab'
import { purchases, sales, tradeTab, type TradeKind } from './trade'

/** The tabs of the document query (单据查询), by group of bills. */

type TradeList = (kind: TradeKind) => DocumentTab

/** The lists for choosing a bill for 调单, which are read from another path. */
export const pickerList: TradeList = (kind) => tradeTab({ ...kind, dateKey: 'createTime' }, 'list')

/** Shows the amount due as the amount of purchase bills. */
const withAmountDue = (tab: DocumentTab): DocumentTab => ({
  ...tab,
  prepare: (rows: ReportRow[]) => rows.map((row) => ({ ...row, billAccount: row.receivablePrice })),
})

/**
 * Copies each tab, so shared constants such as lossRecords do not get the flag themselves.
 */
const masked = (tabs: DocumentTab[]) => tabs.map((tab) => ({ ...tab, masked: true }))

/**
 * Array.map also passes an index, so the default wraps tradeTab to keep that index out of its
 * second parameter.
 */
export function domainTabs(domain: number, opening: boolean, list: TradeList = (kind) => tradeTab(kind)) {
  // With `opening` set, billTypeId is sent empty instead of as the type number.
  const typeParams = (type: number) => ({ billTypeId: opening ? '' : type })
  // The order of `purchases` matters: its first kind keeps its own amount, the later ones show the
  // amount due.
  const [orders, ...receipts] = purchases.map(list)
  const tabs = {
    [domains.sales.type]: [...masked(sales.map(list)), otherInOutRecords(otherOut)],
    [domains.purchases.type]: [...masked([orders, ...receipts.map(withAmountDue)]), otherInOutRecords(otherIn)],
    [domains.stock.type]: [
      ...masked([transferRecords(typeParams(billTypes.transfer)), lossRecords, overflowRecords]),
      disassembleRecords,
      serialNumberRecords,
      countRecords,
    ],
    [domains.adjustments.type]: masked([
      fundChanges(fundItem('billType'), typeParams(billTypes.fundsRaised)),
      debtChanges(balanceItem('orderType'), typeParams(billTypes.receivableRaised)),
    ]),
  }
  return withTabPosition(domain, tabs[domain])
}

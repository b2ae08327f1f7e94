/*
 * The page parameters carry a goods row and the name of a bill type. The name picks an entry of
 * `kinds`, and `linesTab` builds the only tab from that entry and the row: its request, its
 * filters, the summary of a line and the target of a tap.
 */
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import { formatFour, yuan } from '@/common/utils/numbers'
import { documentList } from '@/features/documents/documentList'
import { daysWithTime } from '@/features/documents/filters'
import { count, countTotal, dayOf, firstFigure, textOf, valueOf } from '@/features/documents/rows'
import { costOrderType } from '@/features/documents/stock'
import type { DocumentTab } from '@/features/documents/tab'
import { calendar } from '@/features/report/dates'
import type { ReportRow } from '@/features/report/definition'
import { withFields, tick } from '@/features/report/commonFilters'

/** The list of the lines with one goods, in all stock bills of one type. */

const prices = ['price', 'costPrice']
/**
 * `amounts` holds the fields to try for the amount, and `billId` is the path to the id of the
 * bill, which is nested for all types but the transfer. The order matters, since the first entry
 * is also the fallback.
 */
const kinds = [
  { type: billTypes.transfer, amounts: prices, billId: 'billId' },
  { type: billTypes.loss, amounts: prices, billId: 'profitLossOrder.id', billOrderType: billTypes.loss },
  { type: billTypes.overflow, amounts: prices, billId: 'profitLossOrder.id', billOrderType: billTypes.overflow },
  { type: billTypes.costAdjustment, amounts: ['trimPrice'], billId: 'hmxAdjustOrder.id', billOrderType: costOrderType },
]

/** The possible paths of a field of the bill, which differ between the types. */
const billPaths = (field: string) => [`profitLossOrder.${field}`, `hmxAdjustOrder.${field}`]

function linesTab({ type, amounts, billId, billOrderType }: (typeof kinds)[0], item: ReportRow): DocumentTab {
  const { name, path, page } = billKinds[type]
  const fixed = { monthValue: '本月', goodsId: item.goodsId, goodsName: item.goodsName, billOrderType }
  return {
    label: name,
    kinds: [billKinds[type]],
    pageSize: 10,
    request: { method: 'GET', path: `${path}/queryDetails`, fixed },
    totals: { figures: [count] },
    computeTotals: countTotal,
    bar: [
      daysWithTime(calendar),
      withFields(tick('isShowHcdj', '显示红冲单据'), (ticked) => ({ showFlag: ticked ? 1 : 0 })),
    ],
    // Most values name several candidate fields, the flat one before those nested in
    // `profitLossOrder` and `hmxAdjustOrder`, so that one summary serves all four types.
    summary: (line) => ({
      date: dayOf(line, 'auditTime', ...billPaths('checkTime')),
      title: textOf(line, 'goodsName'),
      note: textOf(line, 'billNumber', ...billPaths('orderNumber')),
      states: [name, textOf(line, 'billStatus_dictText')],
      amount: yuan(firstFigure(line, amounts), formatFour),
      facts: [['单据日期', dayOf(line, 'billTime', ...billPaths('commitTime'))]],
    }),
    // The id must be that of the bill, not of the line. For a loss it is read from
    // `profitLossOrder.id`, for a transfer from `billId`.
    target: (line) => [page, { billId: valueOf(line, billId), item: line }],
  }
}

export default documentList<{ item: ReportRow; billTypeText?: string }>(({ item, billTypeText }) => {
  // The text must equal the name in `billKinds` exactly. Without a match, or without a text, the
  // page shows transfers.
  const kind = kinds.find(({ type }) => billKinds[type].name === billTypeText) ?? kinds[0]
  return { title: textOf(item, 'goodsName') || '调拨单明细', tabs: () => [linesTab(kind, item)] }
})

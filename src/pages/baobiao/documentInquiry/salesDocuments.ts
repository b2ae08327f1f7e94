import { billKinds } from '@rules/bill/kinds'
import { accAddMoreParam, formatFour, yuan } from '@/common/utils/numbers'
import { documentList } from '@/features/documents/documentList'
import { blank, searchOf } from '@/features/documents/filters'
import { billAmounts, count, firstFigure, total } from '@/features/documents/rows'
import type { DocumentTab } from '@/features/documents/tab'
import { sales, tradeSummary, type TradeKind } from '@/features/documents/trade'
import type { ReportRow } from '@/features/report/definition'

/** The list of all sales bills, with a search and a filter for the status. A tap opens the editor. */

/** Parameters that the server expects, but for which this list has no filters. */
const emptyFilters = {
  ...blank('companyId warehouseId handledBy documentNo startDate endDate'),
  isShowRedFlag: 0,
  isShowCancelFlag: 0,
}

const amountOf = (record: ReportRow) => firstFigure(record, billAmounts)

function salesTab(kind: TradeKind): DocumentTab {
  const { path, page } = billKinds[kind.type]
  return {
    label: kind.label,
    kinds: [billKinds[kind.type]],
    pageSize: 9999,
    sharesFilters: true,
    request: { method: 'GET', path: `${path}/queryPageList`, fixed: { ...emptyFilters, ...kind.typeParams } },
    search: { ...searchOf('请输入单据编号/客户名称', 'keyword'), pause: 0 },
    bar: [kind.status],
    totals: { figures: [count, total(({ amount }) => yuan(amount, formatFour))] },
    computeTotals: (records) => ({ totalCount: records.length, amount: accAddMoreParam(records.map(amountOf)) }),
    summary: (record) => ({ ...tradeSummary(kind, record), amount: yuan(amountOf(record)) }),
    target: ({ id }) => [page, { id }],
  }
}

export default documentList(() => ({ tabs: () => sales.map(salesTab) }))

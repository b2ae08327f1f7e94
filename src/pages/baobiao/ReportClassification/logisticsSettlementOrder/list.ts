/*
 * Builds the carrier settlement list, filtered by carrier, dates and settlement state, with a row
 * count and a total amount.
 */
import { getDictItemsByCode } from '@/common/utils/dictionaries'
import { reportFolder } from '@/features/report/definition'
import { figures, rowCount } from '@/features/report/figures'
import type { ChooseFilter } from '@/features/report/filter'
import { carrier } from '@/features/report/commonFilters'
import { rangePresets } from '@/features/report/families/logistics'
import { reportList } from '@/features/report/reportList'

/** The code of 全部 among the options. The request has an empty parameter instead. */
const anyState = '-1'

/** The filter for the settlement state. */
const closingState: ChooseFilter = {
  key: 'settlementStatus',
  label: '结销状态',
  control: 'choose',
  // Values become strings so that the strict comparison with anyState also works for a dictionary
  // that holds numbers.
  options: async () => getDictItemsByCode('closing_status').map(({ value, text }) => ({ value: String(value), text })),
  // A choice of '-1' or no choice at all sends an empty settlementStatus; '1' is sent as it is.
  fields: (choice) => ({ settlementStatus: choice && choice.value !== anyState ? choice.value : '' }),
}

export default reportList({
  request: { method: 'GET', path: '/hmxExpress/statement/getExpressSettlementListApp' },
  bar: [carrier('expressId'), rangePresets('startDate', 'endDate'), closingState],
  // A status of 0, '0', null or one that is not a number gives an empty state, so the card shows
  // the text just for a nonzero status.
  prepare: (rows) => rows.map((row) => ({ ...row, state: Number(row.status) ? row.status_dictText : '' })),
  card: {
    title: ['expressName'],
    state: 'state',
    figures: figures(`
      余额 balance price lead
      单据编号 orderNumber
      应结算金额 receivablePrice price
      已结算 settlementPrice price`),
  },
  totals: { read: (result) => result, figures: [rowCount('共', '笔'), ...figures('合计 totalPrice price')] },
  row: { page: `${reportFolder}/logisticsSettlementOrder/detail` },
})

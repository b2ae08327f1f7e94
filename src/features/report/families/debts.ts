import { getAccountBookId, sysConfig } from '@/common/utils/session'
import { columns, extensions } from '../columns'
import { reportFolder, type ReportView } from '../definition'
import { detailViews } from '../detail'
import { figures } from '../figures'
import { partner, partnerCategory, tick } from '../commonFilters'

/** Reports on receivables and payables, by partner and by salesperson. The two sides differ only in names. */

interface DebtSummary {
  title: string
  /** The id of the report. */
  id: number
  /** The name of the folder and of the page in it. */
  page: string
  /** How the server's actions for this summary begin. */
  action: string
}

/** The summary of receivables, or that of payables. */
export interface DebtSide extends DebtSummary {
  /** The word in the labels of its figures. */
  word: string
  /** The names of the figures in a row, and of the total. */
  fields: Record<'booked' | 'settled' | 'balance' | 'total', string>
}

export const receivables: DebtSide = {
  title: '应收款汇总',
  id: 43,
  page: 'AccountsReceivableSummary',
  action: 'countCollectionVo',
  word: '应收款',
  fields: {
    booked: 'totalReceivablePrice',
    settled: 'totalSettlementPrice',
    balance: 'receivableBalance',
    total: 'allReceivablePrice',
  },
}

export const payables: DebtSide = {
  title: '应付款汇总',
  id: 45,
  page: 'AccountsPayableSummary',
  action: 'countPaymentVo',
  word: '应付款',
  fields: { booked: 'totalPayPrice', settled: 'totalPaySettlementPrice', balance: 'payBalance', total: 'allPayPrice' },
}

export const bothSides: DebtSummary = {
  title: '应收应付款汇总',
  id: 41,
  page: 'SummaryOfAccountsReceivableAndPayable',
  action: 'countPayAndCollectionVo',
}

export const pageOf = ({ page }: DebtSummary) => `${reportFolder}/${page}/${page}`

/** Whether settled debts are hidden at first, as the account book has set for rows with 0. */
export const hidesSettled = () => !sysConfig().show_zero_record

/** `by` is what a view sums up by, `action` ends the name of its action, and `key` is the field for its id in a row. */
const groupings = [
  { by: '往来单位', action: 'ByCompany', key: 'companyId' },
  { by: '业务员', action: 'ByUser', key: 'sysUserId' },
]

/**
 * A view of a summary: by partner (`Index` 0) or by salesperson (1). The first row of the reply contains the totals. It
 * may have no id, and is then not shown as a row.
 */
export function debtView(
  summary: DebtSummary,
  Index: number,
  placeholder: string,
  { fixed, ...more }: Pick<ReportView, 'card' | 'bar' | 'sortPicker'> & { fixed?: () => object },
): ReportView {
  const { by, action, key } = groupings[Index]
  const path = `/hmxCollectionPay/hmxCollectionPay/${summary.action}${action}`
  return {
    ...more,
    title: `${summary.title}（按${by}）`,
    request: { method: 'GET', path, fixed: () => ({ accountBookId: getAccountBookId(), ...fixed?.() }) },
    search: { placeholder, keys: ['fuzzyQueryParam'], on: 'blur' },
    totals: { read: ({ records }) => records[0] },
    prepare: (rows) => rows.filter((row) => row[key]),
    row: { page: `${pageOf(summary)}Details`, params: () => ({ Index }) },
  }
}

export function sideViews(side: DebtSide): ReportView[] {
  const { word, fields } = side
  const settled = tick('showGtZero', '不显示核销后余额为0的记录', hidesSettled)
  const amounts = `
    ${word}余额 ${fields.balance} price lead
    累计${word} ${fields.booked} price
    已结销${word} ${fields.settled} price`
  return [
    debtView(side, 0, '请输入往来单位/编号进行搜索', {
      bar: [partnerCategory('companyTypeIds'), settled],
      card: { title: ['companyId_dictText'], figures: figures(amounts) },
    }),
    debtView(side, 1, '请输入业务员/部门进行搜索', {
      bar: [partner('companyId'), settled],
      card: { title: ['sysUserId_dictText'], figures: figures(`${amounts}\n往来单位 companyId_dictText`) },
    }),
  ]
}

/**
 * The pages for the rows of a summary. `firstId` is the id of the first amount column, and `bookedMark` an additional
 * mark for the booked amount. They differ between the two sides, and must stay as they are in stored layouts.
 */
export const sideDetails = ({ title, word, fields }: DebtSide, firstId: number, bookedMark = '') =>
  detailViews([
    {
      table: `${title}-按往来单位`,
      heading: '详情',
      columns: columns(
        `
        序号 xh 1/0 fixed
        往来单位编号 companyNumber 2/1
        往来单位 companyId_dictText 3/2
        累计${word} ${fields.booked} price ${firstId}/${firstId - 1}
        已结销${word} ${fields.settled} price ${firstId + 1}/${firstId}
        ${word}余额 ${fields.balance} price ${firstId + 2}/${firstId + 1}`,
        extensions.company(),
      ),
    },
    {
      table: `${title}-按业务员`,
      heading: '详情',
      columns: columns(`
        序号 xh 1/0 fixed
        部门 deptId_dictText 2/1
        业务员 sysUserId_dictText 3/2
        累计${word} ${fields.booked} price 4/3 ${bookedMark}
        已结销${word} ${fields.settled} price 5/4
        ${word}余额 ${fields.balance} price 6/5
        往来单位 companyId_dictText 7/5`),
    },
  ])

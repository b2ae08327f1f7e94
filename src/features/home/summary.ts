/*
 * Turns raw figures into pairs of label and text, one list for the business statement and one for
 * sales. Amounts are formatted by formatCurrency, some of them by way of yuan, while counts become
 * plain strings, with 0 for a missing one.
 */
import { hiddenFigure } from '@rules/exact'
import { delcommafy, formatPrice, yuan } from '@/common/utils/numbers'

/** An amount on the summary card, in 万 or 亿 if it is large. A hidden figure stays as it is. */
export function formatCurrency(value: unknown): string {
  if (value === hiddenFigure) return value
  // Null, undefined and empty text count as 0, whereas text that is not a number ends as an empty
  // string below.
  const figure = delcommafy(value || 0)
  if (Number.isNaN(figure)) return ''
  if (figure < 1e4) return formatPrice(figure)
  // For example, 25000 is formatted as 2.5 with 万, and 250000000 as 2.5 with 亿. Exactly 1e8
  // already counts as 亿.
  return figure < 1e8 ? `${formatPrice(figure / 1e4)}万` : `${formatPrice(figure / 1e8)}亿`
}

const percent = (value: unknown) => (value === hiddenFigure ? value : `${value ?? 0}%`)

interface Figure {
  label: string
  value: string
}

export interface Statement {
  sumRevenue?: number
  sumCost?: number
  pureProfit?: number
  salesGrossProfit?: number
  grossProfitMargin?: number
  settlementAmount?: number
  paymentAmount?: number
}

interface Count {
  /**
   * An amount of money in `saleroom` and `collections`, but a plain count in `orders` and
   * `customers`.
   */
  saleroomNum?: number
}

export interface SaleCount {
  saleroom?: Count
  orders?: Count
  customers?: Count
  collections?: Count
  repertoryNum?: number
}

/** The figures of the business statement. `period` starts the labels, as 今日 in 今日收入. */
export const statementFigures = (period: string, statement: Statement): Figure[] => [
  { label: `${period}收入`, value: yuan(statement.sumRevenue, formatCurrency) },
  { label: `${period}支出`, value: yuan(statement.sumCost, formatCurrency) },
  { label: `${period}利润`, value: yuan(statement.pureProfit, formatCurrency) },
  { label: '销售毛利', value: formatCurrency(statement.salesGrossProfit) },
  { label: [...'毛利率'].join('\u00a0\u00a0'), value: percent(statement.grossProfitMargin) },
  { label: '收款金额', value: formatCurrency(statement.settlementAmount) },
  { label: '付款金额', value: formatCurrency(statement.paymentAmount) },
]

export const saleFigures = (period: string, count: SaleCount): Figure[] => [
  { label: `${period}销售额`, value: yuan(count.saleroom?.saleroomNum, formatCurrency) },
  { label: `${period}单子总数`, value: String(count.orders?.saleroomNum ?? 0) },
  { label: `${period}客户总数`, value: String(count.customers?.saleroomNum ?? 0) },
  { label: `${period}应收款额`, value: yuan(count.collections?.saleroomNum, formatCurrency) },
  { label: '当前库存数量', value: String(count.repertoryNum ?? 0) },
]

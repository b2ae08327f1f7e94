import { hiddenFigure } from '@rules/exact'
import { delcommafy, formatPrice } from '@/common/utils/numbers'

/** An amount of the summary cards: short where it is large, and hidden where it came hidden. */
export function formatCurrency(value: unknown): string {
  if (value === hiddenFigure) return value
  const figure = delcommafy(value)
  if (Number.isNaN(figure)) return ''
  if (figure < 1e4) return formatPrice(figure)
  return figure < 1e8 ? `${formatPrice(figure / 1e4)}万` : `${formatPrice(figure / 1e8)}亿`
}

export interface Figure {
  label: string
  text: string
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
  saleroomNum?: number
}

export interface SaleCount {
  saleroom?: Count
  orders?: Count
  customers?: Count
  collections?: Count
  repertoryNum?: number
}

/** The figures of the business statement; `period` is the word before those that belong to it. */
export const statementFigures = (period: string, statement: Statement): Figure[] => [
  { label: `${period}收入`, text: `¥${formatCurrency(statement.sumRevenue)}` },
  { label: `${period}支出`, text: `¥${formatCurrency(statement.sumCost)}` },
  { label: `${period}利润`, text: `¥${formatCurrency(statement.pureProfit)}` },
  { label: '销售毛利', text: formatCurrency(statement.salesGrossProfit) },
  { label: '毛利率', text: `${statement.grossProfitMargin ?? 0}%` },
  { label: '收款金额', text: formatCurrency(statement.settlementAmount) },
  { label: '付款金额', text: formatCurrency(statement.paymentAmount) },
]

export const saleFigures = (period: string, count: SaleCount): Figure[] => [
  { label: `${period}销售额`, text: `¥${formatCurrency(count.saleroom?.saleroomNum)}` },
  { label: `${period}单子总数`, text: String(count.orders?.saleroomNum ?? 0) },
  { label: `${period}客户总数`, text: String(count.customers?.saleroomNum ?? 0) },
  { label: `${period}应收款额`, text: `¥${formatCurrency(count.collections?.saleroomNum)}` },
  { label: '当前库存数量', text: String(count.repertoryNum ?? 0) },
]

import { hiddenFigure, round } from '@rules/exact'
import { needs, type Call, type Routes } from '../core/api'
import { fromUnits } from '../ledger/figures'
import { countTurnover, profitOf, totalTurnover } from '../ledger/turnover'
import { day } from './filter'
import { withoutCosts } from './rows'
import { moneyMoved, owedOn } from './money'
import { profitRate, sales } from './sales'
import { lyingInBook } from './stock'

/** How the business went in a time, on the cards of the home page. */

const cents = (units: number) => round(fromUnits(units), 2)
const range = ({ data }: Call, from: string, to: string) => ({ from: day(data, from) || '0', to: day(data, to) || '9' })

function statement(call: Call) {
  const time = range(call, 'beginTime', 'endTime')
  const sold = totalTurnover({ kinds: sales, ...time })
  const profit = cents(profitOf(sold))
  const { received, paid } = moneyMoved(time)
  const row = {
    sumRevenue: cents(sold.worth),
    sumCost: cents(sold.cost) as number | typeof hiddenFigure,
    pureProfit: profit,
    salesGrossProfit: profit,
    grossProfitMargin: profitRate(sold),
    settlementAmount: cents(received),
    paymentAmount: cents(paid),
  }
  return withoutCosts(call, [row], ['sumCost', 'pureProfit', 'salesGrossProfit', 'grossProfitMargin'])[0]
}

function saleCount(call: Call) {
  const time = range(call, 'startDateStr', 'endDateStr')
  const { bills, partners, amount } = countTurnover({ kinds: sales, ...time })
  const counted = (saleroomNum: number) => ({ saleroomNum })
  return {
    saleroom: counted(cents(amount)),
    orders: counted(bills),
    customers: counted(partners),
    collections: counted(cents(owedOn(sales, time))),
    repertoryNum: fromUnits(lyingInBook()),
  }
}

export default {
  'POST /homePage/operationsStatement/getOperationsStatementNew2': needs('经营报表', 'view', statement),
  'GET /saleCount/saleCount/getSaleCountNew': needs('销售状况', 'view', saleCount),

  // No business has a shop on the net here yet.
  'GET /hmxRequestForm/hmxRequestForm/getRequestForm': () => [],
} satisfies Routes as Routes

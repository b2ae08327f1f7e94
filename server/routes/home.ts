import { needs, type Routes } from '../api'

/** The cards of the home page. They count audited bills, of which there are none yet. */

const none = { saleroomNum: 0 }

export default {
  'POST /homePage/operationsStatement/getOperationsStatementNew2': needs('经营报表', 'view', () => ({
    sumRevenue: 0,
    sumCost: 0,
    pureProfit: 0,
    salesGrossProfit: 0,
    grossProfitMargin: 0,
    settlementAmount: 0,
    paymentAmount: 0,
  })),
  'GET /saleCount/saleCount/getSaleCountNew': needs('销售状况', 'view', () => ({
    saleroom: none,
    orders: none,
    customers: none,
    collections: none,
    repertoryNum: 0,
  })),

  'GET /hmxRequestForm/hmxRequestForm/getRequestForm': () => [],
} satisfies Routes

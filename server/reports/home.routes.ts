/*
 * Answers the requests for the home page figures and for the operating statement. The sales cards
 * come from one aggregate over audited sales bills, in which returns subtract from the amounts.
 * The stock quantity is a separate selection made with the same query.
 */
import { billTypes } from '@rules/bill/numbers'
import { billStatus } from '@rules/bill/types'
import { type Routes } from '../core/api'
import { queryRoute } from './report'
import { operatingStatement } from './operatingStatement'
import { select } from './selection'
import { billHeads, stock } from './sources'
import { sales } from './trade'
import { amount, quantity, sumColumns } from './formats'

/** The figures on the cards of the home page. */

/** SQL for an amount that is negative for sales returns. */
const signed = (column: string) => `iif(kind = ${billTypes.salesReturn}, -${column}, ${column})`

const saleCount = queryRoute(
  { menu: '销售状况', source: billHeads, kinds: sales, scope: { filters: { status: [billStatus.audited] } } },
  (bills, { query }) => {
    // A sum over no rows is NULL in SQL, so coalesce turns it into 0. The counts are 0 by
    // themselves.
    const { count, partners, due, owed } = bills.aggregates({
      count: 'count(*)',
      partners: 'count(DISTINCT partner)',
      due: `coalesce(sum(${signed('due')}), 0)`,
      owed: `coalesce(sum(${signed('owed')}), 0)`,
    })
    // The cards share one field name, whatever figure they hold.
    const inField = (saleroomNum: number) => ({ saleroomNum })
    return {
      saleroom: inField(amount(due)),
      orders: inField(count),
      customers: inField(partners),
      collections: inField(amount(owed)),
      repertoryNum: quantity(select(stock, query).sums(sumColumns('number')).number),
    }
  },
)

export default {
  'POST /homePage/operationsStatement/getOperationsStatementNew2': operatingStatement('经营报表'),
  'GET /saleCount/saleCount/getSaleCountNew': saleCount,
} satisfies Routes as Routes

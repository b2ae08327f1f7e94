import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import { billsToReply } from '../bills/bill/actions'
import { nestedRecord } from '../bills/bill/head'
import { Refusal, type Route } from '../core/api'
import { routeByRequest, queryRoute } from './report'
import { billHeads } from './sources'

/** Lists the orders, plans and pickings from which a production bill can take over lines, each with all its lines. */

const largestList = 500

/** The field of a reply that holds the bill, by its kind. The reply for a picking is the bill itself. */
const headKeys: Record<number, string | undefined> = {
  [billTypes.salesOrder]: 'saleOrderPage',
  [billTypes.plan]: 'productionPlanOrderPage',
  [billTypes.picking]: undefined,
}

function listOf(kind: number): Route {
  const basis = { menu: billKinds[kind].menu, source: billHeads, kinds: [kind] }
  const filterFields = { search: ['orderNumber'], number: [] }
  const filters = { pageNo: 1, pageSize: largestList }
  return queryRoute({ ...basis, filterFields, scope: { search: ['bill', 'partner'], filters } }, (rows, { call }) => {
    if (rows.count() > largestList) throw new Refusal('单据太多，请缩小日期范围')
    const key = headKeys[kind]
    const replies = billsToReply(
      rows.page({}).map(({ dbRow }) => String(dbRow.id)),
      call,
    ).map(nestedRecord)
    return key ? replies.map((reply) => reply[key]) : replies
  })
}

/** Adds this list to the path of the ordinary one. The page sends a creation date for it, but no page number. */
export function orBillsToCall([kind]: number[], list: Route): Route {
  if (!(kind in headKeys)) return list
  const billsToCall = listOf(kind)
  return routeByRequest(({ data }) => (data.createTime_begin && !data.pageNo ? billsToCall : list))
}

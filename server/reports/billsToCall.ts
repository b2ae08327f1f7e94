import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import { shownTogether } from '../bills/actions'
import { nestedRecord } from '../bills/head'
import { Refusal, type Route } from '../core/api'
import { routeByRequest, queryRoute } from './report'
import { billHeads } from './sources'

/** Lists the orders, plans and pickings that a production bill can call in, each with all its lines. */

const most = 500

/** The field of a reply that holds the bill, by kind. The reply for a picking is the bill itself. */
const headKeys: Record<number, string | undefined> = {
  [billTypes.salesOrder]: 'saleOrderPage',
  [billTypes.plan]: 'productionPlanOrderPage',
  [billTypes.picking]: undefined,
}

function listOf(kind: number): Route {
  const basis = { menu: billKinds[kind].menu, over: billHeads, kinds: [kind] }
  const names = { search: ['orderNumber'], number: [] }
  const asks = { pageNo: 1, pageSize: most }
  return queryRoute({ ...basis, names, scope: { search: ['bill', 'partner'], asks } }, (rows, { call }) => {
    if (rows.count() > most) throw new Refusal('单据太多，请缩小日期范围')
    const key = headKeys[kind]
    const whole = shownTogether(
      rows.page({}).map(({ found }) => String(found.id)),
      call,
    ).map(nestedRecord)
    return key ? whole.map((reply) => reply[key]) : whole
  })
}

/** The page uses the path of the ordinary list. Its requests have a creation date, but no page number. */
export function orBillsToCall([kind]: number[], list: Route): Route {
  if (!(kind in headKeys)) return list
  const own = listOf(kind)
  return routeByRequest(({ data }) => (data.createTime_begin && !data.pageNo ? own : list))
}

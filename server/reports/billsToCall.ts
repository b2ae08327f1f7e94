import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import { shownTogether } from '../bills/actions'
import { nestedRecord } from '../bills/head'
import { Refusal, type Route } from '../core/api'
import { either, reading } from './report'
import { billHeads } from './sources'

/** The orders, plans and pickings from which a bill of production is put together: whole, with their lines. */

const most = 500

/** For each kind, where its head stands when it is read. */
const headKeys: Record<number, string | undefined> = {
  [billTypes.salesOrder]: 'saleOrderPage',
  [billTypes.plan]: 'productionPlanOrderPage',
  [billTypes.picking]: undefined,
}

function listOf(kind: number): Route {
  const basis = { menu: billKinds[kind].menu, over: billHeads, kinds: [kind] }
  const names = { search: ['orderNumber'], number: [] }
  const asks = { pageNo: 1, pageSize: most }
  return reading({ ...basis, names, scope: { search: ['bill', 'partner'], asks } }, (rows, { call }) => {
    if (rows.count() > most) throw new Refusal('单据太多，请缩小日期范围')
    const key = headKeys[kind]
    const whole = shownTogether(
      rows.page({}).map(({ found }) => String(found.id)),
      call,
    ).map(nestedRecord)
    return key ? whole.map((reply) => reply[key]) : whole
  })
}

/** They are asked for under the name of the list of these bills, by when they were written and without pages. */
export function orBillsToCall([kind]: number[], list: Route): Route {
  if (!(kind in headKeys)) return list
  const own = listOf(kind)
  return either(({ data }) => (data.createTime_begin && !data.pageNo ? own : list))
}

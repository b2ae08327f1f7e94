import { billKinds } from '@rules/bill/kinds'
import { billGroups } from '@rules/bill/numbers'
import { billStatus, execution } from '@rules/bill/types'
import { pageOf, type Routes } from '../core/api'
import type { Filters } from './query'
import { unsettled, viewable } from './documents'
import { queryRoute } from './report'
import { billHeads } from './sources'

/** The to-do lists of the home page. A row only names the kind of a waiting bill, because the page just counts them. */

const longestPage = 20_000

const waiting = (kinds: number[], asks: Filters, where: string[] = []) =>
  queryRoute(
    {
      menu: '今日要办',
      over: billHeads,
      scope: { where },
      scopeOf: (call) => ({ asks: { ...asks, kind: viewable(call, kinds) } }),
    },
    (rows, { call }) => {
      const counts = [...rows.groups('kind', { count: '1' })]
      const all = counts.flatMap(([billType, { count }]) => Array(count).fill({ billType }))
      return pageOf(all, call.data, longestPage)
    },
  )

const audited = { status: [billStatus.audited] }
const path = 'GET /home/home/todayNeedDo'

export default {
  [`${path}/getUnCheckedByPage`]: waiting(Object.keys(billKinds).map(Number), { status: [billStatus.saved] }),
  [`${path}/getUnSentByPage`]: waiting(billGroups.orders, { ...audited, execution: [execution.open] }),
  [`${path}/getUnPayedByPage`]: waiting(billGroups.sales, audited, [unsettled]),
  [`${path}/getUnPaymentByPage`]: waiting(billGroups.purchases, audited, [unsettled]),
} satisfies Routes

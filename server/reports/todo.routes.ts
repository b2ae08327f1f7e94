import { billKinds } from '@rules/bill/kinds'
import { billGroups } from '@rules/bill/numbers'
import { billStatus, execution } from '@rules/bill/types'
import { pageOf, type Routes } from '../core/api'
import type { Filters } from './query'
import { unsettled, viewable } from './documents'
import { reading } from './report'
import { billHeads } from './sources'

/** The bills that wait for something, of the kinds that the user may view. Each tells no more than its kind. */

const longestPage = 20_000

const waiting = (kinds: number[], asks: Filters, where: string[] = []) =>
  reading(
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

/*
 * Answers four lists with one grouped query each: the database counts the matching bills by kind,
 * and the counts are spread out again into one small row per bill before paging. The lists differ
 * only in their kinds, states and extra SQL conditions. The kinds pass through viewable for each
 * call, so the result depends on who asks.
 */
import { billKinds } from '@rules/bill/kinds'
import { billGroups } from '@rules/bill/numbers'
import { billStatus, execution, preAudited } from '@rules/bill/types'
import { pageOf, type Routes } from '../core/api'
import type { Filters } from './query'
import { unsettled, viewable } from './billList'
import { queryRoute } from './report'
import { billHeads } from './sources'

/** The to-do lists of the home page. A row has only the kind of its bill, because the page merely counts the bills. */

const longestPage = 20_000

const todoList = (kinds: number[], filters: Filters, conditions: string[] = []) =>
  queryRoute(
    {
      menu: '今日要办',
      source: billHeads,
      scope: { where: conditions },
      scopeOf: (call) => ({ filters: { ...filters, kind: viewable(call, kinds) } }),
    },
    (rows, { call }) => {
      const counts = [...rows.groups('kind', { count: '1' })]
      // Counts of 2 for kind 5 and 1 for kind 6 become three rows: 5, 5, 6.
      const all = counts.flatMap(([billType, { count }]) => Array(count).fill({ billType }))
      return pageOf(all, call.data, longestPage)
    },
  )

const audited = { status: [billStatus.audited] }
const path = 'GET /home/home/todayNeedDo'

export default {
  [`${path}/getUnCheckedByPage`]: todoList(Object.keys(billKinds).map(Number), {
    status: [billStatus.saved, preAudited],
  }),
  [`${path}/getUnSentByPage`]: todoList(billGroups.orders, { ...audited, execution: [execution.open] }),
  [`${path}/getUnPayedByPage`]: todoList(billGroups.sales, audited, [unsettled]),
  [`${path}/getUnPaymentByPage`]: todoList(billGroups.purchases, audited, [unsettled]),
} satisfies Routes

import { billKinds } from '@rules/bill/kinds'
import { billStatus } from '@rules/bill/types'
import { may } from '../access/books'
import { browse } from '../bills/actions'
import type { Call, Routes } from '../core/api'
import { field, read } from '../core/input'
import type { Asked } from './asked'
import { listing } from './report'
import { billHeads } from './sources'
import { purchasePrices } from './trade'
import { amount, summed } from './written'

/** The lists in which bills are found again, each with what all its bills come to. */

const settlement = {
  collectionState: field.oneOf('收款状态', ['0', '1'], ''),
  /** 3 stands for the voided ones. */
  closingStatus: field.oneOf('结算状态', ['0', '1', '2', '3'], ''),
}

/** Sales are collected or not; purchases are settled, settled in part or open. */
function scopeOf({ data, member }: Call, { kind }: Asked) {
  const { collectionState, closingStatus } = read(settlement, data)
  const voided = closingStatus === '3'
  return {
    asks: {
      kind: kind!.filter((type) => may(member, billKinds[type].menu, 'view')),
      ...(voided && { status: [billStatus.voided] }),
    },
    where: [
      Boolean(collectionState) && `closing ${collectionState === '1' ? '=' : '<>'} '2'`,
      Boolean(closingStatus) && !voided && `closing = '${closingStatus}'`,
    ],
  }
}

/** The amounts of bills with goods are costs, unless the goods are sold. */
const showsCosts = (kind: number) => Boolean(billKinds[kind].group) && billKinds[kind].trade !== 'sells'

function listRoutes(path: string, kinds: number[]): Routes {
  const { rows, totals } = listing({
    menu: kinds.map((kind) => billKinds[kind].menu),
    over: billHeads,
    kinds,
    names: { execution: ['performState', 'status'] },
    scope: { search: ['bill', 'partner'] },
    scopeOf,
    sums: summed('due'),
    row: ({ id }, { bill }) => bill(id).head,
    totals: ({ due }) => ({ billAccount: amount(due) }),
    costs: kinds.some(showsCosts) ? purchasePrices : [],
  })
  // The editors step from bill to bill under the same names.
  const listOrStep = {
    ...rows,
    answer: (call: Call) => (call.data.orderFlag ? browse(call, kinds) : rows.answer(call)),
  }
  const lists = ['queryPageList', 'list', 'queryRecords']
  return Object.assign(
    {},
    ...lists.map((list) => ({ [`GET ${path}/${list}`]: listOrStep, [`GET ${path}/${list}Total`]: totals })),
  )
}

const paths = new Map<string, number[]>()
for (const { path, type } of Object.values(billKinds)) paths.set(path, [...(paths.get(path) ?? []), type])

export default Object.assign({}, ...[...paths].map(([path, kinds]) => listRoutes(path, kinds))) as Routes

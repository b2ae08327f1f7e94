import { billKinds } from '@rules/bill/kinds'
import { billStatus } from '@rules/bill/types'
import { browse } from '../bills/actions'
import { families } from '../bills/families'
import type { Call, Routes } from '../core/api'
import { field, read } from '../core/input'
import type { Names } from './asked'
import { accountsOf, throughAccount, wholeAdjustment } from './adjustments'
import { orToCall } from './billsToCall'
import { orToInvoice } from './billsToInvoice'
import { amountsToHide, documents, showsCosts, withTotals } from './documents'
import { withoutCosts, type Context, type Row } from './report'
import type { Sums } from './selection'
import { billHeads } from './sources'
import { purchasePrices } from './trade'
import { amount, summed } from './written'

/** The lists of whole bills, each with what all its bills come to. */

const settlement = {
  collectionState: field.oneOf('收款状态', ['0', '1'], ''),
  /** 3 stands for the voided ones. */
  closingStatus: field.oneOf('结算状态', ['0', '1', '2', '3'], ''),
}

/** Sales are collected or not; purchases are settled, settled in part or open. */
function bySettlement({ data }: Call) {
  const { collectionState, closingStatus } = read(settlement, data)
  if (collectionState === '1') return { where: ["closing = '2'"] }
  if (closingStatus === '3') return { asks: { status: [billStatus.voided] } }
  if (closingStatus) return { where: [`closing = '${closingStatus}'`] }
  return { where: [collectionState === '0' && "closing <> '2'"] }
}

/** The to-do lists send the states of all kinds to each; only its own names count. */
const ownNames: Record<string, Names> = {
  [billKinds[1].path]: { statuses: ['purchaseOrderStatus'], execution: ['status'] },
  [billKinds[2].path]: { statuses: ['buyOrderStatus'], execution: [] },
  [billKinds[5].path]: { statuses: ['orderState'] },
  [billKinds[6].path]: { statuses: ['orderStatus'], execution: [] },
}

const totalDue = ({ due }: Sums<'due'>, { call, asked }: Context) =>
  withoutCosts(call, { billAccount: amount(due) }, asked.kind!.some(showsCosts) ? purchasePrices : [])

const isOrder = (kind: number) => kind === 1 || kind === 5

function listRoutes(path: string, kinds: number[]): Routes {
  const { rows, totals } = documents({
    over: billHeads,
    kinds,
    names: ownNames[path],
    scope: { search: ['bill', 'partner'] },
    scopeOf: kinds.some(isOrder) ? undefined : bySettlement,
    sums: summed('due'),
    row: ({ id }, { bill }) => bill(id).head,
    totals: totalDue,
    costsOf: amountsToHide,
  })
  // The editors step from bill to bill under the same names.
  const listOrStep = {
    ...rows,
    answer: (call: Call) => (call.data.orderFlag ? browse(call, kinds) : rows.answer(call)),
  }
  const taken = families.find((family) => family.kinds.includes(kinds[0]))?.actions(kinds[0]) ?? {}
  const lists = ['queryPageList', 'list'].filter((list) => !(`GET ${list}` in taken))
  return Object.assign(
    {},
    ...lists.map((list) =>
      withTotals(`${path}/${list}`, { rows: orToCall(kinds, orToInvoice(kinds, listOrStep)), totals }),
    ),
  )
}

const paths = new Map<string, number[]>()
for (const { path, type } of Object.values(billKinds)) paths.set(path, [...(paths.get(path) ?? []), type])

const expenses = documents({
  over: billHeads,
  kinds: [27, 28],
  sums: summed('paid'),
  row: ({ id }, { bill }) => ({ ...bill(id).head, bankId_dictText: accountsOf(id) }),
  totals: ({ paid }) => ({ payPrice: amount(paid) }),
})

const shown = { showRedFlag: field.flag('显示红冲单据'), showCancelFlag: field.flag('显示作废单据') }

/** Bills of one kind that is named by its number; a status that is asked for wins over what is hidden. */
const billSearch = documents({
  over: billHeads,
  kinds: Object.keys(billKinds).map(Number),
  names: { kinds: ['billTypeId'], statuses: ['billStatus'] },
  scope: { search: ['bill', 'partner', 'goods', 'handler'] },
  scopeOf({ data }, { status, account }) {
    const { showRedFlag, showCancelFlag } = read(shown, data)
    const hidden = [!showRedFlag && billStatus.reversed, !showCancelFlag && billStatus.voided]
    return {
      asks: { status: status ?? Object.values(billStatus).filter((one) => !hidden.includes(one)) },
      where: [Boolean(account) && throughAccount('id')],
    }
  },
  row: ({ id, kind }, { bill }) => ({ ...bill(id).head, ...wholeAdjustment(kind, bill(id)) }),
  costsOf: amountsToHide,
  sums: summed('due'),
  totals: totalDue,
})

/** No other request tells what these bills come to. */
const billQuery = {
  ...billSearch.rows,
  answer: (call: Call) => ({ ...(billSearch.rows.answer(call) as Row), ...(billSearch.totals.answer(call) as Row) }),
}

export default Object.assign(
  {
    ...withTotals(`${billKinds[27].path}/orderManageList`, expenses),
    'GET /hmxStorehouseGoods/hmxStorehouseGoods/billQuery': billQuery,
    'POST /elasticsearchOrder/queryByOrder': billSearch.rows,
  },
  ...[...paths].map(([path, kinds]) => listRoutes(path, kinds)),
) as Routes

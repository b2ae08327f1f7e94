import type { Menu } from '@rules/menus'
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import { billStatus } from '@rules/bill/types'
import type { Routes } from '../core/api'
import { partnerCodes } from '../records/partnerCodes'
import { aboutWarehouse, byGoods } from './groupings'
import { orderSums, progressFigures } from './orders'
import { listing, summary, type Context, type Listing } from './report'
import { select, type Found, type Scope } from './selection'
import { billLines, bookedValue } from './sources'
import { lineAtValue } from './stockLines'
import { purchasePrices } from './trade'
import { amount, quantity } from './formats'

/** Reports on plans, pickings, material returns and finished goods, at their booked values. */

const { plan, picking, materialReturn, finishedGoods: finishing } = billTypes

/** The date of a bill, with the time of its creation if that was on the same day. The pages have one field for both. */
function dated({ bill: id, date }: Found, { bill }: Context) {
  const written = bill(id).stored.createOrderDate
  return { createOrderDate: written?.startsWith(date) ? written : date }
}

/** Takes the place of the due date, because the second period of this page is that in which plans were finished. */
const finishedOn = '(SELECT finished FROM bill WHERE bill.id = line.bill)'

const planLines = listing({
  menu: '生产计划单明细查询',
  over: { ...billLines, columns: { ...billLines.columns, dueDate: finishedOn } },
  kinds: [plan],
  names: { execution: ['status'] },
  scope: { search: ['bill', 'partner', 'goods'] },
  sums: orderSums,
  row(found, context) {
    const { withLine, line } = context.bill(found.bill)
    const { deliverNumber, notDeliverNumber } = progressFigures(context.own, line(found.id)!.unitScale)
    return {
      ...withLine(found.id),
      ...dated(found, context),
      finishedCount: deliverNumber,
      unfinishCount: notDeliverNumber,
      materialCode: partnerCodes.first({ companyId: found.partner, goodsId: found.goods })?.outerGoodsNumber,
    }
  },
})

/** Leaves out the lines of a picking that only name the products for which materials are taken. */
const moved = (kind: number) =>
  ({ search: ['bill', 'goods'], where: [kind === picking && "side = 'out'"] }) satisfies Scope

/** One row for each goods, with the names of its warehouses. */
const statistics = (menu: Menu, kind: number) =>
  summary({
    menu,
    over: billLines,
    kinds: [kind],
    scope: { ...moved(kind), asks: { status: [billStatus.audited] } },
    by: byGoods,
    sums: { number: 'number', value: bookedValue },
    largest: { sum: 'number', shownAs: 'number' },
    figures({ number, value }, { id, asked }) {
      const places = select(billLines, { ...asked, goods: [id!] }, moved(kind)).groups('storehouse', {})
      return {
        id,
        number: quantity(number),
        allPrice: amount(value),
        price: amount(value),
        hmxStorehouseId_dictText: [...places.keys()].map((place) => aboutWarehouse(place).storehouseName).join('、'),
      }
    },
    costs: ['allPrice', 'price'],
  })

const lines = (menu: Menu, kind: number, own: (found: Found) => object, names?: Listing<never>['names']) =>
  listing({
    menu,
    over: billLines,
    kinds: [kind],
    names,
    scope: moved(kind),
    sums: { value: bookedValue },
    row: (found, context) => ({
      ...lineAtValue(context.own.value, found, context),
      ...dated(found, context),
      ...own(found),
    }),
    costs: purchasePrices,
  })

const picked = lines('生产领料明细查询', picking, () => ({ claimMaterialType_dictText: billKinds[picking].name }), {
  statuses: ['status'],
})

/** The progress of a finished goods receipt. Its audit completes it. */
const progress: Record<number, string> = { [billStatus.saved]: '未完成', [billStatus.audited]: '已完成' }

const finished = lines('生产成品入库明细查询', finishing, ({ status }) => ({
  orderType: billKinds[finishing].name,
  status_dictText: progress[status] ?? '已终止',
}))

const pickings = 'GET /hmxClaimMaterialOrderInfo/hmxClaimMaterialOrderInfo'
const returns = 'GET /hmxReturnedMaterialOrder/hmxReturnedMaterialOrderInfo'
const receipts = 'GET /hmxProductReceive/hmxProductReceive'

export default {
  'POST /hmxProductionPlan/hmxProductionPlan/queryProductionPlanDetail': planLines.rows,
  [`${pickings}/statistics`]: statistics('生产领料出库单统计', picking).rows,
  [`${pickings}/queryDetail`]: picked.rows,
  [`${returns}/statistics`]: statistics('生产退料入库单统计', materialReturn).rows,
  [`${receipts}/productReceiveCount`]: statistics('生产成品入库单统计', finishing).rows,
  [`${receipts}/productReceiveDetail`]: finished.rows,
} satisfies Routes as Routes

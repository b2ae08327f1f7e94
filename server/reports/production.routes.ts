import type { Menu } from '@rules/menus'
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import { billStatus } from '@rules/bill/types'
import type { Routes } from '../core/api'
import { partnerCodes } from '../records/partnerCodes'
import type { FilterFields } from './query'
import { aboutWarehouse, byGoods } from './groupings'
import { orderSums, progressFigures } from './orders'
import { listing, summary, type ReportContext } from './report'
import { select, type DbRow, type Scope } from './selection'
import { billLines, bookedValue } from './sources'
import { lineAtValue } from './stockLines'
import { purchasePrices } from './trade'
import { amount, quantity } from './formats'

/** Reports on plans, pickings, material returns and finished goods, at their booked values. */

const { plan, picking, materialReturn, finishedGoods: finishing } = billTypes

/** The date of a bill, with the time of its creation if that was on the same day. The pages have one field for both. */
function dateField({ bill: id, date }: DbRow, { bill }: ReportContext) {
  const created = bill(id).stored.createOrderDate
  return { createOrderDate: created?.startsWith(date) ? created : date }
}

/** Replaces the due date, because the second period on this page filters by the day on which a plan was finished. */
const finishedOn = '(SELECT finished FROM bill WHERE bill.id = line.bill)'

const planLines = listing({
  menu: '生产计划单明细查询',
  source: { ...billLines, columns: { ...billLines.columns, dueDate: finishedOn } },
  kinds: [plan],
  filterFields: { execution: ['status'] },
  scope: { search: ['bill', 'partner', 'goods'] },
  sums: orderSums,
  row(dbRow, context) {
    const { withLine, line } = context.bill(dbRow.bill)
    const { deliverNumber, notDeliverNumber } = progressFigures(context.figures, line(dbRow.id)!.unitScale)
    return {
      ...withLine(dbRow.id),
      ...dateField(dbRow, context),
      finishedCount: deliverNumber,
      unfinishCount: notDeliverNumber,
      materialCode: partnerCodes.first({ companyId: dbRow.partner, goodsId: dbRow.goods })?.outerGoodsNumber,
    }
  },
})

/** Leaves out the lines of a picking that only name the products for which the materials are picked. */
const movedLines = (kind: number) =>
  ({ search: ['bill', 'goods'], where: [kind === picking && "side = 'out'"] }) satisfies Scope

/** The lines, read by goods: each row of the summary reads those of its own. */
const linesByGoods = { ...billLines, rows: 'SELECT * FROM line INDEXED BY line_goods' }

/** One row for each goods, with the names of its warehouses. */
const statistics = (menu: Menu, kind: number) =>
  summary({
    menu,
    source: billLines,
    kinds: [kind],
    scope: { ...movedLines(kind), filters: { status: [billStatus.audited] } },
    by: byGoods,
    sums: { number: 'number', value: bookedValue },
    sortBy: { sum: 'number', field: 'number' },
    figures({ number, value }, { id, query }) {
      const warehouses = select(linesByGoods, { ...query, goods: [id!] }, movedLines(kind)).groups('storehouse', {})
      return {
        id,
        number: quantity(number),
        allPrice: amount(value),
        price: amount(value),
        hmxStorehouseId_dictText: [...warehouses.keys()].map((id) => aboutWarehouse(id).storehouseName).join('、'),
      }
    },
    costs: ['allPrice', 'price'],
  })

const lines = (menu: Menu, kind: number, moreFields: (dbRow: DbRow) => object, filterFields?: FilterFields) =>
  listing({
    menu,
    source: billLines,
    kinds: [kind],
    filterFields,
    scope: movedLines(kind),
    sums: { value: bookedValue },
    row: (dbRow, context) => ({
      ...lineAtValue(context.figures.value, dbRow, context),
      ...dateField(dbRow, context),
      ...moreFields(dbRow),
    }),
    costs: purchasePrices,
  })

const picked = lines('生产领料明细查询', picking, () => ({ claimMaterialType_dictText: billKinds[picking].name }), {
  statuses: ['status'],
})

/** The progress of a finished goods receipt, which its audit completes, by bill status. */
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

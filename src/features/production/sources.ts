import type { Source } from '@/features/bill/callIn'
import { figure, records, text, type Wire } from '@/features/bill/wire'
import { changeLine, freshLine } from '@/features/lines/lines'
import { isRead, readLine } from '@/features/lines/wire'
import type { Params } from '@/platform/stack'
import type { BillLine, Side, TradeBill } from '@rules/bill/types'
import { pickings, plans, salesOrders, type SourceKind } from './sourceKinds'
import { plainPrices, type ProductionBill } from './wire'

/** The bills that production calls in: an order is planned, a plan is picked for and received, a picking comes back. */

const picker = (params: Params): [string, Params] => [
  '/pages/productionManage/productionPlanAdjustment/productionPlanAdjustment',
  params,
]

const chosenIn = (source: Wire, { lines }: SourceKind) => records(source[lines]).filter(({ selected }) => selected)

const priceOf = ({ salePrice, retailPrice, price }: Wire) => salePrice ?? retailPrice ?? price

const plain = (given: Wire): Wire => ({ ...given, ...plainPrices(priceOf(given)) })

/** Nothing in production is given away. */
function called(given: Wire, side: Side, changes: Partial<BillLine> = {}): BillLine {
  const line = readLine({ ...given, salePrice: priceOf(given) }, side)
  return freshLine(line, side !== 'none', { callDocumentId: line.id, isGive: false, ...changes })
}

const partnerOf = (source: Wire) => ({
  hmxCompanyId: text(source.hmxCompanyId),
  hmxCompanyName: text(source.hmxCompanyId_dictText),
})
const handlerOf = (source: Wire) => ({
  sysUserId: text(source.sysUserId),
  sysUserName: text(source.sysUserId_dictText),
})

/** Lines that name no warehouse take the given one. */
const within = (hmxStorehouseId: unknown) => (line: BillLine) => ({
  ...line,
  hmxStorehouseId: line.hmxStorehouseId || text(hmxStorehouseId),
})

export const orderToPlan: Source<TradeBill> = {
  kind: salesOrders.kind,
  picker: picker({ title: '销售订单', from: 'productionPlan', callback: 'handleCallBillData' }),
  bring: (order) => ({
    orderNumber: text(order.orderNumber),
    head: { ...partnerOf(order), ...handlerOf(order), hmxStorehouseId: text(order.hmxStorehouseId) },
    lines: chosenIn(order, salesOrders)
      .map((line) => called(line, 'none', { useNumber: figure(line.number), remark: text(line.goodsRemark) }))
      .map(within(order.hmxStorehouseId)),
  }),
}

export const planToPicking: Source<ProductionBill> = {
  kind: plans.kind,
  picker: picker({ from: 'productionPicking' }),
  bring: (plan) => ({
    orderNumber: text(plan.orderNumber),
    head: { ...partnerOf(plan), ...handlerOf(plan), planStorehouseId: text(plan.hmxStorehouseId) },
    lines: chosenIn(plan, plans).map((line) =>
      called(plain(line), 'none', {
        number: figure(line.unfinishCount ?? line.count ?? 1),
        useNumber: figure(line.number),
      }),
    ),
  }),
}

export const planToReceipt: Source<ProductionBill> = {
  kind: plans.kind,
  picker: picker({ from: 'productionWarehousing' }),
  bring: (plan) => ({
    orderNumber: text(plan.orderNumber),
    head: { ...handlerOf(plan), hmxStorehouseId: text(plan.hmxStorehouseId) },
    waiting: chosenIn(plan, plans).map(({ waitingNumber }) => text(waitingNumber)),
    lines: chosenIn(plan, plans)
      .map((line) => called(line, 'in', { number: figure(line.unfinishCount), useNumber: figure(line.number) }))
      .map(within(plan.hmxStorehouseId)),
  }),
}

/** The pieces that were picked come back under their own serial numbers. */
function comingBack(picked: Wire, remark: string): BillLine {
  const line = called(plain(picked), 'in', { remark })
  const { number, serialNumberList } = readLine(picked, 'out')
  const serials = serialNumberList.filter(isRead).map((serial) => ({ ...serial, id: undefined }))
  if (serials.length) changeLine(line, { number, serialNumberList: serials })
  return line
}

/** Each line tells where it comes from, and the head keeps what it has. */
export const pickingToReturn: Source<ProductionBill> = {
  kind: pickings.kind,
  picker: picker({ title: '生产领料单' }),
  bring(picking, bill) {
    const hmxStorehouseId = bill.hmxStorehouseId || text(picking.hmxStorehouseId)
    const remark = `调生产领料单${text(picking.orderNumber)};`
    return {
      head: { hmxStorehouseId, ...(!bill.sysUserId && handlerOf(picking)) },
      lines: records(picking[pickings.lines])
        .map((line) => comingBack(line, remark))
        .map(within(hmxStorehouseId)),
    }
  },
}

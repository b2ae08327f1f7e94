import type { Source } from '@/features/bill/callIn'
import { figure, records, text, type Wire } from '@/features/bill/wire'
import { copyLine } from '@/features/lines/billLine'
import { isLoaded, readLine } from '@/features/lines/wire'
import type { Params } from '@/platform/stack'
import type { BillLine, Side, TradeBill } from '@rules/bill/types'
import { pickings, plans, salesOrders, type SourceKind } from './sourceKinds'
import { plainPrices, type ProductionBill } from './wire'

/** Calling in (调单) for production: orders into plans, plans into pickings and receipts, pickings into returns. */

const picker = (params: Params): [string, Params] => [
  '/pages/productionManage/productionPlanAdjustment/productionPlanAdjustment',
  params,
]

/** The lines that the user has chosen. Finished lines of a plan stay out, unless he has chosen no others. */
function selectedLines(source: Wire, { lines }: SourceKind): Wire[] {
  const chosen = records(source[lines]).filter(({ selected }) => selected)
  const open = chosen.filter(({ unfinishCount = 1 }) => figure(unfinishCount))
  return open.length ? open : chosen
}

const priceOf = ({ salePrice, retailPrice, price }: Wire) => salePrice ?? retailPrice ?? price

/** Removes discount and tax from a source line. Those of a customer do not change what a product costs. */
const withPlainPrices = (line: Wire): Wire => ({ ...line, ...plainPrices(priceOf(line)) })

/** Converts a line of the source bill for a production bill. No line there is marked as a gift, so gifts cost 0. */
function calledInLine(sourceLine: Wire, side: Side, changes: Partial<BillLine> = {}): BillLine {
  const line = readLine({ ...sourceLine, salePrice: priceOf(sourceLine) }, side)
  const prices = line.isGive ? plainPrices(0) : {}
  const unlinked = { templateId: undefined, neededFor: undefined, isGive: false }
  return copyLine(line, false, { callDocumentId: line.id, ...unlinked, ...prices, ...changes })
}

const partnerOf = (source: Wire) => ({
  hmxCompanyId: text(source.hmxCompanyId),
  hmxCompanyName: text(source.hmxCompanyId_dictText),
})
const handlerOf = (source: Wire) => ({
  sysUserId: text(source.sysUserId),
  sysUserName: text(source.sysUserId_dictText),
})

/** Sets the warehouse of lines that have none. */
const withStorehouse = (hmxStorehouseId: unknown) => (line: BillLine) => ({
  ...line,
  hmxStorehouseId: line.hmxStorehouseId || text(hmxStorehouseId),
})

export const orderToPlan: Source<TradeBill> = {
  kind: salesOrders.kind,
  picker: picker({ title: '销售订单', from: 'productionPlan', callback: 'handleCallBillData' }),
  bring: (order) => ({
    orderNumber: text(order.orderNumber),
    head: { ...partnerOf(order), ...handlerOf(order), hmxStorehouseId: text(order.hmxStorehouseId) },
    lines: selectedLines(order, salesOrders)
      .map((line) => calledInLine(line, 'none', { useNumber: figure(line.number) }))
      .map(withStorehouse(order.hmxStorehouseId)),
  }),
}

export const planToPicking: Source<ProductionBill> = {
  kind: plans.kind,
  picker: picker({ from: 'productionPicking' }),
  bring: (plan) => ({
    orderNumber: text(plan.orderNumber),
    head: { ...partnerOf(plan), ...handlerOf(plan), planStorehouseId: text(plan.hmxStorehouseId) },
    lines: selectedLines(plan, plans).map((line) =>
      calledInLine(withPlainPrices(line), 'none', {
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
    lines: selectedLines(plan, plans)
      .map((line) =>
        calledInLine(withPlainPrices(line), 'in', {
          number: figure(line.unfinishCount),
          useNumber: figure(line.number),
        }),
      )
      .map(withStorehouse(plan.hmxStorehouseId)),
  }),
}

/** Converts a line of a picking into a line of a material return. It keeps the serial numbers of the picked pieces. */
function returnedLine(picked: Wire, remark: string): BillLine {
  const line = calledInLine(withPlainPrices(picked), 'in', { remark })
  const serials = readLine(picked, 'out').serialNumberList.filter(isLoaded)
  return { ...line, serialNumberList: serials.map((serial) => ({ ...serial, id: undefined })) }
}

/** Calls pickings into a material return. The number of the picking is noted in each line, not in the head. */
export const pickingToReturn: Source<ProductionBill> = {
  kind: pickings.kind,
  picker: picker({ title: '生产领料单' }),
  bring(picking, bill) {
    const hmxStorehouseId = bill.hmxStorehouseId || text(picking.hmxStorehouseId)
    const remark = `调生产领料单${text(picking.orderNumber)};`
    return {
      head: { hmxStorehouseId, ...(!bill.sysUserId && handlerOf(picking)) },
      lines: records(picking[pickings.lines])
        .map((line) => returnedLine(line, remark))
        .map(withStorehouse(hmxStorehouseId)),
    }
  },
}

import type { BillRequests } from '@/features/bill/definition'
import { figure, text, yesIsOne, yesIsZero, type HeadNames, type Wire } from '@/features/bill/wire'
import { writeSerials } from '@/features/lines/wire'
import { openQuantity } from '@rules/bill/amounts'
import { billTypes, carrierItems } from '@rules/bill/numbers'
import type { BillLine, Consent, Side } from '@rules/bill/types'
import { carrierParts, exchangeParts, orderParts, type PartsWriter } from './requestParts'

/** The field names and fixed values of purchase and sales bills in requests and replies, by type of bill. */

interface Names extends HeadNames {
  execution: string
  dueDate?: string
  storehouse: string
  outStorehouse?: string
  discountRate: string
  rebate: string
  paid: string
  total: string
  due: string
  owed: string
}

interface LineWire {
  /** Renames the fields of a line in a reply to the usual ones, and returns the line with its side. */
  read(line: Wire): [Wire, Side]
  /** The fields of a line in a request that only this type has. */
  write(line: BillLine, consent: Consent): Wire
  /** The direction of colours and sizes, if it is not that of the line. Lines of orders have none. */
  cells?: 'in' | 'out'
  /** The fields with the executed or returned quantity, and with the open one. */
  executed: string
  open: string
}

interface TradeFormat extends Pick<BillRequests, 'read' | 'edit'> {
  /** The key of the head in a request or reply, and the key of the lines in the head. */
  head: string
  lines: string
  /** The key of the head in a reply, if it is not the same as in a request. */
  replyHead?: string
  /** The parameter with the bill type for reading the previous or next bill, because several types share a path. */
  browseParams?: { type: string }
  names: Names
  line: LineWire
  /** Fixed fields of the head, and the consent flags that are sent with it. */
  fixedFields: Wire
  consentFlags: (keyof Consent)[]
  /** The direction of the payment: 1 incoming, 2 outgoing. */
  payType: 1 | 2
  parts: PartsWriter
}

const direction = (side: Side) => (side === 'in' ? '1' : '2')
/** The side of a line, from its field in the reply, unless all lines of the bill have the same side (`only`). */
const sideFromMark = (mark: unknown, only?: Side): Side => only ?? (text(mark) === '1' ? 'in' : 'out')

const soldLine = ({ isGive }: BillLine, { compulsory }: Consent) => ({
  isGive: yesIsZero(isGive),
  isGift: yesIsZero(isGive),
  compulsory: yesIsOne(compulsory),
})
const deliveredFields = { executed: 'deliverNumber', open: 'notDeliverNumber' }
const arrivedFields = { executed: 'arrivalNumber', open: 'notArrivalNumber' }

const salesNames = { discountRate: 'orderRebate', rebate: 'orderDiscountPrice' }
const purchaseNames = { discountRate: 'discountRate', rebate: 'rebatePrice' }
const amountNames = { execution: 'status', total: 'allPrice', due: 'receivablePrice', owed: 'owePrice' }
const storehouseNames = { storehouse: 'hmxStorehouseId', outStorehouse: 'hmxOutStorehouseId' }

const sales = (type: number, parts: PartsWriter, only?: Side): TradeFormat => ({
  head: 'saleStorehouseOrderPage',
  lines: 'hmxSaleStorehouseOrderInfoList',
  read: 'getBuyOrderById',
  edit: 'PUT',
  browseParams: { type: String(type) },
  names: {
    ...salesNames,
    ...amountNames,
    ...(only ? { storehouse: 'hmxOutStorehouseId' } : storehouseNames),
    status: 'orderStatus',
    date: 'outTime',
    paid: 'collectionPrice',
  },
  line: {
    ...deliveredFields,
    read: (line) => [line, sideFromMark(line.saleOrderType, only)],
    write: (line, consent) => ({
      ...soldLine(line, consent),
      ...writeSerials(line),
      saleOrderType: direction(line.side),
    }),
  },
  fixedFields: { orderType: String(type), invoiceType: '0', orderStatus_dictText: '待审核' },
  consentFlags: ['compulsoryCredit', 'negativeInventory'],
  payType: 1,
  parts,
})

const atGoodsPrice = (line: Wire) => ({ ...line, salePrice: line.goodsPrice ?? line.salePrice })

const purchases = (type: number, parts: PartsWriter, only?: Side): TradeFormat => ({
  head: 'buyOrderPage',
  lines: 'hmxBuyOrderInfoList',
  read: 'getBuyOrderById',
  edit: 'PUT',
  browseParams: { type: String(type) },
  names: {
    ...purchaseNames,
    ...amountNames,
    ...(only ? { storehouse: 'hmxStorehouseId' } : storehouseNames),
    status: 'buyOrderStatus',
    date: 'putTime',
    paid: 'payPrice',
  },
  line: {
    ...arrivedFields,
    read: (line) => [{ ...atGoodsPrice(line), isGive: line.isGift ?? line.isGive }, sideFromMark(line.status, only)],
    write: (line) => ({
      ...writeSerials(line),
      isGift: yesIsZero(line.isGive),
      compulsory: line.passthrough?.compulsory ?? '0',
      status: direction(line.side),
    }),
  },
  fixedFields: { buyType: String(type), invoiceType: '0' },
  consentFlags: ['compulsoryCredit', 'negativeInventory'],
  payType: 2,
  parts,
})

const orderNames = { date: 'orderTime', storehouse: 'hmxStorehouseId', paid: 'depositPrice', due: 'purchaseOrderPrice' }

const salesOrder: TradeFormat = {
  head: 'saleOrderPage',
  lines: 'hmxSaleOrderInfoList',
  read: 'getOrderById',
  edit: 'POST',
  names: {
    ...salesNames,
    ...orderNames,
    status: 'orderState',
    execution: 'performState',
    backDated: 'isSupplement',
    creator: 'createUserName',
    dueDate: 'deliverTime',
    total: 'orderAllPrice',
    owed: 'arrearsPrice',
  },
  line: {
    ...deliveredFields,
    cells: 'out',
    read: (line) => [line, 'none'],
    write: (line, consent) => ({ ...soldLine(line, consent), deliverTime: line.dueDate || undefined }),
  },
  fixedFields: { type: 1 },
  consentFlags: ['compulsoryCredit', 'negativeInventory'],
  payType: 1,
  parts: orderParts,
}

const purchaseOrder: TradeFormat = {
  head: 'purchaseOrderPage',
  lines: 'hmxPurchaseOrderInfoList',
  read: 'getPurchaseOrderById',
  edit: 'POST',
  names: { ...purchaseNames, ...amountNames, ...orderNames, status: 'purchaseOrderStatus', dueDate: 'arrivalTime' },
  line: {
    ...arrivedFields,
    cells: 'in',
    read: (line) => [atGoodsPrice(line), 'none'],
    write: (line) => ({ isGive: yesIsZero(line.isGive), arrivalTime: line.dueDate || undefined }),
  },
  fixedFields: { type: 1 },
  consentFlags: ['compulsoryCredit'],
  payType: 2,
  parts: orderParts,
}

const productionPlan: TradeFormat = {
  ...salesOrder,
  head: 'productionPlanPage',
  replyHead: 'productionPlanOrderPage',
  lines: 'hmxProductionPlanInfoList',
  names: { ...salesOrder.names, dueDate: undefined },
  line: {
    executed: 'finishedCount',
    open: 'unfinishCount',
    cells: 'in',
    read: (line) => [{ ...line, isGive: false }, 'none'],
    write(line) {
      const orderedCount = figure(line.passthrough?.orderedCount)
      return { isGive: '1', orderedCount, unorderCount: openQuantity({ ...line, executed: orderedCount }) }
    },
  },
  fixedFields: { type: 1, rebatePrice: 0 },
  consentFlags: ['compulsoryCredit'],
}

const collects = { item: carrierItems.collects, payType: 1, amount: 'collectionPrice' } as const
const pays = { item: carrierItems.pays, payType: 2, amount: 'payPrice' } as const

export const tradeFormats: Record<number, TradeFormat> = {
  [billTypes.purchaseOrder]: purchaseOrder,
  [billTypes.receipt]: purchases(
    billTypes.receipt,
    carrierParts({ isDeposit: 0, carrier: pays, freightPayType: 2 }),
    'in',
  ),
  [billTypes.purchaseReturn]: purchases(
    billTypes.purchaseReturn,
    carrierParts({ isDeposit: 0, carrier: collects, freightPayType: 1 }),
    'out',
  ),
  [billTypes.purchaseExchange]: purchases(
    billTypes.purchaseExchange,
    exchangeParts({ isDeposit: 0, allPrice: () => 0 }),
  ),
  [billTypes.salesOrder]: salesOrder,
  [billTypes.delivery]: sales(
    billTypes.delivery,
    carrierParts({ isDeposit: 1, carrier: collects, freightPayType: 2 }),
    'out',
  ),
  [billTypes.salesReturn]: sales(
    billTypes.salesReturn,
    carrierParts({ isDeposit: 1, carrier: pays, freightPayType: 2 }),
    'in',
  ),
  [billTypes.salesExchange]: sales(billTypes.salesExchange, exchangeParts({ isDeposit: 1, allPrice: (due) => due })),
  [billTypes.plan]: productionPlan,
}

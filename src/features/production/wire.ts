import type { BillRequests } from '@/features/bill/definition'
import { figure, withoutFields, readHead, record, records, text, writeHead, yesIsOne } from '@/features/bill/wire'
import type { HeadNames, Wire } from '@/features/bill/wire'
import { readLine, summaryOf, writeGoodsLine, writeSerials } from '@/features/lines/wire'
import { sumOfLines } from '@rules/bill/amounts'
import { billTypes } from '@rules/bill/numbers'
import { execution, type Bill, type BillLine, type Consent } from '@rules/bill/types'
import type { WithGoods, WithPartner } from '@rules/bill/types'
import { accMul } from '@rules/exact'

/** Reads pickings, material returns and receipts of finished goods from replies, and writes them into requests. */

export interface ProductionLine extends BillLine {
  /** The quantity in an auxiliary unit (辅助单位数量), which the user enters as text. */
  basicNumber2?: string
  /** The usable stock that the server has sent, if the user has overridden `useNumber`. */
  inventoryNumber?: number
}

/** On a picking, partner and `planStorehouseId` come from the plan that was called in last. */
export interface ProductionBill extends Bill, WithGoods<ProductionLine>, WithPartner {
  department: string
  departmentName: string
  planStorehouseId: string
  execution: number
}

export interface ProductionFormat {
  requests: BillRequests
  names: HeadNames & { storehouse: string; department: string }
  /** The key of the lines in the head. */
  lines: string
  /** `unwrap` finds the head in a reply, and `wrap` makes the request body from a head. */
  unwrap(reply: Wire): Wire
  wrap(head: Wire): Wire
  /** The bill type that is sent with colours and sizes. */
  cellType: string
  readLine(line: Wire): ProductionLine
  /** The fields of a line and of the head that only this kind of bill has. */
  lineFields(line: ProductionLine, consent: Consent): Wire
  headFields(bill: ProductionBill, consent: Consent): Wire
  /** Orders and completes the lines before the bill is written. */
  prepare?(bill: ProductionBill): ProductionBill
}

const postscript: BillRequests['postscript'] = ['addPostScript', 'orderId']
const asIs = (head: Wire) => head
export const consentFields = ({ compulsoryCredit, negativeInventory }: Consent) => ({
  compulsoryCredit: yesIsOne(compulsoryCredit),
  negativeInventory: yesIsOne(negativeInventory),
})

/** The price fields of a line in production, which has no discount and no tax. */
export const plainPrices = (salePrice: unknown) => ({
  salePrice,
  discountRate: 100,
  taxRate: 0,
  discountUnitPrice: salePrice,
  taxUnitPrice: salePrice,
})

const readIncomingLine = (line: Wire) => readLine({ ...line, salePrice: line.goodsPrice ?? line.salePrice }, 'in')

const [product, material] = [1, 2]

export const pickingWire: ProductionFormat = {
  requests: { read: 'queryById', edit: 'PUT', browse: ['preOrNextOrder', { type: '8' }], postscript },
  names: { status: 'orderStatus', date: 'outTime', storehouse: 'hmxOutStorehouseId', department: 'hmxOutDeptId' },
  lines: 'hmxClaimMaterialOrderInfoList',
  unwrap: (reply) => ({ isReplacementOrder: '0', ...record(reply.claimMaterialOrderPage ?? reply) }),
  wrap: asIs,
  cellType: '8',
  readLine(line) {
    const fields = {
      ...line,
      salePrice: line.salePrice ?? line.price,
      useNumber: line.useNumber ?? line.availableStock,
    }
    const side = figure(line.claimMaterialType) === product ? 'none' : 'out'
    return { ...readLine(fields, side), basicNumber2: text(line.basicNumber2) }
  },
  // The server expects products before materials, all with the warehouse of the bill.
  prepare: (bill) => ({
    ...bill,
    lines: ['none', 'out']
      .flatMap((side) => bill.lines.filter((line) => line.side === side))
      .map((line) => ({ ...line, hmxStorehouseId: bill.hmxStorehouseId })),
  }),
  lineFields({ side, salePrice, useNumber }, { compulsory }) {
    const claimMaterialType = side === 'out' ? material : product
    return {
      claimMaterialType,
      saleOrderType: String(claimMaterialType),
      claimOrderType: 2,
      price: salePrice,
      compulsory: yesIsOne(compulsory),
      ...(side === 'out' ? { availableStock: useNumber } : { costPrice: salePrice }),
    }
  },
  headFields: ({ lines, hmxCompanyId, hmxCompanyName, planStorehouseId, passthrough }, consent) => ({
    ...consentFields(consent),
    ...Object.fromEntries(
      ['orderDiscountPrice', 'owePrice', 'collectionPrice', 'allPrice'].map((name) => [
        name,
        figure(passthrough?.[name]),
      ]),
    ),
    ...(hmxCompanyId && { hmxCompanyId, hmxCompanyName }),
    ...(planStorehouseId && { hmxStorehouseId: planStorehouseId }),
    status: 0,
    InAllPrice: sumOfLines(lines, 'none'),
    OutAllPrice: sumOfLines(lines, 'out'),
    summary: summaryOf(lines.filter(({ side }) => side === 'out')),
  }),
}

/** The fields of a returned line that are sent a second time, with "Show" appended to their names. */
const repeatedFields = ['salePrice', 'allPrice', 'discountUnitPrice', 'taxUnitPrice', 'taxPrice'] as const

const returnType = String(billTypes.materialReturn)

export const returnWire: ProductionFormat = {
  requests: { read: 'queryById', edit: 'PUT', browse: ['preOrNextOrder', { type: returnType }] },
  names: { status: 'orderStatus', date: 'inStorehouseDate', storehouse: 'hmxStorehouseId', department: 'hmxInDeptId' },
  lines: 'returnedMaterialOrderInfoList',
  unwrap: (reply) => record(reply.buyOrderPage ?? reply),
  wrap: asIs,
  cellType: returnType,
  readLine: readIncomingLine,
  lineFields: (line) => ({
    ...Object.fromEntries(repeatedFields.map((name) => [`${name}Show`, line[name]])),
    isGift: '1',
    saleOrderType: '2',
  }),
  headFields: ({ lines, hmxStorehouseId }) => ({
    orderType: returnType,
    inStorehouseId: hmxStorehouseId,
    allPrice: sumOfLines(lines, 'in'),
  }),
}

export const receiptWire: ProductionFormat = {
  requests: { read: 'getBuyOrderById', edit: 'PUT', browse: ['preOrNextOrder', { type: '2' }], postscript },
  names: {
    status: 'orderState',
    date: 'putTime',
    backDated: 'isSupplement',
    creator: 'createUserName',
    storehouse: 'hmxStorehouseId',
    department: 'sysOrgCode',
  },
  lines: 'hmxProductReceiveInfoList',
  unwrap: (reply) => record(reply.productReceiveOrderPage),
  wrap: (head) => ({ productReceivePage: head }),
  cellType: String(billTypes.finishedGoods),
  readLine: readIncomingLine,
  lineFields: () => ({ status: '1', isGift: false, compulsory: '0' }),
  headFields: ({ lines }, consent) => ({
    ...consentFields(consent),
    orderType: billTypes.finishedGoods,
    orderAllPrice: sumOfLines(lines, 'in'),
  }),
}

export function readProductionBill(wire: ProductionFormat, reply: Wire): ProductionBill {
  const { names } = wire
  const head = wire.unwrap(reply)
  const hmxStorehouseId = text(head[names.storehouse])
  return {
    ...readHead(head, names, reply.extendFields),
    execution: figure(head.status) === execution.terminated ? execution.terminated : execution.open,
    hmxStorehouseId,
    hmxOutStorehouseId: '',
    planStorehouseId: '',
    hmxCompanyId: text(head.hmxCompanyId),
    hmxCompanyName: text(head.hmxCompanyId_dictText),
    department: text(head[names.department]),
    departmentName: text(head[`${names.department}_dictText`]),
    lines: records(head[wire.lines]).map((line) =>
      wire.readLine({ ...line, hmxStorehouseId: line.hmxStorehouseId || hmxStorehouseId }),
    ),
    passthrough: withoutFields(head, wire.lines, 'extendFields'),
  }
}

export function writeProductionBill(wire: ProductionFormat, edited: ProductionBill, consent: Consent): Wire {
  const { names, cellType } = wire
  const bill = wire.prepare?.(edited) ?? edited
  const lines = bill.lines.map((line) => ({
    ...writeGoodsLine(line, { orderType: cellType, mainId: bill.id, side: line.side === 'out' ? 'out' : 'in' }),
    ...writeSerials(line),
    zsNumber: accMul(line.number, line.unitScale),
    ...wire.lineFields(line, consent),
  }))
  const head = {
    status: 0,
    ...bill.passthrough,
    ...writeHead(bill, names),
    ...(bill.callType && { callType: bill.callType }),
    [names.storehouse]: bill.hmxStorehouseId,
    [names.department]: bill.department,
    [wire.lines]: lines,
    summary: summaryOf(bill.lines),
    ...wire.headFields(bill, consent),
  }
  return { ...wire.wrap(head), extendFields: bill.extendFields }
}

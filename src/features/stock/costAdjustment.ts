/*
 * Defines the stock bill that gives goods a new cost without moving them. Picked goods first get
 * their current cost and stock, then a new cost of 0, which the checks refuse until a positive one
 * is entered. Reading and writing translate between the line's own price and amount and the old,
 * new and difference fields on the wire. Saving and printing take these fields from one helper, so
 * both start from the same figures.
 */
import { nature } from '@rules/goods/choices'
import { showTextTimeout } from '@/common/utils/toast'
import { seesCosts } from '@/common/utils/permissions'
import { chosen } from '@/features/bill/checks'
import type { Check } from '@/features/bill/definition'
import { lineChanges } from '@/features/bill/lineChanges'
import { commandsByAction } from '@/features/bill/statusCommands'
import { figure, records, type Wire } from '@/features/bill/wire'
import { hasGoods } from '@/features/lines/checks'
import { atCost, atPrice, readCostedLine, unitCost, writeCostedLine } from '@/features/lines/linesAtCost'
import type { GoodsBill } from '@/features/lines/definition'
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import type { BillLine } from '@rules/bill/types'
import { accMul, accSubMoreParam, fixed, round } from '@rules/exact'
import type { GoodsLine } from '@rules/goods/types'
import { mayWrite } from './checks'
import { costedPrintData } from './printData'
import { goodsAtCost, stockRequests, type StockDefinition } from './stockBill'
import { cellBillFields, noGoods, readStockHead, writeStockHead, writeStorehouse, writeTotal } from './wire'

/**
 * The cost adjustment (成本调整单). The quantity of a line is the whole stock in the warehouse, its price is the new cost,
 * and its amount is the change in value.
 */

const kind = billKinds[billTypes.costAdjustment]
/**
 * Goes into the requests as well as the saved bill, so both carry the same value.
 */
const billOrderType = '2'

/**
 * The line must already hold its old cost, since the difference is taken from it. With an old cost
 * of 10, a new one of 12.5 and a quantity of 4, the amount is 10.00; a new cost of 0 gives −40.00.
 * The amount comes after the spread so that it replaces any that atPrice sets.
 */
export const atNewCost = (line: BillLine, newPrice: number) => ({
  ...atPrice(newPrice, line),
  allPrice: round(accMul(accSubMoreParam([newPrice, unitCost(line)]), line.number), 2),
})

function wholeStock(picked: BillLine, goods: GoodsLine): BillLine[] {
  // Converts the stock to the unit of the line: 30 at a scale of 12 gives 2.5.
  const number = round(figure(goods.number) / picked.unitScale, 6)
  const line = { ...atCost(picked, goods), number, attributeOrderInfoRequest: [], serialNumberList: [] }
  // At a new cost of 0 the amount starts as the loss of the whole value. Zero or negative stock
  // yields no line, only the message.
  if (number > 0) return [{ ...line, ...atNewCost(line, 0) }]
  showTextTimeout(`商品[${line.goodsName}]在指定的仓库中没有库存，不能进行成本调整！`)
  return []
}

const hasNewCosts: Check<GoodsBill> = ({ lines }) => {
  // The negated comparison also catches an undefined or NaN price, which `<= 0` would let through.
  const invalid = lines.find(({ salePrice }) => !(salePrice > 0))
  return invalid && `[${invalid.goodsName}]的调后单价必须大于0，请输入！`
}

function readAdjustedLine(wireLine: Wire): BillLine {
  // Saved lines carry 0 as costPrice and number, so the old cost and the quantity have to come
  // from the adjustment fields. The amount is taken from trimPrice rather than calculated again.
  const line = readCostedLine({ ...wireLine, costPrice: wireLine.oldPrice, number: wireLine.updateNumber }, 'none')
  return { ...line, ...atPrice(figure(wireLine.newPrice), line), allPrice: figure(wireLine.trimPrice) }
}

const adjustmentFields = (line: BillLine) => ({
  surplusNumber: line.number,
  updateNumber: line.number,
  oldPrice: unitCost(line),
  newPrice: line.salePrice,
  trimPrice: line.allPrice,
})

/** Writes a line of an adjustment of costs or serial numbers. Quantity and amount are 0, because no goods move. */
export const writeAdjustedLine = (line: BillLine, bill: GoodsBill): Wire => ({
  ...writeCostedLine(line, cellBillFields(kind.type, bill, 'in')),
  ...Object.fromEntries(Object.entries(adjustmentFields(line)).map(([field, value]) => [field, fixed(value, 2)])),
  newPrice: line.salePrice,
  costPrice: 0,
  price: 0,
  number: 0,
})

const commands = commandsByAction()

export const costAdjustment: StockDefinition<GoodsBill> = {
  kind,
  blank: noGoods,
  list: {
    ...goodsAtCost(kind, 'none', '调整仓库'),
    serials: undefined,
    withoutQuantity: true,
    // The picker asks as for an outgoing bill from the chosen warehouse, although nothing leaves
    // it.
    picker: ({ hmxStorehouseId }) => ({
      bid: kind.abbr,
      hmxOutStorehouseId: hmxStorehouseId,
      accessType: 'out',
      sertialType: 'noserial',
      goodsNatureId: nature.goods,
    }),
    // Lines and goods are matched by index, so both must have the same order. The result can be
    // shorter, because goods without stock drop out.
    complete: (lines, goods) => lines.flatMap((line, index) => wholeStock(line, goods[index])),
  },
  requests: stockRequests('queryById', 'list', { billOrderType }),
  checks: [
    () => !seesCosts() && '没有查看成本价的权限，不能调整成本',
    ...[chosen('hmxStorehouseId', '调整仓库'), hasNewCosts, hasGoods, mayWrite],
  ],
  // Without a success message, because the page shows a dialog after the audit.
  commands: { ...commands, audit: { ...commands.audit, successMessage: '' } },

  read: (reply) => ({ ...readStockHead(reply), lines: records(reply.infoList).map(readAdjustedLine) }),
  write(bill, _consent, stored, nameOf) {
    // Binds the bill. Passed to map directly, writeAdjustedLine would get the index as its second
    // argument.
    const write = (line: BillLine) => writeAdjustedLine(line, bill)
    // A saved bill sends only its changes against the stored lines. If that copy may be outdated,
    // or the bill is new, all lines are sent instead. The id is tested first, so stored is not
    // called here for a new bill.
    return {
      ...writeStockHead(bill),
      ...writeStorehouse(bill, nameOf),
      ...writeTotal(bill),
      billOrderType,
      ...(bill.id && !stored().mayBeOutdated
        ? lineChanges(bill.lines, stored().lines, write)
        : { hmxAdjustOrderInfoList: bill.lines.map(write) }),
    }
  },

  printData(bill, nameOf) {
    const printed = costedPrintData(bill, nameOf)
    // Relies on the printed lines having the order of the bill's lines. The figures are not fixed
    // to two decimals here, unlike on the wire.
    const lines = printed.lines.map((line, index) => ({ ...line, ...adjustmentFields(bill.lines[index]) }))
    return { ...printed, lines, billType: '成本调整单' }
  },
}

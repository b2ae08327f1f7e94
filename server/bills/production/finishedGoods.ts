/*
 * Receives finished products into one warehouse, building on the handlers that productionFamily
 * derives from the definition below. The definition holds the field names, the side and the way
 * lines are read and valued, and the family then replaces single handlers where this bill differs.
 * Those replacements deal with a nested request and reply, with costs and with the record of
 * products made.
 */
import { sumOfLines } from '@rules/bill/amounts'
import { billTypes } from '@rules/bill/numbers'
import { defineFamily } from '../bill/family'
import { nestedRecord } from '../bill/head'
import { productsFor, productsWithoutCost, valueOfProduct, withUsualCosts } from './productCosts'
import { movesStock } from '../lines/moves'
import { withWarehouse, productionFamily, readProduction, type Production } from './productionFamily'
import { bookedLines, readProductionLine, productionLineConverter, type ProductionBill } from './productionLines'
import { computeCostLines } from './proposedCosts'

/** Finished goods receipt: brings products into stock at a typed cost or at that of its materials, and executes a plan. */

const definition: Production = {
  names: {
    status: 'orderState',
    date: 'putTime',
    backDated: 'isSupplement',
    creator: 'createUserName',
    storehouse: 'hmxStorehouseId',
    department: 'sysOrgCode',
    lines: 'hmxProductReceiveInfoList',
    total: 'orderAllPrice',
  },
  warehouse: '入库仓库',
  load: 'getBuyOrderById',
  side: 'in',
  sourceKind: billTypes.plan,
  // The side is fixed to 'in' here rather than read from the request, and the line is passed
  // through withWarehouse with the given storehouse.
  readLine: (sent, storehouse) => withWarehouse(readProductionLine(sent, 'in'), storehouse),
  valuation: valueOfProduct,
}
const shared = productionFamily(definition)

/**
 * Keys written after the spread win over the shared ones, so moving the spread to the end could
 * undo the handlers below.
 */
export default defineFamily<ProductionBill>({
  kinds: [billTypes.finishedGoods],
  ...shared,
  // The head comes from the nested productReceivePage record, while the whole body is passed along
  // as the second argument.
  read: (body) => readProduction(nestedRecord(body.productReceivePage), body, definition),
  compute: computeCostLines,
  completeAtAudit: withUsualCosts,
  linesWithoutCost: productsWithoutCost,
  // The shared posting has to run first because productsFor needs the links it returns. Its other
  // rows are kept, and only lines that move stock count as products made.
  posting(bill) {
    const rows = shared.posting(bill)
    return { ...rows, made: productsFor(bill.lines.filter(movesStock), rows.links) }
  },
  toReply(bill, call) {
    const lines = bookedLines(bill)
    return {
      productReceiveOrderPage: {
        ...shared.headToReply({ ...bill, total: sumOfLines(lines) }, call),
        [definition.names.lines]: lines.map(productionLineConverter(bill.id, call)),
      },
      extendFields: bill.extendFields,
    }
  },
})

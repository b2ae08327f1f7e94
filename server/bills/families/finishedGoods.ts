/*
 * Describes the receipt as one definition object, which gives the page's field names, the stock
 * side and the value of a line. The shared production handlers are built from it, and the reading
 * and the reply here use it too, so a renamed field changes in one place.
 */
import { billTypes } from '@rules/bill/numbers'
import { toUnits } from '../../ledger/units'
import { typedValue } from '../computedCosts'
import { defineFamily } from '../family'
import { nestedRecord } from '../head'
import { withWarehouse, productionFamily, readProduction, type Production } from '../productionFamily'
import { readProductionLine, productionLineConverter, type ProductionBill } from '../productionLines'
import { computeProducts } from '../proposedCosts'

/** Finished goods receipt: brings products into stock at a typed or a computed cost, and executes a plan. */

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
  readLine: (sent, storehouse) => withWarehouse(readProductionLine(sent, 'in'), storehouse),
  valuation: (line) => ({ value: toUnits(typedValue(line)) }),
}
const shared = productionFamily(definition)

/**
 * Members written below the spread replace shared ones of the same name, so the spread must stay
 * above them.
 */
export default defineFamily<ProductionBill>({
  kinds: [billTypes.finishedGoods],
  ...shared,
  read: (body) => readProduction(nestedRecord(body.productReceivePage), body, definition),
  compute: computeProducts,
  // The reply nests head and lines under productReceiveOrderPage, whereas a request carries them
  // under productReceivePage; extendFields stays outside.
  toReply: (bill, call) => ({
    productReceiveOrderPage: {
      ...shared.headToReply(bill, call),
      [definition.names.lines]: bill.lines.map(productionLineConverter(bill.id, call)),
    },
    extendFields: bill.extendFields,
  }),
})

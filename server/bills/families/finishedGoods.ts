import { billTypes } from '@rules/bill/numbers'
import { toUnits } from '../../ledger/units'
import { doubtAboutSpare } from '../checks'
import { defineFamily } from '../family'
import { nestedRecord } from '../head'
import { movesStock } from '../moves'
import { withWarehouse, productionFamily, readProduction, type Production } from '../productionFamily'
import {
  atComputedValue,
  isUnpriced,
  readProductionLine,
  typedValue,
  productionLineConverter,
} from '../productionLines'
import type { ProductionBill } from '../productionLines'
import { computeProducts } from '../proposedCosts'
import { productValues } from '../workInProduction'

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

/** Products without a typed cost are worth the materials that went into them. */
function completeAtAudit({ id: bill, lines }: ProductionBill) {
  const products = lines.filter(movesStock)
  const [typed, unpriced] = [products.filter((line) => !isUnpriced(line)), products.filter(isUnpriced)]
  const valueOf = productValues(bill)
  const valued = new Map(
    [...typed, ...unpriced].map((line) => [
      line.id,
      valueOf(line, isUnpriced(line) ? undefined : toUnits(typedValue(line))),
    ]),
  )
  const computed = unpriced.map(({ id }) => valued.get(id)!)
  return {
    lines: lines.map((line) => {
      const one = valued.get(line.id)
      if (!one) return line
      return { ...(isUnpriced(line) ? atComputedValue(line, one.value) : line), taken: one.taken }
    }),
    basis: computed.map(({ basis }) => basis),
    withoutCost: unpriced.filter(({ id }) => !valued.get(id)!.isComplete).map(({ goodsId }) => goodsId),
    doubt: doubtAboutSpare(computed.flatMap(({ spare }) => spare)),
  }
}

export default defineFamily<ProductionBill>({
  kinds: [billTypes.finishedGoods],
  ...shared,
  read: (body) => readProduction(nestedRecord(body.productReceivePage), body, definition),
  compute: computeProducts,
  completeAtAudit,
  toReply: (bill, call) => ({
    productReceiveOrderPage: {
      ...shared.headToReply(bill, call),
      [definition.names.lines]: bill.lines.map(productionLineConverter(bill.id, call)),
    },
    extendFields: bill.extendFields,
  }),
})

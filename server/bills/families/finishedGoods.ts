import { billTypes } from '@rules/bill/numbers'
import { round } from '@rules/exact'
import { priceInUnit } from '@rules/goods/units'
import { seesCosts } from '../../access/books'
import { toUnits } from '../../ledger/units'
import { costsToMake } from '../../records/productionTemplates'
import { refuseWithoutCost } from '../checks'
import { defineFamily } from '../family'
import { formerLines } from '../goodsLines'
import { nestedRecord } from '../head'
import { findLastLine } from '../lastLine'
import { knownCost, sourceLine } from '../prices'
import { withWarehouse, productionFamily, readProduction, type Production } from '../productionFamily'
import {
  atPlainPrice,
  isUnpriced,
  readProductionLine,
  typedValue,
  hasNoTypedCost,
  keepsPrice,
  productionLineConverter,
} from '../productionLines'
import type { ProductionBill, ProductionLine } from '../productionLines'
import { bills } from '../store'

/** Finished goods receipt: brings products into stock at the typed or a computed cost, and executes a plan. */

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

/** The last line that brought the goods into stock. The page proposes its price (最近入库价). */
function lastLineOf({ goodsId }: ProductionLine): ProductionLine | undefined {
  const last = findLastLine({ goods: goodsId, kind: billTypes.finishedGoods, priced: true })
  return last && bills.line(last.bill, last.id)
}

/** Whether the price is that of another line for which nobody had typed a cost. */
function repeatsUntypedCost({ salePrice, unitScale }: ProductionLine, other?: ProductionLine): boolean {
  if (!other?.unpriced && !other?.isComputed) return false
  const price = priceInUnit(other.salePrice, other.unitScale, unitScale)
  return [price, round(price, 2)].includes(salePrice)
}

/**
 * Marks lines without a typed cost. `copied` is the line from which the page has copied this one. A user who may not
 * see costs cannot type one, but keeps that of another user.
 */
function withTypedPrice(
  line: ProductionLine,
  former: ProductionLine | undefined,
  copied: ProductionLine | undefined,
  hidden: boolean,
): ProductionLine {
  if (hidden && former?.goodsId !== line.goodsId) return { ...atPlainPrice(line, 0), unpriced: true }
  if (keepsPrice(line, former))
    return { ...line, unpriced: hasNoTypedCost(line, former), isComputed: former.isComputed }
  const unpriced =
    hasNoTypedCost(line) || repeatsUntypedCost(line, copied) || repeatsUntypedCost(line, lastLineOf(line))
  return { ...line, unpriced }
}

export default defineFamily<ProductionBill>({
  kinds: [billTypes.finishedGoods],
  ...shared,
  read: (body) => readProduction(nestedRecord(body.productReceivePage), body, definition),
  compute(sent, context) {
    const bill = shared.compute(sent, context)
    const [formerOf, hidden] = [formerLines(context.stored), !seesCosts(context.call.member)]
    const lines = bill.lines.map((line, index) =>
      withTypedPrice(line, formerOf(line), sourceLine(sent.lines[index]), hidden),
    )
    return { ...bill, lines }
  },
  priceAtAudit({ lines }, { consent }) {
    if (!lines.some(isUnpriced)) return
    const costToMake = costsToMake()
    return lines.map((line) => {
      if (!isUnpriced(line)) return line
      // The current cost of the materials in the template, else the known cost of the goods.
      const cost = costToMake(line.goodsId) || knownCost(line)
      const priced = atPlainPrice(line, priceInUnit(cost, 1, line.unitScale))
      if (!priced.salePrice) refuseWithoutCost(line.goodsId, consent)
      return { ...priced, unpriced: false, isComputed: true }
    })
  },
  toReply: (bill, call) => ({
    productReceiveOrderPage: {
      ...shared.headToReply(bill, call),
      [definition.names.lines]: bill.lines.map(productionLineConverter(bill.id, call)),
    },
    extendFields: bill.extendFields,
  }),
})

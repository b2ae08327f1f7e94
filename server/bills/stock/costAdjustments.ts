import { sumOfLines } from '@rules/bill/amounts'
import { billTypes } from '@rules/bill/numbers'
import { accSubMoreParam, round } from '@rules/exact'
import { roundUnitPrice } from '@rules/goods/units'
import { seesCosts } from '../../access/books'
import { Refusal, type Call } from '../../core/api'
import { field } from '../../core/input'
import { accounts } from '../../ledger/entries'
import { stockAtAudit, valuesAtAudit, wasAudited } from '../../ledger/postings'
import { fromUnits, toUnits } from '../../ledger/units'
import { load } from '../bill/actions'
import { defineFamily } from '../bill/family'
import { checkGoodsLines, readGoodsLine } from '../lines/goodsLines'
import type { RequestRecord } from '../bill/head'
import { amountAt } from '../lines/pricedLines'
import { bookedValues } from '../lines/bookedValues'
import * as stock from './stockBills'
import type { Head, StoredBill } from '../bill/store'

/** Cost adjustment: sets a new cost for the whole stock of a goods in a warehouse. */

export const { costAdjustment } = billTypes

/** A line with the quantity and cost of the stock at the time of saving. Its amount is the change in stock value. */
type AdjustedLine = stock.CostedLine & { oldPrice: number }
export type CostAdjustment = stock.StockBill<AdjustedLine>

const readLine = (sent: RequestRecord): AdjustedLine => ({
  ...readGoodsLine(sent, 'none'),
  salePrice: roundUnitPrice(field.figure('调后单价')(sent.newPrice), 2),
  oldPrice: 0,
  allPrice: 0,
})

/** The quantity whose cost the line adjusts; refused if there is none. */
function adjustedQuantity(bill: string, { goodsId, goodsName, hmxStorehouseId }: AdjustedLine): number {
  const pieces = fromUnits(stockAtAudit(bill, goodsId, hmxStorehouseId))
  if (pieces <= 0) throw new Refusal(`商品[${goodsName}]在指定的仓库中没有库存，不能进行成本调整！`)
  return pieces
}

/** The cost per unit before the adjustment. A bill that was un-audited starts from that at its old place, too. */
function costBefore(bill: string, line: AdjustedLine, pieces: number): number {
  if (!wasAudited(bill)) return stock.unitCostOf(line)
  const { goodsId: goods, hmxStorehouseId: storehouse, unitScale } = line
  const [value] = valuesAtAudit(bill, [{ goods, storehouse, number: -toUnits(pieces) }])
  return roundUnitPrice((fromUnits(value) / pieces) * unitScale, 2)
}

/** Fills in the stock and cost from which the audit starts, and the change in stock value. */
function withStock(bill: string, sent: AdjustedLine): AdjustedLine {
  const withGoods = stock.withoutQuantity(sent)
  if (!(withGoods.salePrice > 0)) throw new Refusal(`[${withGoods.goodsName}]的调后单价必须大于0，请输入！`)
  const pieces = adjustedQuantity(bill, withGoods)
  const line = {
    ...withGoods,
    number: round(pieces / withGoods.unitScale, 6),
    oldPrice: costBefore(bill, withGoods, pieces),
  }
  return { ...line, allPrice: amountAt(accSubMoreParam([line.salePrice, line.oldPrice]), line) }
}

const headToReply = (head: Head<CostAdjustment>, call: Call) => ({
  ...stock.stockHeadToReply(head, call),
  billOrderType: '2',
})

function toReply(bill: StoredBill<CostAdjustment>, call: Call) {
  const [lineToReply, mask] = [stock.stockLineConverter(bill.id, call), stock.costMask(call)]
  const bookedValue = bookedValues(bill.id)
  const lines = bill.lines.map((line) => ({ ...line, allPrice: bookedValue(line) ?? line.allPrice }))
  return {
    ...headToReply({ ...bill, total: sumOfLines(lines) }, call),
    infoList: lines.map(({ salePrice, oldPrice, allPrice, ...line }) => ({
      ...lineToReply(line),
      surplusNumber: line.number,
      updateNumber: line.number,
      oldPrice: mask(oldPrice),
      newPrice: mask(salePrice),
      trimPrice: mask(allPrice),
    })),
    extendFields: bill.extendFields,
  }
}

export default defineFamily<CostAdjustment>({
  kinds: [costAdjustment],
  actions: () => ({ ...stock.stockActions, 'GET queryById': load }),

  read: (data, kind) => ({
    bill: {
      ...stock.readStockHead(data, '调整仓库'),
      lines: stock.readLines(data, { kind, list: 'hmxAdjustOrderInfoList' }, readLine),
    },
  }),
  compute(bill, { call }) {
    if (!seesCosts(call.member)) throw new Refusal('没有查看成本价的权限，不能调整成本')
    return {
      ...bill,
      lines: stock.allInWarehouse(bill.hmxStorehouseId, bill.lines).map((line) => withStock(bill.id, line)),
    }
  },
  columns: stock.stockBillColumns,
  checkSave: ({ lines }) => checkGoodsLines(lines),
  checkAudit({ id, lines }) {
    // After an earlier receipt was taken back, the stock can be missing. A bill that was audited before is restored.
    if (!wasAudited(id)) lines.forEach((line) => adjustedQuantity(id, line))
  },
  posting: ({ lines }) => ({
    moves: lines.map(({ id, goodsId, hmxStorehouseId, salePrice, unitScale }) => ({
      line: id,
      goods: goodsId,
      storehouse: hmxStorehouseId,
      number: 0,
      price: salePrice / unitScale,
      counterAccount: accounts.adjustment,
    })),
  }),
  headToReply,
  toReply,
})

import { billTypes } from '@rules/bill/numbers'
import { accAddMoreParam, accSubMoreParam } from '@rules/exact'
import { priceOfUnit, roundUnitPrice } from '@rules/goods/units'
import { seesCosts } from '../../access/books'
import { Refusal, type Call } from '../../core/api'
import { field } from '../../core/input'
import { accounts } from '../../ledger/entries'
import { toUnits } from '../../ledger/units'
import type { Move } from '../../ledger/movements'
import { goods, type StoredGoods } from '../../records/goods'
import { warehouseName } from '../../records/warehouses'
import { load } from '../bill/actions'
import { defineFamily } from '../bill/family'
import { checkGoodsLines, formerLines } from '../lines/goodsLines'
import { withDictText, readConsent, readHead, type RequestRecord } from '../bill/head'
import { stockMovements } from '../lines/moves'
import { amountAt, decimalPlaces } from '../lines/pricedLines'
import { atBookedValue } from '../lines/bookedValues'
import * as stock from './stockBills'
import type { Head, StoredBill } from '../bill/store'

/** Warehouse transfer. The goods keep their value (同价调拨), or get a new price (变价调拨). */

export const { transfer } = billTypes
export const [samePrice, changedPrice] = ['1', '2']

/** The warehouse of a line is the one that the goods leave. `allotPrice` is the new price. */
type TransferLine = stock.CostedLine & { allotPrice: number }

/** `hmxStorehouseId` is the warehouse into which the goods come. */
export interface Transfer extends stock.StockBill<TransferLine> {
  hmxOutStorehouseId: string
  commitType: string
}

const readLine = (sent: RequestRecord): TransferLine => ({
  ...stock.readCostedLine(sent, 'out'),
  allotPrice: field.figure('调拨单价')(sent.allotPrice),
})

/** What the page proposes as the new price: the retail price or, without one, the cost. */
function proposedPrice({ goodsId, unit_id, salePrice }: TransferLine): number {
  const { goodsManyNorms } = goods.get(goodsId) as StoredGoods
  const unit = goodsManyNorms.find(({ id }) => id === unit_id)!
  return roundUnitPrice(priceOfUnit(goodsManyNorms, unit), decimalPlaces('unit_price')) || salePrice
}

/**
 * Whether a line of a changed-price transfer has no other price than the cost that its page showed. Then the goods keep
 * their present cost, which the page may not have read since the user chose another warehouse.
 */
const isAtCost = ({ allotPrice, salePrice }: TransferLine) => allotPrice === salePrice

/**
 * Computes the amounts at the new price. For a user who may not see costs, a line keeps its price as long as it keeps its
 * unit, and has the proposed one otherwise.
 */
function atChangedPrice(lines: TransferLine[], { call, stored }: { call: Call; stored?: Transfer }): TransferLine[] {
  const formerOf = formerLines(stored?.commitType === changedPrice ? stored : undefined)
  const knownPrice = (line: TransferLine) => {
    const former = formerOf(line)
    // A price that was only the cost does not stay, since that may have changed.
    const isKept = former?.goodsId === line.goodsId && former.unit_id === line.unit_id && !isAtCost(former)
    return isKept ? former.allotPrice : proposedPrice(line)
  }
  const isHidden = !seesCosts(call.member)
  return lines.map((sent) => {
    const line = isHidden ? { ...sent, allotPrice: knownPrice(sent) } : sent
    const cost = isAtCost(line) && stock.unitCostOf(line)
    const prices = cost ? { allotPrice: cost, salePrice: cost } : {}
    return { ...line, ...prices, allPrice: amountAt(cost || line.allotPrice, line) }
  })
}

function posting({ lines, hmxStorehouseId, commitType }: Transfer) {
  const counterAccount = commitType === samePrice ? accounts.costDifference : accounts.adjustment
  const arrival = (line: TransferLine): Partial<Move> =>
    commitType === samePrice || isAtCost(line) ? { source: { line: line.id } } : { value: toUnits(line.allPrice) }
  const departuresAndArrivals = lines.flatMap((line): TransferLine[] => [
    line,
    { ...line, side: 'in', hmxStorehouseId },
  ])
  return stockMovements(departuresAndArrivals, (line) => ({ counterAccount, ...(line.side === 'in' && arrival(line)) }))
}

const headToReply = (head: Head<Transfer>, call: Call) => ({
  ...stock.stockHeadToReply(head, call),
  ...withDictText('hmxCStorehouseId', head.hmxOutStorehouseId, warehouseName(head.hmxOutStorehouseId)),
  ...withDictText('hmxRStorehouseId', head.hmxStorehouseId, warehouseName(head.hmxStorehouseId)),
  ...withDictText('commitType', head.commitType, head.commitType === samePrice ? '同价调拨' : '变价调拨'),
})

function toReply(bill: StoredBill<Transfer>, call: Call) {
  const keepsValue = bill.commitType === samePrice
  const [lineToReply, mask] = [stock.costedLineConverter(bill.id, call), stock.costMask(call)]
  const atCost = atBookedValue({
    id: bill.id,
    lines: bill.lines.map((line) => (isAtCost(line) ? line : { ...line, allPrice: amountAt(line.salePrice, line) })),
  })
  const arriving = atBookedValue({ id: bill.id, lines: bill.lines.map((line) => ({ ...line, side: 'in' })) })
  const amounts = (keepsValue ? atCost : arriving).map(({ allPrice }) => allPrice)
  const priceOf = (line: TransferLine, index: number) => (isAtCost(line) ? arriving[index].salePrice : line.allotPrice)
  return {
    ...headToReply({ ...bill, total: accAddMoreParam(amounts) }, call),
    allotOrderInfoList: atCost.map((line, index) => ({
      ...lineToReply({ ...line, allPrice: amounts[index] }),
      allotPrice: keepsValue ? line.allotPrice : mask(priceOf(bill.lines[index], index)),
      allotAllprice: mask(accSubMoreParam([amounts[index], line.allPrice])),
    })),
    extendFields: bill.extendFields,
  }
}

export default defineFamily<Transfer>({
  kinds: [transfer],
  actions: () => ({ ...stock.stockActions, 'GET getById': load }),

  read: (data, kind) => ({
    bill: {
      ...readHead(data, data, stock.stockNames),
      hmxOutStorehouseId: stock.namedWarehouse('调出仓库')(data.hmxCStorehouseId),
      hmxStorehouseId: stock.namedWarehouse('调入仓库')(data.hmxRStorehouseId),
      commitType: field.oneOf('调拨方式', [samePrice, changedPrice], samePrice)(data.commitType),
      lines: stock.readLines(data, { kind, list: 'hmxAllotOrderInfoList' }, readLine),
    },
    consent: readConsent(data),
  }),
  compute(bill, context) {
    const lines = stock.costedLines(stock.allInWarehouse(bill.hmxOutStorehouseId, bill.lines), context)
    return { ...bill, lines: bill.commitType === samePrice ? lines : atChangedPrice(lines, context) }
  },
  columns: (bill) => ({
    ...stock.stockBillColumns(bill),
    outStorehouse: bill.hmxOutStorehouseId,
    category: bill.commitType,
  }),
  checkSave({ hmxStorehouseId, hmxOutStorehouseId, lines }) {
    if (hmxStorehouseId === hmxOutStorehouseId) throw new Refusal('调出仓库与调入仓库不应为同一个仓库！')
    checkGoodsLines(lines)
  },
  posting,
  headToReply,
  toReply,
})

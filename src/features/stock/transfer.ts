import { typedCost } from '@/common/utils/numbers'
import { chosen } from '@/features/bill/checks'
import { lineChanges } from '@/features/bill/lineChanges'
import { figure, records, text, yesIsOne, type Wire } from '@/features/bill/wire'
import { hasGoods } from '@/features/lines/checks'
import { atCost, atPrice, costOfUnit, readCostedLine, unitCost, writeCostedLine } from '@/features/lines/linesAtCost'
import type { GoodsBill } from '@/features/lines/definition'
import { listPrice } from '@/features/goods/pickedLine'
import { writeSerials } from '@/features/lines/wire'
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import type { BillLine } from '@rules/bill/types'
import { accMul, accSubMoreParam, fixed, round } from '@rules/exact'
import { priceInUnit, roundUnitPrice } from '@rules/goods/units'
import { hasQuantities, mayWrite } from './checks'
import { costedPrintData } from './printData'
import { goodsAtCost, stockRequests, withCosts, type StockDefinition } from './stockBill'
import { cellBillFields, noGoods, readStockHead, writeStockHead, writeTotal } from './wire'

/** The transfer between two warehouses (调拨单), at cost (同价) or at a different price (变价). */

export type TransferLine = BillLine & { allotPrice: number }

interface Transfer extends GoodsBill {
  commitType: string
  lines: TransferLine[]
}

const kind = billKinds[billTypes.transfer]
const samePrice = '1'

export const commitOptions = [
  { value: samePrice, text: '同价调拨' },
  { value: '2', text: '变价调拨' },
]

type PriceMode = Pick<Transfer, 'commitType'>
const changesPrice = ({ commitType }: PriceMode) => commitType !== samePrice
const layoutOf = (mode: PriceMode) => kind.layouts[changesPrice(mode) ? 1 : 0]

export const priceFor = (mode: PriceMode, line: TransferLine) =>
  atPrice(changesPrice(mode) ? line.allotPrice : unitCost(line), line)

/** Goods without a retail price start at their cost, or they would lose their value on the way. */
export const startAtCost = (mode: PriceMode, line: TransferLine): TransferLine =>
  Object.assign(line, changesPrice(mode) && !line.allotPrice && { allotPrice: unitCost(line) })

/** Sets the typed price. Who empties it leaves the goods at their cost. */
export function enterAllotPrice(mode: PriceMode, line: TransferLine, typed: string): void {
  line.allotPrice = typedCost(typed)
  if (!typed.trim()) startAtCost(mode, line)
  Object.assign(line, priceFor(mode, line))
}

/** Gives a line another cost. A new price that was only its cost follows it. */
export function takeCost(mode: PriceMode, line: TransferLine, costPrice: number): void {
  const isCost = changesPrice(mode) && line.allotPrice === unitCost(line)
  line.costPrice = costPrice
  if (isCost) line.allotPrice = unitCost(line)
  Object.assign(line, priceFor(mode, line))
}

export const differenceOf = (line: TransferLine) =>
  round(accMul(accSubMoreParam([line.allotPrice, unitCost(line)]), line.number), 2)

/** Each line twice: leaving one warehouse and entering the other. */
export const bothWays = ({ lines, hmxOutStorehouseId, hmxStorehouseId }: Transfer) =>
  lines.flatMap((line): BillLine[] => [
    { ...line, hmxStorehouseId: hmxOutStorehouseId },
    { ...line, hmxStorehouseId, side: 'in' },
  ])

function readTransferLine(wireLine: Wire, mode: PriceMode): TransferLine {
  const line = { ...readCostedLine(wireLine, 'out'), allotPrice: figure(wireLine.allotPrice) }
  return { ...line, ...priceFor(mode, line), ...(wireLine.price != null && { allPrice: line.allPrice }) }
}

/** The retail price of goods in one of their units, as the page shows it. */
function listedPrice({ goodsManyNorms }: Pick<BillLine, 'goodsManyNorms'>, unitId?: string): number {
  const unit = goodsManyNorms.find(({ id }) => id === unitId)
  return unit ? roundUnitPrice(listPrice(goodsManyNorms, unit), 2) : 0
}

export const transfer: StockDefinition<Transfer> = {
  kind,
  blank: () => ({ ...noGoods(), commitType: samePrice }),
  defaultStorehouses: [],
  list: {
    ...goodsAtCost(kind, 'out', '调出仓库', 'hmxOutStorehouseId'),
    layout: layoutOf,
    complete: (lines, goods, bill) =>
      lines.map((picked, index) => {
        const allotPrice = picked.salePrice || listedPrice(picked, picked.unit_id)
        const line = startAtCost(bill, { ...atCost(picked, goods[index]), allotPrice })
        return { ...line, ...priceFor(bill, line) }
      }),
    // Another unit has its list price, but a price that differs from the proposed one was typed, and is converted. On a
    // transfer at the same price, a delivery that calls in the line sells at it.
    inUnit(line, unit, bill) {
      const cost = costOfUnit(line, unit.scale)
      const isProposed = line.allotPrice === (listedPrice(line, line.unit_id) || unitCost(line))
      const allotPrice = isProposed
        ? listedPrice(line, unit.id) || cost
        : priceInUnit(line.allotPrice, line.unitScale, Number(unit.scale))
      return { allotPrice, salePrice: changesPrice(bill) ? allotPrice : cost }
    },
  },
  requests: stockRequests('getById', 'queryPageList'),
  checks: [
    chosen('hmxOutStorehouseId', '调出仓库'),
    chosen('hmxStorehouseId', '调入仓库'),
    hasQuantities,
    hasGoods,
    mayWrite,
  ],
  commands: withCosts,

  read(reply) {
    const mode = { commitType: text(reply.commitType ?? samePrice) }
    return {
      ...readStockHead(reply),
      ...mode,
      hmxOutStorehouseId: text(reply.hmxCStorehouseId),
      hmxStorehouseId: text(reply.hmxRStorehouseId),
      lines: records(reply.allotOrderInfoList).map((line) => readTransferLine(line, mode)),
    }
  },

  write(bill, consent, stored) {
    const write = (line: TransferLine) => ({
      ...writeCostedLine(line, cellBillFields(kind.type, bill, 'out')),
      ...writeSerials(line),
      ...(changesPrice(bill) ? { allotAllprice: fixed(differenceOf(line), 2) } : {}),
    })
    const updateList = bill.lines.filter(({ id }) => id).map(write)
    return {
      ...writeStockHead(bill),
      ...writeTotal(bill),
      commitType: bill.commitType,
      hmxCStorehouseId: bill.hmxOutStorehouseId,
      hmxRStorehouseId: bill.hmxStorehouseId,
      ...(bill.id && { ...lineChanges(bill.lines, stored().lines, write), updateList }),
      negativeInventory: yesIsOne(consent.negativeInventory),
      hmxAllotOrderInfoList: bill.lines.map(write),
    }
  },

  printData(bill, nameOf) {
    const { billId, head, lines } = costedPrintData(bill, nameOf)
    return {
      billId,
      lines,
      billType: layoutOf(bill) as '调拨单同价调拨' | '调拨单变价调拨',
      head: {
        ...head,
        commitTypeName: commitOptions[changesPrice(bill) ? 1 : 0].text,
        hmxCStorehouseId_dictText: nameOf(bill.hmxOutStorehouseId),
        hmxRStorehouseId_dictText: nameOf(bill.hmxStorehouseId),
      },
    }
  },
}

import type { BillLine } from '@rules/bill/types'
import { nature } from '@rules/goods/choices'
import { priceOfUnit } from '@rules/goods/units'
import { text } from '../../core/api'
import type { CellMove } from '../../ledger/cells'
import { basicUnits } from '../../ledger/units'
import { knownCostOf, type Move } from '../../ledger/movements'
import type { Posting } from '../../ledger/postings'
import { lastSerial, type SerialMove } from '../../ledger/serials'
import { costOf } from '../../ledger/stock'
import { goods, type StoredGoods } from '../../records/goods'

/** Turns goods lines into stock movements, with colours and sizes and serial numbers. */

export type MovingLine = Pick<
  BillLine,
  | 'id'
  | 'side'
  | 'goodsId'
  | 'goodsNatureId'
  | 'hmxStorehouseId'
  | 'number'
  | 'unitScale'
  | 'attributeOrderInfoRequest'
  | 'serialNumberList'
>

export const movesStock = ({ side, goodsNatureId }: MovingLine) => side !== 'none' && goodsNatureId !== nature.service

const goodsAndWarehouse = ({ goodsId, hmxStorehouseId }: MovingLine) => ({
  goods: goodsId,
  storehouse: hmxStorehouseId,
})
const signOf = ({ side }: MovingLine) => (side === 'out' ? -1 : 1)

const cellsOf = (line: MovingLine): CellMove[] =>
  line.attributeOrderInfoRequest.map(({ colorId, sizeId, number }) => ({
    ...goodsAndWarehouse(line),
    line: line.id,
    color: colorId,
    size: sizeId,
    number: signOf(line) * basicUnits({ number: Number(number), unitScale: line.unitScale }),
  }))

/**
 * The serial numbers of a line. One number is enough to name a known piece. It keeps its numbers and its remark, unless
 * others are entered.
 */
const serialsOf = (line: MovingLine): SerialMove[] =>
  line.serialNumberList.map((serial) => {
    const [entered, second] = [text(serial.hmxSerialNumber1), text(serial.hmxSerialNumber2)]
    const known = lastSerial(line.goodsId, entered)
    return {
      ...goodsAndWarehouse(line),
      line: line.id,
      leaves: line.side === 'out',
      first: second ? entered : (known?.hmxSerialNumber1 ?? entered),
      second: second || text(known?.hmxSerialNumber2),
      remark: text(serial.hmxSerialNumberRemark) || text(known?.hmxSerialNumberRemark),
    }
  })

/** The 预设进价 per basic unit of a goods; 0 if no unit has one. */
export function presetCostOf(goodsId: string): number {
  const { goodsManyNorms } = goods.get(goodsId) as StoredGoods
  return priceOfUnit(goodsManyNorms, goodsManyNorms[0], 'presetBidPrice')
}

/** The cost per basic unit of goods that come into a warehouse without a price. */
export const costOnArrival = ({ goodsId, hmxStorehouseId }: Pick<BillLine, 'goodsId' | 'hmxStorehouseId'>): number =>
  costOf(goodsId, hmxStorehouseId) || knownCostOf(goodsId) || presetCostOf(goodsId)

/**
 * The movements, in the order of the lines. `valuation` adds the value and the account of the counter-entry. Goods that
 * come in without a value take their known cost, or the 预设进价 if they never had one.
 */
export function stockMovements<Line extends MovingLine>(
  lines: Line[],
  valuation: (line: Line) => Partial<Move>,
): Required<Pick<Posting, 'moves' | 'cells' | 'serials'>> {
  const movingLines = lines.filter(movesStock)
  return {
    moves: movingLines.map((line) => {
      const valued = valuation(line)
      return {
        ...goodsAndWarehouse(line),
        line: line.id,
        number: signOf(line) * basicUnits(line),
        ...valued,
        ...(line.side === 'in' && valued.value === undefined && { presetCost: presetCostOf(line.goodsId) }),
      }
    }),
    cells: movingLines.flatMap(cellsOf),
    serials: movingLines.flatMap(serialsOf),
  }
}

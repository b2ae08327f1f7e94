import { accMul, delcommafy, fixed } from '../exact'
import type { Figure, OpeningStock, StockWarning } from './types'

/** Stock limits (minimum and maximum) and opening stock of a goods. */

/** A new row with the stock limits of one warehouse. */
export const newStockWarning = (hmxStorehouseName = '', hmxStorehouseId = '', limit = ''): StockWarning => ({
  id: '',
  hmxStorehouseId,
  hmxStorehouseName,
  miniStock: limit,
  highStock: limit,
})

/** A new row with the stock limits for all warehouses together. */
export const newTotalWarning = () => newStockWarning('总仓库预警', '', '0')

/** Adds the limits without their decimals. */
const sumOfWholes = (limits: Figure[]) =>
  limits.reduce<number>((sum, limit) => sum + (Math.trunc(delcommafy(limit)) || 0), 0)

/** The stock limits for all warehouses together: the sums of the limits of each. */
export const warningTotals = (warehouses: StockWarning[]) => ({
  miniStock: sumOfWholes(warehouses.map(({ miniStock }) => miniStock)),
  highStock: sumOfWholes(warehouses.map(({ highStock }) => highStock)),
})

/** A new, empty row of opening stock. */
export const newOpeningStock = (): OpeningStock => ({
  id: '',
  storehouseId: '',
  storehouseId_dictText: '',
  number: '',
  costPrice: '',
  stockPrice: '',
})

export const openingAmount = ({ number, costPrice }: OpeningStock): string => fixed(accMul(number, costPrice), 2)

/** The quantity of an opening stock row in basic units. A row without a unit is in basic units already. */
export const inBasicUnits = ({ number, scale }: OpeningStock): string => fixed(accMul(number, scale || 1), 2)

import { accMul, delcommafy, fixed } from '../exact'
import type { Figure, Goods, OpeningStock, StockWarning } from './types'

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

/** The minimum and maximum stock of a goods, in one warehouse or in all together. 0 means no limit. */
export interface Limits {
  miniStock: number
  highStock: number
}

/** The fields of a goods that hold its limits. */
export type Limited = Pick<Goods, 'goodsWarnings' | 'stockWarningStatus' | 'multiStockWarningStatus'>

const isOff = (flag: unknown) => String(flag) === 'false'

/** The limits in a warehouse or, without one, those for the total stock. */
export function limitsOf(record: Limited, storehouse = ''): Limits {
  const isSwitchedOff = isOff(record.stockWarningStatus) || (storehouse && isOff(record.multiStockWarningStatus))
  const row = isSwitchedOff
    ? undefined
    : record.goodsWarnings?.find(({ hmxStorehouseId }) => (hmxStorehouseId ?? '') === storehouse)
  return { miniStock: Number(row?.miniStock) || 0, highStock: Number(row?.highStock) || 0 }
}

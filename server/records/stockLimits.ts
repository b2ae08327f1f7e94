import { randomUUID } from 'node:crypto'
import { newStockWarning, newTotalWarning } from '@rules/goods/stock'
import { goods, type StoredGoods } from './goods'
import { withNextRevision } from './masters'

/** The minimum and maximum stock of a goods, in one warehouse or in all together. 0 means no limit. */
interface Limits {
  miniStock: number
  highStock: number
}

const isOff = (flag: unknown) => String(flag) === 'false'

/** The limits in a warehouse or, without one, those for the total stock. */
export function limitsOf(record: StoredGoods, storehouse = ''): Limits {
  const isSwitchedOff = isOff(record.stockWarningStatus) || (storehouse && isOff(record.multiStockWarningStatus))
  const row = isSwitchedOff
    ? undefined
    : record.goodsWarnings?.find(({ hmxStorehouseId }) => hmxStorehouseId === storehouse)
  return { miniStock: Number(row?.miniStock) || 0, highStock: Number(row?.highStock) || 0 }
}

export function setLimits(record: StoredGoods, storehouse: string, limits: Limits): void {
  const rows = record.goodsWarnings?.length ? record.goodsWarnings : [newTotalWarning()]
  const exists = rows.some(({ hmxStorehouseId }) => hmxStorehouseId === storehouse)
  const all = exists ? rows : [...rows, { ...newStockWarning('', storehouse), id: randomUUID() }]
  const changes = {
    goodsWarnings: all.map((row) => (row.hmxStorehouseId === storehouse ? { ...row, ...limits } : row)),
    stockWarningStatus: true,
    ...(storehouse && { multiStockWarningStatus: true }),
  }
  goods.change(record.id, withNextRevision(record, changes))
}

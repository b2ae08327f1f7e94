import type { BillLine } from '@rules/bill/types'

/** Tells the name of a warehouse by its id. */
export type StorehouseNames = (id: string) => string

/** A goods line as it is printed, with whatever else the server has said about it. */
export const printedLine = ({ kept, ...line }: BillLine, nameOf: StorehouseNames) => ({
  ...kept,
  ...line,
  goodsPrice: line.salePrice,
  hmxStorehouseId_dictText: nameOf(line.hmxStorehouseId),
})

import type { BillLine } from '@rules/bill/types'

/** Returns the name of a warehouse. */
export type StorehouseNames = (id: string) => string

/** A goods line for printing, together with all other fields of the server's reply. */
export const printedLine = ({ kept, ...line }: BillLine, nameOf: StorehouseNames) => ({
  ...kept,
  ...line,
  goodsPrice: line.salePrice,
  hmxStorehouseId_dictText: nameOf(line.hmxStorehouseId),
})

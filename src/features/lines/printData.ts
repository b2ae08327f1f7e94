import type { BillLine } from '@rules/bill/types'

/** Returns the name of a warehouse. */
export type StorehouseNames = (id: string) => string

/** A goods line for printing, together with all other fields of the server's reply. */
export const printedLine = ({ passthrough, ...line }: BillLine, nameOf: StorehouseNames) => ({
  ...passthrough,
  ...line,
  goodsPrice: line.salePrice,
  hmxStorehouseId_dictText: nameOf(line.hmxStorehouseId),
})

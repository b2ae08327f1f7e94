import type { BillLine } from '@rules/bill/types'
import { describePieces } from '@rules/goods/goodsLine'

/** Returns the name of a warehouse. */
export type StorehouseNames = (id: string) => string

/**
 * A goods line for printing, together with all other fields of the server's reply. Its specification also tells colours,
 * sizes and serial numbers.
 */
export const printedLine = ({ passthrough, ...line }: BillLine, nameOf: StorehouseNames) => ({
  ...passthrough,
  ...line,
  norms: [line.norms, describePieces(line)].filter(Boolean).join(' '),
  goodsPrice: line.salePrice,
  hmxStorehouseId_dictText: nameOf(line.hmxStorehouseId),
})

import type { Family } from './bill/family'
import accountTransfers from './money/accountTransfers'
import balances from './money/balances'
import fees from './money/fees'
import settlements from './money/settlements'
import disassembly from './production/disassembly'
import finishedGoods from './production/finishedGoods'
import materialReturns from './production/materialReturns'
import pickings from './production/pickings'
import plans from './production/plans'
import costAdjustments from './stock/costAdjustments'
import counts from './stock/counts'
import differences from './stock/differences'
import otherMoves from './stock/otherMoves'
import serialAdjustments from './stock/serialAdjustments'
import transfers from './stock/transfers'
import deliveries from './trade/deliveries'
import orders from './trade/orders'

/** All bill families. Importing this file also registers them for `familyOf`. */
export const families = [
  disassembly,
  finishedGoods,
  materialReturns,
  pickings,
  plans,
  costAdjustments,
  counts,
  differences,
  otherMoves,
  serialAdjustments,
  transfers,
  deliveries,
  orders,
  accountTransfers,
  balances,
  fees,
  settlements,
] as unknown as Family[]

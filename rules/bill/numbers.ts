/** The number under which the server knows each kind of bill. */
export const billTypes = {
  purchaseOrder: 1,
  receipt: 2,
  purchaseReturn: 3,
  purchaseExchange: 4,
  salesOrder: 5,
  delivery: 6,
  salesReturn: 7,
  salesExchange: 8,
  count: 9,
  loss: 10,
  overflow: 11,
  transfer: 12,
  costAdjustment: 13,
  collection: 14,
  payment: 15,
  /** What was there before the first bill. It has no editor among the kinds. */
  opening: 17,
  fundsRaised: 19,
  fundsLowered: 20,
  receivableRaised: 21,
  receivableLowered: 22,
  payableRaised: 23,
  payableLowered: 24,
  otherIn: 25,
  otherOut: 26,
  expense: 27,
  income: 28,
  carrierCollection: 29,
  carrierPayment: 30,
  freight: 31,
  accountTransfer: 35,
  disassembly: 36,
  plan: 37,
  picking: 38,
  materialReturn: 39,
  finishedGoods: 40,
  serialAdjustment: 41,
}

const numbers = (...names: (keyof typeof billTypes)[]) => names.map((name) => billTypes[name])

/** Kinds that lists and rules treat alike. */
export const billGroups = {
  orders: numbers('purchaseOrder', 'salesOrder'),
  /** They stay open until other bills have carried them out. */
  executed: numbers('purchaseOrder', 'salesOrder', 'plan'),
  purchases: numbers('receipt', 'purchaseReturn', 'purchaseExchange'),
  sales: numbers('delivery', 'salesReturn', 'salesExchange'),
  stock: numbers('count', 'loss', 'overflow', 'transfer', 'costAdjustment', 'otherIn', 'otherOut'),
  otherMoves: numbers('otherIn', 'otherOut'),
  funds: numbers('fundsRaised', 'fundsLowered'),
  debts: numbers('receivableRaised', 'receivableLowered', 'payableRaised', 'payableLowered'),
  fees: numbers('expense', 'income'),
  carriers: numbers('carrierCollection', 'carrierPayment', 'freight'),
  production: numbers('plan', 'picking', 'materialReturn', 'finishedGoods'),
}

/** The kind of bill that carries each of these out, or takes it back, by calling its lines. Any other call copies lines. */
export const carriedOutBy: Record<number, number> = {
  [billTypes.purchaseOrder]: billTypes.receipt,
  [billTypes.salesOrder]: billTypes.delivery,
  [billTypes.plan]: billTypes.finishedGoods,
  [billTypes.delivery]: billTypes.salesReturn,
}

export const carriesOut = (kind: number): number | undefined =>
  Object.keys(carriedOutBy)
    .map(Number)
    .find((source) => carriedOutBy[source] === kind)

/** The types of a carrier's items; that of a partner's is the kind of its bill. */
export const carrierItems = { collects: 32, pays: 33, freight: 34 }

/** The codes under which pages ask for a change of status. */
export const commandCodes = { complete: 1, terminate: 2, audit: 5, cancel: 10, unaudit: 15, reverse: 20 }

/** The codes of the refusals that a page answers in a way of its own. */
export const refusalCodes = {
  shortStock: 48,
  goodsGone: 49,
  noCost: 50,
  overCredit: 101,
  belowCost: 303,
  serialsTaken: 720,
  serialsRepeated: 721,
}

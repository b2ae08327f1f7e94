/** Codes of the types of bill, in requests and in the database. A new type takes the next number after the highest. */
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
  /** Opening balances from before the first bill. They have no entry in `billKinds`. */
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

/**
 * Groups of types of bill that lists and rules treat alike. In `stock`, the amounts are costs, which are hidden from users
 * who may not see costs.
 */
export const billGroups = {
  orders: numbers('purchaseOrder', 'salesOrder'),
  /** Orders and production plans: they stay open until other bills have delivered or received their quantities. */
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

/**
 * For each source bill, the type of bill that fulfils or returns its lines, so that the open quantities go down.
 * Any other type of bill that takes over lines only copies them.
 */
export const executedBy: Record<number, number> = {
  [billTypes.purchaseOrder]: billTypes.receipt,
  [billTypes.salesOrder]: billTypes.delivery,
  [billTypes.plan]: billTypes.finishedGoods,
  [billTypes.delivery]: billTypes.salesReturn,
  [billTypes.receipt]: billTypes.purchaseReturn,
  [billTypes.picking]: billTypes.materialReturn,
  [billTypes.otherOut]: billTypes.otherIn,
}

/** The type of source bill whose lines this type of bill fulfils or returns; undefined if there is none. */
export const executedKind = (kind: number): number | undefined =>
  Object.keys(executedBy)
    .map(Number)
    .find((source) => executedBy[source] === kind)

/** Codes for the open items of a carrier. Open items of a partner have the code of their bill instead (`billTypes`). */
export const carrierItems = { collects: 32, pays: 33, freight: 34 }

/** Codes of the commands that change the status of a bill. */
export const commandCodes = { complete: 1, terminate: 2, audit: 5, cancel: 10, unaudit: 15, reverse: 20 }

/** Error codes of the server that pages handle specially, for example by asking the user to confirm. */
export const refusalCodes = {
  shortStock: 48,
  goodsGone: 49,
  noCost: 50,
  overCredit: 101,
  belowCost: 303,
  serialsTaken: 720,
  serialsRepeated: 721,
  /** The message is a question, and `compulsory` its answer. Only a client that can ask gets it (`canAsk`). */
  question: 734,
}

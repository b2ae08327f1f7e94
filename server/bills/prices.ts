import { accMul, hiddenFigure, round } from '@rules/exact'
import { billKinds } from '@rules/bill/kinds'
import { tradeWires } from '@rules/bill/trade'
import type { BillLine } from '@rules/bill/types'
import type { Call } from '../core/api'
import { costOf } from '../ledger/stock'
import { seesCosts } from '../access/books'
import type { StoredBill } from './store'

/** The prices of purchases are costs: who may not see costs can buy, but neither reads nor sets them. */

export const hidesPrices = (call: Call, kind: number) => billKinds[kind].trade === 'buys' && !seesCosts(call.member)

const ofLine = ['salePrice', 'goodsPrice', 'discountUnitPrice', 'taxUnitPrice', 'taxPrice', 'allPrice']
const ofHead = ['allPrice', 'receivablePrice', 'owePrice', 'payPrice', 'rebatePrice']
const masked = (record: object, fields: string[]) => ({
  ...record,
  ...Object.fromEntries(fields.map((field) => [field, hiddenFigure])),
})

const isResult = (field: string) => /^extendValue\d$/.test(field)

/** The results of formulas count with the prices, and so do the colours and sizes. */
function withoutLinePrices(line: object) {
  const { attributeOrderInfoRequest: cells, ...others } = line as { attributeOrderInfoRequest: object[] }
  const results = Object.keys(others).filter(isResult)
  return {
    ...masked(others, [...ofLine, ...results]),
    attributeOrderInfoRequest: cells.map((cell) => masked(cell, ['price'])),
  }
}

/** What was paid tells what was owed. */
const withoutPayment = (payment: { hmxCollectionPayInfoList: object[] }) => ({
  ...masked(payment, ['receivablePrice', 'balance', 'price']),
  hmxCollectionPayInfoList: payment.hmxCollectionPayInfoList.map((share) => masked(share, ['price'])),
})

export function withoutPrices(kind: number, wire: Record<string, unknown>) {
  const { head: key, lines } = tradeWires[kind]
  const head = wire[key] as Record<string, object[]>
  return {
    ...wire,
    [key]: { ...masked(head, ofHead), [lines]: head[lines].map(withoutLinePrices) },
    collectionPayPage: withoutPayment(wire.collectionPayPage as { hmxCollectionPayInfoList: object[] }),
  }
}

type Terms = Pick<BillLine, 'salePrice' | 'discountRate' | 'taxRate'>

function priced({ salePrice, discountRate, taxRate }: Terms) {
  const discountUnitPrice = round(accMul(salePrice, discountRate) / 100, 2)
  return { salePrice, discountUnitPrice, taxUnitPrice: round(accMul(discountUnitPrice, 100 + taxRate) / 100, 2) }
}

/** Discounts and taxes are entered by everybody; the price under them stays, or is what the goods cost so far. */
export const withKnownPrices = (lines: BillLine[], stored?: StoredBill): BillLine[] =>
  lines.map((line) => {
    const { discountRate, taxRate } = line
    const former = stored?.lines.find(({ id, unit_id }) => id === line.id && unit_id === line.unit_id)
    const results = Object.fromEntries(Object.entries(former ?? {}).filter(([field]) => isResult(field)))
    if (former?.discountRate === discountRate && former.taxRate === taxRate) {
      const { salePrice, discountUnitPrice, taxUnitPrice } = former
      return { ...line, ...results, salePrice, discountUnitPrice, taxUnitPrice }
    }
    const cost = () => round(costOf(line.goodsId, line.hmxStorehouseId) * line.unitScale, 2)
    return { ...line, ...results, ...priced({ salePrice: former?.salePrice ?? cost(), discountRate, taxRate }) }
  })

import { accMul, round } from '../../src/common/exact'
import { tradeWires } from '../../src/common/bill/trade'
import type { BillLine } from '../../src/common/bill/types'
import type { Call } from '../api'
import { costOf } from '../ledger/stock'
import { hidden, seesCosts } from '../reports/rows'
import type { StoredBill } from './store'

/** The prices of purchases are costs: who may not see costs can buy, but neither reads nor sets them. */

export const hidesPrices = (call: Call, kind: number) => kind <= 4 && !seesCosts(call)

const ofLine = ['salePrice', 'goodsPrice', 'discountUnitPrice', 'taxUnitPrice', 'taxPrice', 'allPrice']
const ofHead = ['allPrice', 'receivablePrice', 'owePrice']
const masked = (record: object, fields: string[]) => ({
  ...record,
  ...Object.fromEntries(fields.map((field) => [field, hidden])),
})

export function withoutPrices(kind: number, wire: Record<string, unknown>) {
  const { head: key, lines } = tradeWires[kind]
  const head = wire[key] as Record<string, object[]>
  const shown = head[lines].map((line) => masked(line, ofLine))
  return {
    ...wire,
    [key]: { ...masked(head, ofHead), [lines]: shown },
    collectionPayPage: masked(wire.collectionPayPage as object, ['receivablePrice', 'balance']),
  }
}

function atPrice(line: BillLine, known: Pick<BillLine, 'salePrice' | 'discountRate' | 'taxRate'>): BillLine {
  const discountUnitPrice = round(accMul(known.salePrice, known.discountRate) / 100, 2)
  const taxUnitPrice = round(accMul(discountUnitPrice, 100 + known.taxRate) / 100, 2)
  const taxPrice = round(accMul(accMul(discountUnitPrice, known.taxRate), line.number) / 100, 2)
  return { ...line, ...known, discountUnitPrice, taxUnitPrice, taxPrice }
}

/** A line keeps its price; a new one takes over what the goods cost so far. */
export const withKnownPrices = (lines: BillLine[], stored?: StoredBill): BillLine[] =>
  lines.map((line) => {
    const former = stored?.lines.find(({ id, unit_id }) => id === line.id && unit_id === line.unit_id)
    if (former)
      return atPrice(line, { salePrice: former.salePrice, discountRate: former.discountRate, taxRate: former.taxRate })
    const cost = round(costOf(line.goodsId, line.hmxStorehouseId) * line.unitScale, 2)
    return atPrice(line, { salePrice: cost, discountRate: 100, taxRate: 0 })
  })

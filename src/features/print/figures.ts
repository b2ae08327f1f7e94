import { formatNumber, formatPrice, formatUnitPrice } from '@/common/utils/numbers'
import { seesCosts } from '@/common/utils/permissions'
import { accAddMoreParam, fixed, hiddenFigure } from '@rules/exact'
import type { Fields } from '@rules/print/cloudTemplate'
import { among, productionTypes, purchaseTypes, stockTypes } from '@rules/print/types'
import type { PrintData } from './printedBill'

export const isHidden = (value: unknown) => value === hiddenFigure
export const asText = (value: unknown) => String(value ?? '')

export type Format = (value: unknown) => string

/** The hidden figure stays what it is. */
export const written = (value: unknown, format: Format) => (isHidden(value) ? hiddenFigure : format(value))
export const twoPlaces: Format = (value) => written(value, (figure) => fixed(figure, 2))

/** A sum with a hidden figure in it is hidden too. */
export const sumOf = (values: unknown[]) => (values.some(isHidden) ? hiddenFigure : accAddMoreParam(values))
export const total = (lines: Fields[], field: string) => sumOf(lines.map((line) => line[field]))

/** A copy in which those of these fields that the record has are written anew. */
export function rewritten(record: Fields, fields: string[], format: Format): Fields {
  const present = fields.filter((field) => field in record)
  return { ...record, ...Object.fromEntries(present.map((field) => [field, written(record[field], format)])) }
}

/** The bill with these fields of its head and of its lines written anew. */
export const withFigures = (bill: PrintData, fields: string[], format: Format): PrintData => ({
  ...bill,
  head: rewritten(bill.head, fields, format),
  lines: bill.lines.map((line) => rewritten(line, fields, format)),
})

const costs = ['costPrice', 'oldPrice', 'newPrice', 'trimPrice']
const prices = ['salePrice', 'goodsPrice', 'basicPrice', 'discountUnitPrice', 'taxUnitPrice', 'taxPrice', 'price']
const amounts = ['allPrice', 'discountPrice', 'receivablePrice', 'purchaseOrderPrice', 'owePrice', 'totalMoney']

/** On these bills every price is a cost. Other goods go out at selling prices. */
const atCost = [...purchaseTypes, ...stockTypes, ...productionTypes, '拆装单', '成本调整单'].filter(
  (type) => type !== '其他出库单',
)

function withoutCosts(bill: PrintData): PrintData {
  const fields = among(atCost, bill.billType) ? [...costs, ...prices, ...amounts] : costs
  return withFigures(bill, [...fields, ...fields.map((field) => `${field}Show`)], () => hiddenFigure)
}

const shownAs: [fields: string[], format: Format][] = [
  [['salePrice', 'goodsPrice', 'discountUnitPrice', 'taxUnitPrice', 'costPrice', 'newPrice'], formatUnitPrice],
  [['allPrice', 'taxPrice', 'price', 'trimPrice', 'totalMoney'], formatPrice],
  [['number', 'basicNumber', 'updateNumber'], formatNumber],
  [['changeMoney', 'feeMoney', 'discountRate', 'taxRate'], twoPlaces],
]

/** Templates name a figure as the editors show it by the ending "Show". */
function withDisplayCopies(record: Fields): Fields {
  const copies = shownAs.flatMap(([fields, format]) =>
    fields.filter((field) => field in record).map((field) => [`${field}Show`, written(record[field], format)]),
  )
  return { ...record, ...Object.fromEntries(copies) }
}

/** The bill as this user may have it on paper. */
export function readyToPrint(bill: PrintData): PrintData {
  const shown = { ...bill, head: withDisplayCopies(bill.head), lines: bill.lines.map(withDisplayCopies) }
  return seesCosts() ? shown : withoutCosts(shown)
}

import { formatNumber, formatPrice, formatUnitPrice, withoutTail } from '@/common/utils/numbers'
import { seesCosts } from '@/common/utils/permissions'
import { accAddMoreParam, delcommafy, fixed, hiddenFigure } from '@rules/exact'
import type { Fields } from '@rules/print/cloudTemplate'
import { among, productionTypes, purchaseTypes, stockTypes } from '@rules/print/types'
import type { PrintData } from './printedBill'
import { placesOfPrice } from '@rules/goods/units'

export const isHidden = (value: unknown) => value === hiddenFigure
export const asText = (value: unknown) => String(value ?? '')

export type Format = (value: unknown) => string

/** Formats a value, but leaves a hidden figure (***) as it is. */
export const formatUnlessHidden = (value: unknown, format: Format) => (isHidden(value) ? hiddenFigure : format(value))
export const twoPlaces: Format = (value) => formatUnlessHidden(value, (figure) => fixed(figure, 2))
export const unitPriceText: Format = (value) =>
  formatUnlessHidden(value, (price) => fixed(price, placesOfPrice(price, 2)))

/** The sum, which is hidden if one of the values is. */
export const sumOf = (values: unknown[]) => (values.some(isHidden) ? hiddenFigure : accAddMoreParam(values))
export const total = (lines: Fields[], field: string) => sumOf(lines.map((line) => line[field]))

/** A copy of the record with these fields formatted. Fields that it does not have are not added. */
export function formatFields(record: Fields, fields: string[], format: Format): Fields {
  const present = fields.filter((field) => field in record)
  return {
    ...record,
    ...Object.fromEntries(present.map((field) => [field, formatUnlessHidden(record[field], format)])),
  }
}

/** A copy of the bill with these fields formatted, in its head and in its lines. */
export const formatBillFields = (bill: PrintData, fields: string[], format: Format): PrintData => ({
  ...bill,
  head: formatFields(bill.head, fields, format),
  lines: bill.lines.map((line) => formatFields(line, fields, format)),
})

/** The rebate of a purchase or sales bill, which its total does not include. 0 if it is hidden from the user. */
export const rebateOf = ({ billType, head }: Pick<PrintData, 'billType' | 'head'>): number =>
  delcommafy(head[among(purchaseTypes, billType) ? 'rebatePrice' : 'orderDiscountPrice']) || 0

/** The title of the amount due on such a bill. */
export const dueTitle = (billType: string) =>
  ['采购退货单', '销售退货单'].includes(billType)
    ? '应退金额'
    : among(purchaseTypes, billType)
      ? '应付金额'
      : '应收金额'

const costs = ['costPrice', 'oldPrice', 'newPrice', 'trimPrice']
const prices = ['salePrice', 'goodsPrice', 'basicPrice', 'discountUnitPrice', 'taxUnitPrice', 'taxPrice', 'price']
const amounts = ['allPrice', 'discountPrice', 'receivablePrice', 'purchaseOrderPrice', 'owePrice', 'totalMoney']

/** Types of bill on which every price is a cost, unlike those of the same groups that have selling prices. */
const pricedAtCost = [...purchaseTypes, ...stockTypes, ...productionTypes, '拆装单', '成本调整单'].filter(
  (type) => !['其他出库单', '生产计划单'].includes(type),
)

function withoutCosts(bill: PrintData): PrintData {
  const fields = among(pricedAtCost, bill.billType) ? [...costs, ...prices, ...amounts] : costs
  return formatBillFields(bill, [...fields, ...fields.map((field) => `${field}Show`)], () => hiddenFigure)
}

const unitPrices = ['salePrice', 'goodsPrice', 'discountUnitPrice', 'taxUnitPrice', 'costPrice', 'newPrice']

const displayFormats: [fields: string[], format: Format][] = [
  [unitPrices, formatUnitPrice],
  [['allPrice', 'taxPrice', 'price', 'trimPrice', 'totalMoney'], formatPrice],
  [['number', 'basicNumber', 'updateNumber'], formatNumber],
  [['changeMoney', 'feeMoney', 'discountRate', 'taxRate'], twoPlaces],
]

/** Adds a formatted copy of each figure under its name with the ending `Show`, to which templates refer. */
function withDisplayCopies(record: Fields): Fields {
  const copies = displayFormats.flatMap(([fields, format]) =>
    fields
      .filter((field) => field in record)
      .map((field) => [`${field}Show`, formatUnlessHidden(record[field], format)]),
  )
  return { ...record, ...Object.fromEntries(copies) }
}

/** A copy of the line whose unit prices fit on a receipt: an average cost can have twelve decimals. */
const withShortPrices = (line: Fields): Fields =>
  Object.fromEntries(
    Object.entries(line).map(([field, value]) => {
      const isPrice = unitPrices.includes(field) && typeof value === 'number'
      return [field, isPrice ? withoutTail(value) : value]
    }),
  )

/** Adds the formatted figures, and hides costs from users who may not see them. */
export function readyToPrint(bill: PrintData): PrintData {
  const lines = bill.lines.map(withDisplayCopies).map(withShortPrices)
  const shown = { ...bill, head: withDisplayCopies(bill.head), lines }
  return seesCosts() ? shown : withoutCosts(shown)
}

import { yuan } from '@/common/utils/numbers'
import { billGroups } from '@rules/bill/numbers'
import { fixed, hiddenFigure } from '@rules/exact'
import type { CardDefinition, ReportRow } from '../definition'
import type { Figure } from '../figures'

/** How stock reports show a goods. */

/** The types of bills that change the stock. */
export const stockMovingTypes = [...billGroups.sales, ...billGroups.purchases, ...billGroups.stock]

/** "2.500箱3.000个" becomes "2.5箱3个". */
export const formatAuxiliaryNum = (text: unknown): string =>
  String(text ?? '').replace(/-?\d+(\.\d*)?/g, (number) => String(parseFloat(number)))

/** A row without quantity has no value either, whatever the server sends. */
export const withoutValueIfSoldOut = (row: ReportRow): ReportRow =>
  row.opNumber != null && Number(row.opNumber) === 0 ? { ...row, stockPrice: 0, difference: 0 } : row

/** The row for a user who may not see costs. */
export const withoutCosts = (row: ReportRow): ReportRow => ({
  ...row,
  costPrice: hiddenFigure,
  stockPrice: hiddenFigure,
  difference: hiddenFigure,
})

/** A quantity with its unit, which is shown beside the title. */
export const quantityInBaseUnit = (label: string, field: string): Figure => ({
  label,
  field,
  lead: true,
  text: (row) => `${row[field] ?? ''}${row.baseUnit_dictText ?? ''}`,
})

/** A figure with two decimals, whatever the account book has set. */
export const twoDecimals = (value: unknown) => (value === hiddenFigure ? hiddenFigure : fixed(value ?? 0, 2))

/** An amount with two decimals, or in another `format`, as for unit prices. */
export const yuanFigure = (label: string, field: string, format = twoDecimals): Figure => ({
  label,
  field,
  short: true,
  text: (row) => yuan(row[field], format),
})

const about: Figure[] = [
  quantityInBaseUnit('库存', 'opNumber'),
  { label: '规格', field: 'specs', short: true },
  { label: '编码', field: 'goodsNumber', short: true },
  { label: '条码', field: 'barCode' },
]

/** The card for the goods above the list of its warehouses. */
export const goodsCard = (amount: Figure): CardDefinition => ({
  title: ['goodsName'],
  figures: [...about, amount],
})

export const stockCard: CardDefinition = {
  title: ['goodsName'],
  figures: [
    ...about,
    { label: '成本价', field: 'costPrice', format: 'unitPrice' },
    { label: '金额', field: 'stockPrice', format: 'price' },
    { label: '辅助单位数量', field: 'auxiliaryUnitNum', text: (row) => formatAuxiliaryNum(row.auxiliaryUnitNum) },
  ],
}

import { hiddenFigure } from '@rules/exact'
import { formatNumber, formatPrice, formatUnitPrice } from '@/common/utils/numbers'

/** How reports write what the server sends. */

export type Format = 'price' | 'unitPrice' | 'number'

const formats = { price: formatPrice, unitPrice: formatUnitPrice, number: formatNumber }

export const shownFigure = (value: unknown, format?: Format): string =>
  value === hiddenFigure || !format ? String(value ?? '') : formats[format](value)

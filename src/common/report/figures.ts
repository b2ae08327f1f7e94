import { formatNumber, formatPrice, formatUnitPrice } from '@/common/utils/numbers'

/** How reports write what the server sends. */

export type Format = 'price' | 'unitPrice' | 'number'

const formats = { price: formatPrice, unitPrice: formatUnitPrice, number: formatNumber }

/** What the server keeps from a user without the right. */
export const hidden = '******'

export const shownFigure = (value: unknown, format?: Format): string =>
  value === hidden || !format ? String(value ?? '') : formats[format](value)

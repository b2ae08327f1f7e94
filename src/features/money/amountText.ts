import { plainFigure } from '@rules/exact'

/** Removes from a typed text what does not belong to an amount with at most two decimals. */
export function amountText(typed: string): string {
  const plain = plainFigure(typed)
    .replace(/[^\d.]/g, '')
    .replace(/\.{2,}/g, '.')
  return /^\d+(\.\d{0,2})?/.exec(plain.replace(/^0+(?=\d)/, ''))?.[0] ?? ''
}

/** The `inputmode` for an amount. The decimal keyboard of some phones has no minus sign. */
export const keyboardFor = (mayBeNegative: boolean) => (mayBeNegative ? 'text' : 'decimal')

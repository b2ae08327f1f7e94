/** What stays of a text that is being typed as an amount: digits, one point, and two places behind it. */
export function amountText(typed: string): string {
  const plain = typed.replace(/[^\d.]/g, '').replace(/\.{2,}/g, '.')
  return /^\d+(\.\d{0,2})?/.exec(plain.replace(/^0+(?=\d)/, ''))?.[0] ?? ''
}

/** The keyboard for decimals has no minus on some phones. */
export const keyboardFor = (belowZero: boolean) => (belowZero ? 'text' : 'decimal')

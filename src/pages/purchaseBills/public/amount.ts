/** What stays of a typed amount: digits and one point with at most two places behind it. */
export function typedAmount(typed: string): string {
  const text = typed.replace(/[^\d.]/g, '').replace(/\.{2,}/g, '.')
  if (text.startsWith('.')) return ''
  return /^\d+\.?\d{0,2}/.exec(text.replace(/^0+(?=\d)/, ''))?.[0] ?? ''
}

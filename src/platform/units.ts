/** Converts a length in rpx (750rpx are the screen width) to CSS. Other lengths are returned unchanged. */
export const rpxToCss = (length: string) => length.replace(/^([\d.]+)rpx$/, 'calc($1 * var(--unit))')

/** A length such as "500rpx", in units of which 750 span the screen, for a style; other lengths stay as they are. */
export const inUnits = (length: string) => length.replace(/^([\d.]+)rpx$/, 'calc($1 * var(--unit))')

import type { ColorSizeRow } from '@rules/goods/goodsLine'

/** The quantities of a line by colour and size. */

export interface SizeEntry {
  sizeId: string
  sizeName: string
  useNumber: number
  number: number
  id?: string
}

export interface ColorEntry {
  colorId: string
  colorName: string
  sizeList: SizeEntry[]
}

/** Reduces a quantity to the usable stock. */
export const limitToStock = (useNumber: number, quantity: number) => Math.min(quantity, Math.max(useNumber, 0))

/** Fills in the quantities that the line already has. If it has a colour and size twice, the last one counts. */
export function withLineQuantities(colors: ColorEntry[], lineRows: ColorSizeRow[]): ColorEntry[] {
  const rows = new Map(lineRows.map((row) => [`${row.colorId} ${row.sizeId}`, row]))
  return colors.map((color) => ({
    ...color,
    sizeList: color.sizeList.map((size) => {
      const row = rows.get(`${color.colorId} ${size.sizeId}`)
      return {
        ...size,
        id: row?.id || size.id,
        useNumber: Number(size.useNumber) || 0,
        number: Number(row?.number) || 0,
      }
    }),
  }))
}

import type { ColorSizeRow } from '@rules/goods/goodsLine'

/** How much of each colour and size a line takes. */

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

/** As much of the wanted quantity as the usable stock gives. */
export const within = (useNumber: number, wanted: number) => Math.min(wanted, Math.max(useNumber, 0))

/** The colours with what the line took of them before. Of a colour and size that stands there twice, the last counts. */
export function withEarlier(colors: ColorEntry[], earlier: ColorSizeRow[]): ColorEntry[] {
  const rows = new Map(earlier.map((row) => [`${row.colorId} ${row.sizeId}`, row]))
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

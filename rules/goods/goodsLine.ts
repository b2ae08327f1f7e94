/** Units, colours, sizes and pictures of the goods lines of all bills. */

export interface UnitRow {
  id: string
  unit: string
  /** The conversion factor: how many basic units make one of this unit. */
  scale: number | string
  unitType?: string
}

interface SizeCell {
  sizeId: string
  sizeName?: string
  number?: number | string
  useNumber?: number | string
  openNumber?: number
  id?: string
}

interface ColorEntry {
  colorId: string
  colorName?: string
  sizeList?: SizeCell[] | null
}

/** The quantity of one colour and size of a bill line, in the form of the save request. */
export interface ColorSizeRow {
  goodsId: string
  colorId: string
  sizeId: string
  colorName?: string
  sizeName?: string
  number?: number | string
  useNumber?: number | string
  /** The open quantity, on a line that other bills fulfil, such as that of an order. */
  openNumber?: number
  id?: string
}

interface GoodsColors {
  id: string
  attributeList?: ColorEntry[] | null
}

/** Whether a colour and size is sent. One saved before is sent even without quantity, so that the server clears it. */
const isEntered = ({ number, id }: SizeCell) => Number(number) > 0 || Boolean(id)

const cellsOf = (colors?: ColorEntry[] | null) =>
  (colors ?? []).flatMap(({ colorId, colorName, sizeList }) =>
    (sizeList ?? []).filter(isEntered).map((size) => ({ colorId, colorName, ...size })),
  )

/** The colour and size rows of a loaded bill. For a copied bill they lose their ids, to be saved as new rows. */
export const getAttributeOrderInfoRequest = (goods?: GoodsColors[] | null, copy = false): ColorSizeRow[] =>
  (goods ?? []).flatMap((line) =>
    cellsOf(line.attributeList).map(({ colorId, sizeId, colorName, sizeName, number, useNumber, openNumber, id }) => ({
      goodsId: line.id,
      colorId,
      sizeId,
      colorName,
      sizeName,
      number,
      useNumber,
      openNumber,
      id: copy ? '' : id,
    })),
  )

/** The colour and size rows from the result of the colour and size dialog, without duplicates. */
export function getUpdateSpecialColorSize({ goodsId, list }: { goodsId: string; list: ColorEntry[] }): ColorSizeRow[] {
  const rows = new Map<string, ColorSizeRow>()
  for (const { colorId, sizeId, colorName, sizeName, number, id } of cellsOf(list)) {
    const key = `${colorId} ${sizeId}`
    if (!rows.has(key)) rows.set(key, { goodsId, colorId, sizeId, colorName, sizeName, number: number || 0, id })
  }
  return [...rows.values()]
}

interface Pieces {
  attributeOrderInfoRequest?: ColorSizeRow[]
  serialNumberList?: { hmxSerialNumber1?: string; hmxSerialNumber2?: string }[]
}

/** Tells the pieces of a line: its quantities by colour and size, as in "米白：M×2、L×3 黑：M×1", or its serial numbers. */
export function describePieces({ attributeOrderInfoRequest = [], serialNumberList = [] }: Pieces): string {
  const colors = new Map<string, string[]>()
  for (const { colorName, sizeName, number } of attributeOrderInfoRequest)
    if (colorName && Number(number))
      colors.set(colorName, [...(colors.get(colorName) ?? []), `${sizeName}×${Number(number)}`])
  const serials = serialNumberList.map(({ hmxSerialNumber1, hmxSerialNumber2 }) =>
    [hmxSerialNumber1, hmxSerialNumber2].filter(Boolean).join('/'),
  )
  const texts = [...colors].map(([color, sizes]) => `${color}：${sizes.join('、')}`)
  return [...texts, ...serials].filter(Boolean).join(' ')
}

interface LineUnit {
  unit?: string
  unitScale?: number | string
  scale?: number | string
  defaultUnit?: string
  goodsManyNorms?: UnitRow[] | null
}

/** The id of the unit in which a bill line is counted; empty when the goods has no such unit (any more). */
export function getUnitId({ unit, unitScale, scale, defaultUnit, goodsManyNorms }: LineUnit): string {
  const lineScale = unitScale || scale
  const wanted = (row: UnitRow) =>
    unit && lineScale ? row.unit === unit && Number(row.scale) === Number(lineScale) : row.unit === defaultUnit
  return goodsManyNorms?.find(wanted)?.id ?? ''
}

/** The conversion factor of the unit with this id; 1, that of the basic unit, when the line names no unit. */
export const getUnitScaleById = (rows?: UnitRow[] | null, id?: string): UnitRow['scale'] | undefined =>
  rows?.length && id ? rows.find((row) => String(row.id) === String(id))?.scale : '1'

const pickUnit = (rows: UnitRow[] | null | undefined, wanted: (row: UnitRow) => boolean) =>
  rows?.length === 1 ? rows[0] : rows?.find(wanted)

export const getBasicUnitId = (rows?: UnitRow[] | null) =>
  pickUnit(rows, ({ unitType }) => unitType === '基本单位')?.id ?? ''

export const getUnitScale = (rows: UnitRow[] | null | undefined, name: string) =>
  (name && pickUnit(rows, ({ unit }) => unit === name)?.scale) ?? ''

const isPicture = /\.(jpe?g|png|gif|webp|avif|svg|bmp|ico)$/i

/** The address of the first picture of a goods, from its comma-separated list, or else of the placeholder picture. */
export function getGoodsImage(pictures?: string | null): string {
  const [first] = (pictures ?? '').split(',')
  return isPicture.test(first) ? first : '/static/images/default_goods.png'
}

const attributeTitles: Record<string, string> = { 1: '颜色', 2: '尺码' }
export const getPageTitle = (kind: number | string): string => attributeTitles[kind] ?? ''

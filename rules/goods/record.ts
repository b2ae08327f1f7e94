import { goodsState, inUse } from '../states'
import { nature, specialFunction } from './choices'
import { inBasicUnits, newOpeningStock, newTotalWarning } from './stock'
import type { EditedGoods, Goods } from './types'
import { newBaseUnit } from './units'

/** The goods record in the editor: creates, loads, copies and validates it, and prepares it to be saved. */

export interface NamedGoods {
  goodsName: string
  goodsNumber?: string
  /** The size or type (规格) of the unit on a line. */
  norms?: string
  specs?: string
}

/** The switches for the sections of the goods editor, with their default values. */
export const defaultSwitches = {
  priceStatus: true,
  multiPriceStatus: false,
  stockWarningStatus: true,
  multiStockWarningStatus: false,
  stockStatus: false,
  multiStockStatus: false,
}

export const blankGoods = (): EditedGoods => ({
  ...defaultSwitches,
  id: '',
  goodsName: '',
  goodsNatureId: nature.goods,
  costCalculation: '1',
  ...inUse(goodsState),
  goodsManyNorms: [newBaseUnit()],
  goodsWarnings: [newTotalWarning()],
  initialInventoryInfos: [newOpeningStock()],
})

/** Converts a goods from a reply into the form for the editor. */
export function readGoods(sent: Goods): EditedGoods {
  const [base = newBaseUnit(), ...others] = sent.goodsManyNorms
  const first = {
    ...base,
    unit: base.unit || sent.baseUnit_dictText || '',
    scale: base.scale || 1,
    specs: base.specs ?? sent.specs,
  }
  const blank = blankGoods()
  const names = Object.keys(defaultSwitches) as (keyof typeof defaultSwitches)[]
  return {
    ...blank,
    ...sent,
    ...(Object.fromEntries(
      names.map((name) => [name, String(sent[name] ?? defaultSwitches[name]) === 'true']),
    ) as typeof defaultSwitches),
    goodsManyNorms: [first, ...others],
    goodsWarnings: sent.goodsWarnings?.length ? sent.goodsWarnings : blank.goodsWarnings,
    initialInventoryInfos: sent.initialInventoryInfos?.length
      ? sent.initialInventoryInfos
      : blank.initialInventoryInfos,
  }
}

/** A copy of a goods without any ids, so that saving it creates a new record. */
export const copyGoods = (goods: EditedGoods): EditedGoods => ({
  ...goods,
  id: '',
  copiedId: goods.id || goods.copiedId,
  goodsManyNorms: goods.goodsManyNorms.map((row) => ({ ...row, id: '', goodsId: '' })),
  goodsWarnings: goods.goodsWarnings.map((row) => ({ ...row, id: '', hmxGoodsId: '' })),
  initialInventoryInfos: goods.initialInventoryInfos.map((row) => ({ ...row, id: '', goodsId: '' })),
})

const has = (functions: string | undefined, code: string) => String(functions ?? '').includes(code)
export const hasColorSize = ({ specialFunctionType }: Pick<Goods, 'specialFunctionType'>) =>
  has(specialFunctionType, specialFunction.colorSize)
export const hasSerialNumbers = ({ specialFunctionType }: Pick<Goods, 'specialFunctionType'>) =>
  has(specialFunctionType, specialFunction.serialNumbers)

/** Validates a goods before it is saved: the message of the first error, or undefined. */
export function goodsFault(goods: EditedGoods): string | undefined {
  const { goodsManyNorms: units, goodsWarnings, initialInventoryInfos } = goods
  const [colorSize, serialNumbers] = [hasColorSize(goods), hasSerialNumbers(goods)]
  const warehouses = initialInventoryInfos.slice(1)
  const names = units.map(({ unit }) => unit)
  const repeated = names.find((unit, index) => names.indexOf(unit) !== index)
  const checks: [wrong: boolean, message: string][] = [
    [!goods.goodsName.trim(), '商品名称不能为空'],
    [!units[0].unit, '基本单位不能为空'],
    [colorSize && units.length > 1, '开启颜色尺码后不支持多单位'],
    [serialNumbers && (units.length > 1 || goods.multiPriceStatus), '开启序列号后不支持多单位'],
    [
      colorSize && !(goods.specialFunctionColorId && goods.specialFunctionSizeId),
      '颜色尺码开启后请先选择颜色和尺码属性',
    ],
    ...units.flatMap(({ unitType, unit, scale }): typeof checks => [
      [!unit || scale === '', `${unitType}的单位和换算比例不能为空！`],
      [!(Number(scale) > 0), `${unitType}的换算比例不能为0！`],
    ]),
    [Boolean(repeated), `单位“${repeated}”不能重复`],
    [goodsWarnings.slice(1).some((row) => !row.hmxStorehouseId), '分仓库预警的仓库名称不能为空！'],
    [warehouses.some((row) => !row.storehouseId), '分仓库期初的仓库名称不能为空！'],
    [warehouses.some((row) => !row.unit), '分仓库期初的单位必须选择！'],
  ]
  return checks.find(([wrong]) => wrong)?.[1]
}

interface Unit {
  id: string
  unitName: string
}

/** The goods as it is sent to the server. An existing goods refers to its basic unit by id, a new one by name. */
export function goodsToSend(goods: EditedGoods, units: Unit[]): Goods {
  const rows = goods.goodsManyNorms
  const [{ unit, barCode, specs }] = rows
  const existingUnit = goods.id && units.find(({ unitName }) => unitName === unit)
  const colorSize = hasColorSize(goods)
  return {
    ...goods,
    baseUnit: existingUnit ? existingUnit.id : unit,
    defaultUnit: rows.some((row) => row.unit === goods.defaultUnit) ? goods.defaultUnit : unit,
    barCode,
    specs,
    specialFunction: colorSize ? '1' : '0',
    specialFunctionTypeColorSize: colorSize,
    specialFunctionSerialNumber: hasSerialNumbers(goods),
    initialInventoryInfos: goods.initialInventoryInfos.map((row) => ({
      ...row,
      number: row.number || 0,
      costPrice: row.costPrice || 0,
      stockPrice: row.stockPrice || 0,
      zsNumber: inBasicUnits(row),
    })),
  }
}

/** Data from the barcode library for a barcode that no goods has yet. Only the code is set if the library lacks it. */
export interface BarcodeData {
  barcode?: string
  name?: string
  /** The specification, such as size or weight. */
  type?: string
  price?: number | string
  originplace?: string
  pic?: string
}

/** Fills in a new goods with the data for its barcode. */
export function fillFromBarcode(goods: EditedGoods, data: BarcodeData): void {
  const { barcode, name = '', type = '', price, originplace = '', pic } = data
  Object.assign(goods, { goodsName: name, productionAddress: originplace, ...(pic && { goodsImg: pic }) })
  const retailPrice = typeof price === 'string' ? Number(price.replace(/[^\d.]/g, '')) : price
  Object.assign(goods.goodsManyNorms[0], { barCode: barcode, specs: type, retailPrice })
}

/** A name for goods that may share theirs with others: size and code tell them apart. */
export const nameWithCodes = ({ goodsName, norms, specs, goodsNumber }: NamedGoods) =>
  [goodsName, norms || specs, goodsNumber]
    .filter((part, index) => part && !(index && goodsName.includes(part)))
    .join(' ')

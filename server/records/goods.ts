import { goodsState, inUse } from '@rules/states'
import { accMul, hiddenFigure } from '@rules/exact'
import { costMethod, natures, seasons, stockedNatures, styles, usedInBills } from '@rules/goods/choices'
import { defaultSwitches } from '@rules/goods/record'
import { newOpeningStock, newTotalWarning } from '@rules/goods/stock'
import { unitPrices, type Goods, type GoodsUnit, type OpeningStock, type UnitPrice } from '@rules/goods/types'
import { priceOfUnit } from '@rules/goods/units'
import { currentBook, seesCosts, type Member } from '../access/books'
import { text } from '../core/api'
import { collection } from '../core/collection'
import { sql } from '../core/database'
import { field } from '../core/input'
import { stockOf } from '../ledger/stock'
import { attributeTexts } from './attributes'
import { inCategory } from './categories'
import { withTexts, type Master } from './masters'
import { hasOpeningStock, openingLinesOf } from './openingStock'
import { defaultWarehouse, visibleWarehouses, warehouseName, warehouseRestriction, warehouses } from './warehouses'

/** Goods with their units and prices, stock limits and opening stock. */

export const goodsCategories = collection<Master>('goods_category')
export const units = collection<Master>('unit', ['unitName'])

export const goods = collection<Master>(
  'goods',
  ['disabledStatus', 'goodsName', 'goodsNumber', 'hmxGoodsTypeId', 'goodsNatureId', 'specialFunctionType'],
  ['goodsName', 'goodsNumber', 'pinyinCode', 'specs', 'barCodes'],
)

export type StoredGoods = Master & Goods & Required<Pick<Goods, 'goodsWarnings'>>

/** Finds the goods of a line that a page has sent. If it was deleted meanwhile, the user must know which line to remove. */
export const goodsOfLine = ({ goodsId, goodsName }: { goodsId: unknown; goodsName?: unknown }) =>
  field.found(goodsName ? `商品“${text(goodsName)}”` : '商品', goods)(goodsId) as StoredGoods

/** A filter for goods in use that have stock (so no services), in one category or in all. */
export const stockedGoodsFilter = (category: unknown) => ({
  ...inUse(goodsState),
  goodsNatureId: stockedNatures,
  ...inCategory({ field: 'hmxGoodsTypeId', records: goodsCategories }, category),
})

const basePrices = [...unitPrices, 'discountRatioOne', 'discountRatioTwo'] as const

const textOf = (choices: { value: string; text: string }[]) => (code: string) =>
  choices.find(({ value }) => value === code)?.text

/** The display texts of coded fields. */
const texts = {
  hmxGoodsTypeId: (id: string) => goodsCategories.get(id)?.goodsTypeName as string,
  baseUnit: (id: string) => units.get(id)?.unitName as string,
  goodsNatureId: textOf(natures),
  costCalculation: () => costMethod,
  colorSizeSeason: textOf(seasons),
  colorSizeStyle: textOf(styles),
}

/** A price of the basic unit of these goods, by their ids. Reading thousands of whole records would be slow. */
export function basicUnitPrices(ids: string[], price: UnitPrice): Map<string, number> {
  const { rows } = sql(
    `SELECT json_group_array(json_array(id, doc -> '$.goodsManyNorms')) AS rows
     FROM goods WHERE id IN (SELECT value FROM json_each(?))`,
  ).get(JSON.stringify(ids)) as { rows: string }
  const goodsWithUnits = JSON.parse(rows) as [number, GoodsUnit[]][]
  return new Map(
    goodsWithUnits.map(([id, [basic, ...others]]) => [String(id), priceOfUnit([basic, ...others], basic, price)]),
  )
}

/** Whether bills or the opening stock contain a goods. It can then not be deleted, and its basic unit cannot change. */
export const isUsed = ({ id, doOrder }: StoredGoods) => doOrder === usedInBills || hasOpeningStock(id)

/** The opening stock of the goods in the member's warehouses. The first row, maybe empty, is for the default one. */
export function openingRows({ id: goodsId }: StoredGoods, member: Member): OpeningStock[] {
  const defaultId = defaultWarehouse()?.id ?? ''
  const rows = openingLinesOf(goodsId, member).map(
    ({ id, hmxStorehouseId, number, unit, scale, costPrice, stockPrice }) => ({
      id,
      goodsId,
      storehouseId: hmxStorehouseId,
      storehouseId_dictText: warehouseName(hmxStorehouseId),
      number,
      unit,
      scale,
      costPrice,
      stockPrice,
      zsNumber: accMul(number, scale),
    }),
  )
  const first = rows.filter(({ storehouseId }) => storehouseId === defaultId)
  const others = rows.filter((row) => !first.includes(row))
  const emptyRow = { ...newOpeningStock(), storehouseId: defaultId, storehouseId_dictText: warehouseName(defaultId) }
  return [...(first.length ? first : [emptyRow]), ...others]
}

/** The stock that a member may see: in one warehouse or, without one, in all of his warehouses together. */
export const stockSeenBy = (member: Member, goodsId: string, storehouse = '') =>
  stockOf(goodsId, visibleWarehouses({ member }, storehouse))

/** A goods with its stock, as pages read it. Costs are hidden from members who may not see them. */
export function shownGoods(record: StoredGoods, member: Member, storehouse = '') {
  const [base] = record.goodsManyNorms
  const stock = stockSeenBy(member, record.id, storehouse)
  const showsCosts = seesCosts(member)
  const openings = openingRows(record, member).map((row) =>
    showsCosts ? row : { ...row, costPrice: hiddenFigure, stockPrice: hiddenFigure },
  )
  const stockFigures = { ...stock, costPrice: showsCosts ? stock.costPrice : hiddenFigure }
  return {
    ...withTexts(record, texts),
    ...attributeTexts(record),
    ...Object.fromEntries(
      Object.entries(defaultSwitches).map(([name, fallback]) => [name, String(record[name] ?? fallback)]),
    ),
    ...Object.fromEntries(basePrices.map((price) => [price, base[price]])),
    ...stockFigures,
    goodsInventoryVos: [stockFigures],
    goodsWarnings: record.goodsWarnings
      .filter(({ hmxStorehouseId: id }) => !id || warehouses.get(id))
      .map((row) => ({
        ...row,
        hmxStorehouseName: warehouseName(row.hmxStorehouseId) || newTotalWarning().hmxStorehouseName,
      })),
    initialInventoryInfos: openings,
    openingStorehouseIds: warehouseRestriction({ member }).storehouseIds,
    stockStatus: String(!currentBook().opened),
    multiStockStatus: String(openings.length > 1),
    ...(isUsed(record) && { doOrder: usedInBills }),
  }
}

/** The goods that have a unit with exactly this barcode. */
export function goodsWithBarCode(barCode: string): StoredGoods[] {
  const { records } = goods.page({ search: ` ${barCode} `, pageSize: -1 })
  return (records as StoredGoods[]).filter((record) => record.goodsManyNorms.some((row) => row.barCode === barCode))
}

/** Marks goods as used in bills. See `isUsed`. */
export function markUsed(ids: string[]): void {
  for (const id of new Set(ids)) if (goods.get(id)?.doOrder !== usedInBills) goods.change(id, { doOrder: usedInBills })
}

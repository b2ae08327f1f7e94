import { accAddMoreParam, accMul, round } from '@rules/exact'
import { isSet } from './filter'
import { goodsExtensions } from './rows'
import { text, type Call } from '../core/api'
import { goods, goodsCategories, units, type KeptGoods } from '../records/goods'
import { sql } from '../core/database'
import { fromUnits } from '../ledger/figures'
import { withBelow } from '../records/categories'
import { openingLines } from '../records/openingStock'
import { warehouses } from '../records/warehouses'

/** What lies in the warehouses now. */

export interface Lying {
  number: number
  value: number
}

const everywhere = 'SELECT goods, sum(number) AS number, sum(value) AS value FROM stock'

const byGoods = (rows: unknown[]): Map<string, Lying> =>
  new Map((rows as (Lying & { goods: string })[]).map(({ goods: id, ...lying }) => [id, lying]))

/** The stock of some goods, in one warehouse or in all. */
export const lyingOf = (ids: string[], storehouse: string) =>
  byGoods(
    sql(
      `${everywhere} WHERE goods IN (SELECT value FROM json_each(?)) AND (? = '' OR storehouse = ?) GROUP BY goods`,
    ).all(JSON.stringify(ids), storehouse, storehouse),
  )

/** The stock of every goods, in one warehouse or in those that count. */
export function lyingByGoods(storehouse: string, without: string[] = []): Map<string, Lying> {
  const rows = storehouse
    ? sql(`${everywhere} WHERE storehouse = ? GROUP BY goods`).all(storehouse)
    : sql(`${everywhere} WHERE storehouse NOT IN (SELECT value FROM json_each(?)) GROUP BY goods`).all(
        JSON.stringify(without),
      )
  return byGoods(rows)
}

export function lyingByWarehouse(goodsId: string): Map<string, Lying> {
  const rows = sql('SELECT storehouse, number, value FROM stock WHERE goods = ?').all(goodsId)
  return new Map((rows as (Lying & { storehouse: string })[]).map(({ storehouse, ...lying }) => [storehouse, lying]))
}

/** How many basic units the business has of all goods together. */
export function lyingInBook(): number {
  return (sql('SELECT coalesce(sum(number), 0) AS number FROM stock').get() as { number: number }).number
}

/** Services lie nowhere. */
const keptInStock = ['1', '3']

export function goodsIn(call: Call, category: unknown, search: unknown, disabledStatus?: string): string[] {
  const hmxAccountBookId = call.book.id
  const below = text(category) ? { hmxGoodsTypeId: withBelow(goodsCategories, 'pid', text(category)) } : {}
  return goods.ids({
    match: { hmxAccountBookId, goodsNatureId: keptInStock, ...below, ...(disabledStatus && { disabledStatus }) },
    search: text(search),
  })
}

export const stoppedWarehouses = ({ book }: Call) =>
  warehouses.find({ hmxAccountBookId: book.id, disableStatus: '2' }).map(({ id }) => id)

/** So many of the largest unit, then of the next: "2箱6个". */
export function inAllUnits(record: KeptGoods, number: number): string {
  const sizes = record.goodsManyNorms.map(({ unit, scale }) => ({ unit, scale: Number(scale) || 1 }))
  if (sizes.length < 2) return ''
  let left = Math.abs(number)
  const parts = sizes
    .sort((one, other) => other.scale - one.scale)
    .flatMap(({ unit, scale }) => {
      const count = scale === 1 ? round(left, 4) : Math.floor(round(left / scale, 8))
      left = round(left - count * scale, 4)
      return count ? `${count}${unit}` : []
    })
  return (number < 0 ? '-' : '') + (parts.join('') || `0${sizes.at(-1)!.unit}`)
}

export function stockRow(id: string, lying: Lying = { number: 0, value: 0 }) {
  const record = goods.get(id)! as KeptGoods
  const [base] = record.goodsManyNorms
  const opening = openingLines.find({ goodsId: id })
  const opNumber = fromUnits(lying.number)
  const stockPrice = opNumber ? round(fromUnits(lying.value), 2) : 0
  const referencePrice = Number(base.presetPriceOne) || 0
  const valuation = round(accMul(opNumber, referencePrice), 2)
  return {
    id,
    goodsName: record.goodsName,
    goodsNumber: record.goodsNumber,
    goodsImg: record.goodsImg,
    specs: base.specs,
    barCode: base.barCode,
    baseUnit_dictText: units.get(record.baseUnit)?.unitName,
    hmxGoodsTypeId_dictText: goodsCategories.get(record.hmxGoodsTypeId)?.goodsTypeName,
    retailPrice: base.retailPrice,
    auxiliaryUnitNum: inAllUnits(record, opNumber),
    goodsExtendFields: goodsExtensions(record),
    initStockNum: accAddMoreParam(opening.map(({ number, scale }) => accMul(number, scale))),
    initStockPrice: accAddMoreParam(opening.map(({ stockPrice: amount }) => amount)),
    opNumber,
    costPrice: opNumber ? round(lying.value / lying.number, 4) : 0,
    stockPrice,
    referencePrice,
    valuation,
    difference: round(valuation - stockPrice, 2),
  }
}

export const stockCosts = ['costPrice', 'stockPrice', 'difference', 'initStockPrice'] as const

/** "" lists everything, "0" leaves out what there is none of, "1" lists only that. */
export const countsAs = (flag: unknown) => (number: number) =>
  text(flag) === '' || (isSet(flag) ? number === 0 : number !== 0)

import { accMul, round } from '@rules/exact'
import { typedNumber } from '@/common/utils/numbers'
import type { Goods } from '@rules/goods/types'
import { priceInUnit } from '@rules/goods/units'
import type { RecognisedRow } from '@rules/recognisedOrder'

/** Converts the quantity and the price of an order to the units of a goods, such as 3斤 or ￥5 for each 瓶 of a 箱. */

type Ordered = Pick<RecognisedRow, 'quantity' | 'unit' | 'price'>

/** Whether the order names a price, which can be 0. */
export const namesPrice = ({ price }: Pick<Ordered, 'price'>) => String(price ?? '').trim() !== ''

const alike = (...units: string[]) => Object.fromEntries(units.map((unit) => [unit, 1]))

/** Units that can be converted into each other, in multiples of the smallest one. */
const convertible: Record<string, number>[] = [
  { 克: 1, g: 1, 两: 50, 斤: 500, 市斤: 500, 公斤: 1000, 千克: 1000, kg: 1000, 吨: 1_000_000, t: 1_000_000 },
  { 毫升: 1, ml: 1, 升: 1000, 公升: 1000, l: 1000 },
  { 毫米: 1, mm: 1, 厘米: 10, 公分: 10, cm: 10, 米: 1000, m: 1000 },
  alike('平方', '平方米', '平米', '平', 'm2', '方'),
  alike('立方', '立方米', 'm3', '方'),
  alike('双', '对', '副'),
  alike('罐', '听'),
  alike('本', '册'),
  // Cement, rice and the like. Goods that have both units keep them apart.
  alike('包', '袋'),
  ...['根支枝条', '张片块', '台部架辆把', '颗粒枚'].map((units) => alike(...units)),
]

const dozen = 12
/** Words for a piece of anything. */
const pieces = new Set(['个', '只', 'pcs', 'pc', 'ea'])
/** Units of one piece. A 盒 or 包 may hold several, and a 件 may be a whole box. */
const singles = new Set([...pieces, ...'根支枝条张片块台部架辆把颗粒枚节顶盏扇棵株本册罐听瓶桶卷'])
const countedInDozens = new Set([...singles, ...'双对副件'])
/** Units of goods that are sold by the hundred or thousand pieces. */
const pieceCounts: Record<string, number> = { 百: 100, 千: 1000, 万: 10_000 }

/** How many of the unit of a goods an ordered unit is; undefined if nobody can know. */
function conversion(ordered: string, unit: string): number | undefined {
  if (ordered === unit) return 1
  const scales = convertible.find((group) => group[ordered] && group[unit])
  if (scales) return scales[ordered] / scales[unit]
  if (ordered === '打') return countedInDozens.has(unit) ? dozen : undefined
  // Not the other way round: in 2百 6元 the price may be that of a piece.
  if (pieces.has(ordered) && pieceCounts[unit]) return 1 / pieceCounts[unit]
  // 个 may stand for 条, but a 条 of paper cups is not 个.
  const isPiece = pieces.has(ordered)
    ? singles.has(unit) || unit === '套'
    : singles.has(ordered) && ordered !== '条' && pieces.has(unit)
  return isPiece ? 1 : undefined
}

const normalised = (unit: unknown) =>
  String(unit ?? '')
    .normalize('NFKC')
    .trim()
    .toLowerCase()

/** A price for another unit than that of the quantity, such as 22.5/盒. */
const priceWithUnit = /^(.*\d)[^\d/]*\/\s*(\D+)$/

/**
 * The quantity and price in a unit of the goods. Undefined if the goods lacks the ordered unit and it cannot be
 * converted, since users notice a wrong quantity late.
 */
export function inGoodsUnit(goods: Goods, ordered: Ordered): Ordered | undefined {
  const units = goods.goodsManyNorms ?? []
  if (!units.some(({ unit }) => unit)) return ordered

  /** The unit of the goods that a unit means, how many of it that is, and how many basic units. */
  function find(name: string) {
    const found = units.map((row) => ({ row, count: conversion(name, normalised(row.unit)) ?? 0 }))
    const own = found.find(({ row }) => normalised(row.unit) === name)
    const { row, count } = own ?? found.find((each) => each.count === 1) ?? found.find((each) => each.count) ?? {}
    return row && count ? { row, count, scale: accMul(count, Number(row.scale) || 1) } : undefined
  }
  const { quantity, price } = ordered
  const orderedUnit = normalised(ordered.unit)
  const counted = find(orderedUnit || normalised(goods.defaultUnit ?? units[0].unit))
  const [, figure = price, priceUnit] = priceWithUnit.exec(String(price)) ?? []
  const priced = priceUnit ? find(normalised(priceUnit)) : counted
  // In 可乐10 45/箱 the quantity may be in either unit.
  if (!counted || !priced || (!orderedUnit && priced.scale !== counted.scale)) return undefined
  const { row, count } = counted
  const scale = Number(row.scale) || 1
  return {
    quantity: count === 1 || quantity === '' ? quantity : round(accMul(typedNumber(quantity), count), 6),
    unit: orderedUnit && row.unit,
    price:
      namesPrice(ordered) && priced.scale !== scale ? priceInUnit(typedNumber(figure), priced.scale, scale) : figure,
  }
}

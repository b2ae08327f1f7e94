import { accAddMoreParam, accMul, round } from '@rules/exact'
import { hasColorSize } from '@rules/goods/record'
import type { GoodsUnit } from '@rules/goods/types'
import type { BillLine } from '@rules/bill/types'
import { Refusal, text, type Call } from '../core/api'
import { parameter } from '../access/books'
import { goods, type KeptGoods } from '../records/goods'
import { inBook } from '../records/masters'
import { checkSerialCount } from './serials'

/** The lines of a bill as the server keeps them: in units that the goods have, at prices that fit together. */

/** Larger figures are typing errors, a barcode in a price most of all. */
export const most = 1e9

const prices = ['salePrice', 'discountRate', 'discountUnitPrice', 'taxRate', 'taxUnitPrice'] as const

/** A whole unit of money where the account book counts so, else a cent. */
const placesOf = (code: 'price' | 'unit_price') => (parameter(code) === '0' ? 0 : 2)

function unitOf(record: KeptGoods, { unit_id, unit }: BillLine): GoodsUnit {
  const { goodsName, goodsManyNorms } = record
  const known = goodsManyNorms.find(({ id }) => id === unit_id) ?? goodsManyNorms.find((row) => row.unit === unit)
  if (!known) throw new Refusal(`${goodsName}没有单位“${unit}”`)
  return known
}

/** A price may be typed on either side of the discount and of the tax; the others then follow by a rounded division. */
function checkTerms(line: BillLine, step: number): void {
  const { goodsName, salePrice, discountRate, discountUnitPrice, taxRate, taxUnitPrice } = line
  if (!prices.every((price) => line[price] >= 0 && line[price] <= most)) throw new Refusal(`${goodsName}的单价不正确`)
  // A whole price may stem from a time when the account book knew no others.
  const follows = (price: number, from: number, rate: number) =>
    Math.abs(price - (from * rate) / 100) <= (Number.isInteger(price) ? 1 : step) * (1 + rate / 100)
  if (!follows(discountUnitPrice, salePrice, discountRate) || !follows(taxUnitPrice, discountUnitPrice, 100 + taxRate))
    throw new Refusal(`${goodsName}的单价与折扣、税率不一致`)
}

function checkCells({ goodsName, number, attributeOrderInfoRequest: cells }: BillLine, record: KeptGoods): void {
  if (!hasColorSize(record)) return
  const counted = accAddMoreParam(cells.map((cell) => cell.number))
  if (counted !== number || cells.some((cell) => Number(cell.number) < 0))
    throw new Refusal(`${goodsName}的颜色尺码数量与数量不一致`)
}

/** What was counted in a unit stays as much, whatever the unit holds today. */
const scaleOf = ({ id, unit_id }: BillLine, { scale }: GoodsUnit, stored: BillLine[]) =>
  stored.find((former) => former.id === id && former.unit_id === unit_id)?.unitScale ?? Number(scale)

export function readLines(call: Call, lines: BillLine[], stored: BillLine[] = []): BillLine[] {
  const places = placesOf('price')
  const step = 10 ** -placesOf('unit_price')
  return lines.map((sent, index) => {
    const record = inBook(goods, call, sent.goodsId) as KeptGoods
    const unit = unitOf(record, sent)
    const line = {
      ...sent,
      goodsNatureId: record.goodsNatureId!,
      specialFunctionType: text(record.specialFunctionType),
      ...{ unit_id: unit.id, unit: unit.unit, unitScale: scaleOf(sent, unit, stored) },
    }
    const { number, unitScale, discountUnitPrice, taxRate, taxUnitPrice, isGive } = line
    if (!(number > 0)) throw new Refusal(`第${index + 1}个商品数量不能为0！`)
    if (!(accMul(number, unitScale) <= most)) throw new Refusal(`第${index + 1}个商品数量过大！`)
    checkTerms(line, step)
    checkCells(line, record)
    checkSerialCount(line, record)
    return {
      ...line,
      taxPrice: round(accMul(accMul(discountUnitPrice, taxRate), number) / 100, places),
      allPrice: isGive ? 0 : round(accMul(taxUnitPrice, number), places),
    }
  })
}

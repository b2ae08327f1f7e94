import type { BillLine, Side } from '@rules/bill/types'
import { accMul, round } from '@rules/exact'
import { isFinerThanCents, priceInUnit } from '@rules/goods/units'
import { parameter } from '../access/books'
import { Refusal, type Call } from '../core/api'
import { field, largestFigure, read } from '../core/input'
import { costOf, stockOf } from '../ledger/stock'
import { goods, type KeptGoods } from '../records/goods'
import { formulas } from '../records/formulas'
import { fiveOf, formerLines, goodsFacts, goodsLineWriter, identified, readGoodsLine } from './goodsLines'
import { yesAsZero, zeroIsYes, type Mask, type Sent } from './head'
import { bills, lineRowWithId, type LineFacts } from './store'

/** Goods lines with a price, a discount and a tax. */

const priceFields = {
  discountUnitPrice: field.figure('折扣单价'),
  taxRate: field.figure('税率'),
  taxUnitPrice: field.figure('含税单价'),
  compulsory: field.flag('低于成本确认'),
  copiedId: field.optional(field.text('复制的商品行')),
  formulaId: field.text('计算公式'),
  formulaName: field.text('计算公式名称'),
  formula: field.optional(field.text('计算公式')),
  outerGoodsName: field.optional(field.text('客户商品名称')),
  outerGoodsNumber: field.optional(field.text('客户商品编码')),
  outerGoodsSpecs: field.optional(field.text('客户商品规格')),
  outerGoodsUnit: field.optional(field.text('客户商品单位')),
  ...fiveOf('extendValue', field.text('计算结果')),
}

export const readPricedLine = (sent: Sent, side: Side): BillLine => ({
  ...readGoodsLine(sent, side),
  ...read(priceFields, sent),
  ...{ goodsManyNorms: [], useNumber: 0, taxPrice: 0, allPrice: 0 },
  salePrice: field.figure('单价')(sent.goodsPrice ?? sent.salePrice),
  discountRate: field.optional(field.figure('折扣率'))(sent.discountRate) ?? 100,
  // Purchase orders send the one, receipts the other, and what a page does not set comes back as it was read.
  isGive: zeroIsYes(sent.isGive ?? sent.isGift),
})

const prices = ['salePrice', 'discountRate', 'discountUnitPrice', 'taxRate', 'taxUnitPrice'] as const

/** A whole unit of money where the account book counts so, else a cent. */
export const placesOf = (code: 'price' | 'unit_price') => (parameter(code) === '0' ? 0 : 2)

/** A price may be typed on either side of the discount and of the tax; the others then follow by a rounded division. */
function checkTerms(line: BillLine, step: number): void {
  const { goodsName, salePrice, discountRate, discountUnitPrice, taxRate, taxUnitPrice, unitScale } = line
  if (!prices.every((price) => line[price] >= 0 && line[price] <= largestFigure))
    throw new Refusal(`${goodsName}的单价不正确`)
  // A whole price may stem from a time when the account book knew no others.
  const rounded = (price: number) => (Number.isInteger(price) ? 1 : step)
  // What was agreed on for a piece is rounded as often as there are pieces in the unit.
  const follows = (price: number, from: number, rate: number) =>
    Math.abs(price - (from * rate) / 100) <= rounded(price) * Math.max(1, unitScale) * (1 + rate / 100)
  if (!follows(discountUnitPrice, salePrice, discountRate) || !follows(taxUnitPrice, discountUnitPrice, 100 + taxRate))
    throw new Refusal(`${goodsName}的单价与折扣、税率不一致`)
}

const isResult = (name: string) => /^extendValue\d$/.test(name)
const resultsOf = (line: object) => Object.entries(line).filter(([name]) => isResult(name))

function sourceLine({ callDocumentId, copiedId = '', goodsId }: BillLine): BillLine | undefined {
  const row = lineRowWithId(callDocumentId || copiedId)
  const source = row?.goods === goodsId ? bills.line<BillLine>(row.bill, row.id) : undefined
  return source && 'salePrice' in source ? source : undefined
}

/** What has never lain in this warehouse costs what it does in the others. */
export const knownCost = ({ goodsId, hmxStorehouseId }: Pick<BillLine, 'goodsId' | 'hmxStorehouseId'>) =>
  costOf(goodsId, hmxStorehouseId) || stockOf(goodsId).costPrice

/** Whether the price is the one that a page proposes by itself: that of the called line, or what the unit sells for. */
export function isProposed(line: BillLine): boolean {
  const { salePrice, unitScale, unit_id } = line
  const { goodsManyNorms } = goods.get(line.goodsId) as KeptGoods
  const source = line.callDocumentId ? sourceLine(line) : undefined
  const proposed = [
    source ? priceInUnit(source.salePrice, source.unitScale, unitScale) : 0,
    Number(goodsManyNorms.find(({ id }) => id === unit_id)?.retailPrice ?? 0),
  ]
  const places = placesOf('unit_price')
  return !salePrice || proposed.some((price) => [price, round(price, places)].includes(salePrice))
}

type UsualPrice = (line: BillLine) => number

/**
 * Discounts and taxes are entered by everybody.
 * The price under them stays, or is that of the called or copied line, else the usual one, else the cost.
 */
function withKnownPrice(line: BillLine, former?: BillLine, usualPrice?: UsualPrice): BillLine {
  const { goodsId, unitScale, discountRate, taxRate } = line
  const known = former?.goodsId === goodsId ? former : sourceLine(line)
  const results = Object.fromEntries(resultsOf(known ?? {}))
  const inUnit = (price: number) => priceInUnit(price, known?.unitScale ?? 1, unitScale)
  if (known?.discountRate === discountRate && known.taxRate === taxRate) {
    const agreed = [known.salePrice, known.discountUnitPrice, known.taxUnitPrice]
    const [salePrice, discountUnitPrice, taxUnitPrice] = agreed.map(inUnit)
    return { ...line, ...results, salePrice, discountUnitPrice, taxUnitPrice }
  }
  const salePrice = known ? inUnit(known.salePrice) : usualPrice?.(line) || inUnit(knownCost(line))
  const places = isFinerThanCents(salePrice) ? 12 : 2
  const discountUnitPrice = round(accMul(salePrice, discountRate) / 100, places)
  const taxUnitPrice = round(accMul(discountUnitPrice, 100 + taxRate) / 100, places)
  return { ...line, ...results, salePrice, discountUnitPrice, taxUnitPrice }
}

/** The lines with their amounts. Where prices are hidden from the user, he sets none either. */
export function pricedLines(
  lines: BillLine[],
  stored: { lines: BillLine[] } | undefined,
  hidden: boolean,
  usualPrice?: UsualPrice,
): BillLine[] {
  const [places, step] = [placesOf('price'), 10 ** -placesOf('unit_price')]
  const formerOf = formerLines(stored)
  return lines.map((sent) => {
    const named = identified(sent, formerOf(sent))
    const line = hidden ? withKnownPrice(named, formerOf(sent), usualPrice) : named
    const { number, discountUnitPrice, taxRate, taxUnitPrice, isGive } = line
    checkTerms(line, step)
    const [tax, amount] = [accMul(accMul(discountUnitPrice, taxRate), number) / 100, accMul(taxUnitPrice, number)]
    if (Math.max(amount, line.salePrice * number) > largestFigure) throw new Refusal(`${line.goodsName}的金额过大！`)
    return {
      ...line,
      ...{ goodsManyNorms: [], compulsory: undefined, copiedId: undefined },
      taxPrice: round(tax, places),
      allPrice: isGive ? 0 : round(amount, places),
    }
  })
}

export const pricedFacts = (line: BillLine): LineFacts => ({
  ...goodsFacts(line),
  list: round(accMul(line.salePrice, line.number), 2),
  tax: line.isGive ? 0 : line.taxPrice,
  amount: line.allPrice,
  gift: line.isGive,
})

/** The results of formulas count with the prices. */
export function pricedLineWriter(bill: string, call: Call, mask: Mask) {
  const shownGoods = goodsLineWriter(bill, call)
  return (line: BillLine) => {
    const { salePrice, discountUnitPrice, taxUnitPrice, taxPrice, allPrice } = line
    const figures = Object.entries({
      salePrice,
      goodsPrice: salePrice,
      discountUnitPrice,
      taxUnitPrice,
      taxPrice,
      allPrice,
    })
    return {
      ...shownGoods(line),
      ...Object.fromEntries([...figures, ...resultsOf(line)].map(([name, figure]) => [name, mask(figure)])),
      isGive: yesAsZero(line.isGive),
      isGift: yesAsZero(line.isGive),
      compulsory: '0',
      formulaList: formulas.find({ goodsId: line.goodsId }),
    }
  }
}

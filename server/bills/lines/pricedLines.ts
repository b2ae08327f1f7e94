import { billKinds } from '@rules/bill/kinds'
import type { BillLine, Side } from '@rules/bill/types'
import { accMul, round } from '@rules/exact'
import { updateResultByFormula } from '@rules/goods/formula'
import { priceInUnit, priceOfUnit, roundDerivedPrice } from '@rules/goods/units'
import { parameter } from '../../access/books'
import { Refusal, type Call } from '../../core/api'
import { field, largestFigure, read } from '../../core/input'
import { costOf, stockOf } from '../../ledger/stock'
import { goods, type StoredGoods } from '../../records/goods'
import { formulas } from '../../records/formulas'
import {
  fiveFields,
  formerLines,
  goodsLineColumns,
  goodsLineConverter,
  withGoodsData,
  readGoodsLine,
} from './goodsLines'
import { yesAsZero, zeroIsYes, type Mask, type RequestRecord } from '../bill/head'
import { bills, lineRowWithId, type LineColumns } from '../bill/store'

/** Goods lines with price, discount and tax: reads, checks and converts them for replies. */

export type PricedLine = BillLine & {
  /** Nobody has typed the price, so it is no cost. */
  unpriced?: boolean
  /** Older versions have marked a cost so that the server had computed at an audit. */
  isComputed?: boolean
}

const priceFields = {
  discountUnitPrice: field.figure('折扣单价'),
  taxRate: field.figure('税率'),
  taxUnitPrice: field.figure('含税单价'),
  compulsory: field.flag('低于成本确认'),
  copiedId: field.optional(field.text('复制的商品行')),
  suggestionId: field.optional(field.text('补货建议')),
  isPriceTyped: field.optional(field.flag('填写的单价')),
  formulaId: field.text('计算公式'),
  formulaName: field.text('计算公式名称'),
  formula: field.optional(field.text('计算公式')),
  outerGoodsName: field.optional(field.text('客户商品名称')),
  outerGoodsNumber: field.optional(field.text('客户商品编码')),
  outerGoodsSpecs: field.optional(field.text('客户商品规格')),
  outerGoodsUnit: field.optional(field.text('客户商品单位')),
  ...fiveFields('extendValue', field.text('计算结果')),
}

export const readPricedLine = (sent: RequestRecord, side: Side): BillLine => ({
  ...readGoodsLine(sent, side),
  ...read(priceFields, sent),
  goodsManyNorms: [],
  useNumber: 0,
  taxPrice: 0,
  allPrice: 0,
  salePrice: field.figure('单价')(sent.goodsPrice ?? sent.salePrice),
  discountRate: field.optional(field.figure('折扣率'))(sent.discountRate) ?? 100,
  // Some kinds of bills name the gift flag `isGive`, others `isGift`.
  isGive: zeroIsYes(sent.isGive ?? sent.isGift),
})

const prices = ['salePrice', 'discountRate', 'discountUnitPrice', 'taxRate', 'taxUnitPrice'] as const

/** The decimal places that the account book keeps for amounts (`price`) or for unit prices. */
export const decimalPlaces = (code: 'price' | 'unit_price') => (parameter(code) === '0' ? 0 : 2)

/**
 * Refuses a line whose prices before discount, after discount and with tax do not fit together. `step` is the smallest
 * step of unit prices, up to which they may have been rounded.
 */
function checkPricesFit(line: BillLine, step: number): void {
  const { goodsId, goodsName, salePrice, discountRate, discountUnitPrice, taxRate, taxUnitPrice, unitScale } = line
  if (!prices.every((price) => line[price] >= 0 && line[price] <= largestFigure))
    throw new Refusal(`${goodsName}的单价不正确`)
  // A whole number may have been rounded while the account book kept no decimals.
  const roundingError = (price: number) => (Number.isInteger(price) ? 1 : step)
  // The price may have been converted from that of the smallest unit, such as a nail of a kilogram, and so may its
  // rounding error.
  const scales = (goods.get(goodsId) as StoredGoods).goodsManyNorms.map(({ scale }) => Number(scale))
  const times = Math.max(1, unitScale / Math.min(1, ...scales))
  const fits = (price: number, base: number, rate: number) =>
    Math.abs(price - (base * rate) / 100) <= roundingError(price) * times * (1 + rate / 100)
  if (!fits(discountUnitPrice, salePrice, discountRate) || !fits(taxUnitPrice, discountUnitPrice, 100 + taxRate))
    throw new Refusal(`${goodsName}的单价与折扣、税率不一致`)
}

/** The results of the formulas with which the user has calculated the line. */
const formulaResults = (line: object) => Object.entries(line).filter(([name]) => /^extendValue\d$/.test(name))

const extensionFields = [1, 2, 3, 4, 5].map((number) => `extendField${number}`)
/** What a formula can calculate with. Amounts and unit prices follow from these. */
const formulaInputs = [
  'formulaId',
  'number',
  'unit_id',
  'salePrice',
  'discountRate',
  'taxRate',
  'isGive',
  ...extensionFields,
]

/**
 * Calculates the formula of a line where no page has done it: on generated bills, and for users who may not see prices.
 * The results of an unchanged line stay, as on the page, even if the formula has changed since.
 */
export function withFormulaResults(line: BillLine, former?: BillLine): BillLine {
  const valuesOf = (one: object) =>
    JSON.stringify(formulaInputs.map((name) => (one as Record<string, unknown>)[name] || ''))
  if (former?.goodsId === line.goodsId && valuesOf(former) === valuesOf(line))
    return { ...line, ...Object.fromEntries(formulaResults(former)) }
  // Most lines have no formula, so their goods' formulas are not read.
  const calculated = { ...line, formulaList: line.formulaId ? formulas.find({ goodsId: line.goodsId }) : [] }
  updateResultByFormula(calculated)
  return {
    ...line,
    ...Object.fromEntries(formulaResults(calculated).map(([name, result]) => [name, String(result) || undefined])),
  }
}

/** The line from which a line was called in or copied, if it has the same goods and a price. */
export function sourceLine({ callDocumentId, copiedId = '', goodsId }: BillLine): BillLine | undefined {
  const row = lineRowWithId(callDocumentId || copiedId)
  const source = row?.goods === goodsId ? bills.line<BillLine>(row.bill, row.id) : undefined
  return source && 'salePrice' in source ? source : undefined
}

/** The cost per basic unit in the warehouse or, if that has none, the average of all warehouses. */
export const knownCost = ({ goodsId, hmxStorehouseId }: Pick<BillLine, 'goodsId' | 'hmxStorehouseId'>) =>
  costOf(goodsId, hmxStorehouseId) || stockOf(goodsId).costPrice

/**
 * Whether a line has this price for its unit, which the page may have rounded. Each conversion to another unit rounds a
 * price to 8 decimals, and a larger unit multiplies this error.
 */
const hasPrice = ({ salePrice, unitScale }: BillLine, price: number) =>
  [price, round(price, decimalPlaces('unit_price'))].some(
    (one) => Math.abs(one - salePrice) < 1e-8 * Math.max(1, unitScale),
  )

/** Whether a line has the price of another line, converted if it has another unit. */
export const hasPriceOf = (line: BillLine, { salePrice, unitScale }: BillLine) =>
  hasPrice(line, priceInUnit(salePrice, unitScale, line.unitScale))

/** Whether a price is 0, that of the line from which it was called in, or the retail price. */
export function isProposedPrice(line: BillLine): boolean {
  const source = line.callDocumentId ? sourceLine(line) : undefined
  if (!line.salePrice || (source && hasPriceOf(line, source))) return true
  const { goodsManyNorms } = goods.get(line.goodsId) as StoredGoods
  const unit = goodsManyNorms.find(({ id }) => id === line.unit_id)
  return Boolean(unit) && hasPrice(line, priceOfUnit(goodsManyNorms, unit!))
}

/** The amount of a quantity at a price per unit of the line. */
export function amountAt(price: number, { number, goodsName }: Pick<BillLine, 'number' | 'goodsName'>): number {
  const amount = round(accMul(price, number), 2)
  if (Math.abs(amount) > largestFigure) throw new Refusal(`${goodsName}的金额过大！`)
  return amount
}

/** The price that the page proposes for a new line to a user who may see prices. */
export type Propose = (line: BillLine) => number

export const costOfLine: Propose = (line) => priceInUnit(knownCost(line), 1, line.unitScale)

/** The line whose price a line keeps: its stored version, or the one from which it was called in or copied. */
function pricedBefore(line: PricedLine, former?: PricedLine): PricedLine | undefined {
  // What goods were sold for is no price for buying them.
  const isSold = billKinds[lineRowWithId(line.callDocumentId)?.kind ?? 0]?.trade === 'sells'
  const source = former?.goodsId === line.goodsId ? former : isSold ? undefined : sourceLine(line)
  const isAgreed = Boolean(line.callDocumentId) && !isSold
  return isAgreed || source?.unit_id === line.unit_id ? source : undefined
}

/**
 * Sets the price of a line for a user who may not see prices, whatever he has sent. The line keeps its price as long as it
 * keeps its unit. A new line, or one in another unit, gets the price that is proposed to others. Discount and tax are
 * taken from the request.
 */
function withKnownPrice(line: PricedLine, propose: Propose, former?: PricedLine): PricedLine {
  const { unitScale, discountRate, taxRate } = line
  const source = pricedBefore(line, former)
  const inUnit = (price: number) => priceInUnit(price, source?.unitScale ?? 1, unitScale)
  // Only the price that is already on this bill can have been typed.
  const marks = { isPriceTyped: source && source === former ? undefined : false }
  if (source?.discountRate === discountRate && source.taxRate === taxRate) {
    const sourcePrices = [source.salePrice, source.discountUnitPrice, source.taxUnitPrice]
    const [salePrice, discountUnitPrice, taxUnitPrice] = sourcePrices.map(inUnit)
    return { ...line, ...marks, salePrice, discountUnitPrice, taxUnitPrice }
  }
  const salePrice = source ? inUnit(source.salePrice) : propose(line)
  const rounded = (price: number) => roundDerivedPrice(price, salePrice, decimalPlaces('unit_price'))
  const discountUnitPrice = rounded(accMul(salePrice, discountRate) / 100)
  const taxUnitPrice = rounded(accMul(discountUnitPrice, 100 + taxRate) / 100)
  return { ...line, ...marks, salePrice, discountUnitPrice, taxUnitPrice }
}

/**
 * Fills in the data of the goods and computes the amounts. If prices are `hidden` from the user, the server sets them. The
 * lines still have the marks that tell whether their price was typed.
 */
export function markedLines(
  lines: PricedLine[],
  stored: { lines: PricedLine[] } | undefined,
  hidden: boolean,
  propose: Propose = costOfLine,
): PricedLine[] {
  const [places, step] = [decimalPlaces('price'), 10 ** -decimalPlaces('unit_price')]
  const formerOf = formerLines(stored)
  return lines.map((sent) => {
    const withoutAmounts = withGoodsData(sent, formerOf(sent))
    const line = hidden ? withKnownPrice(withoutAmounts, propose, formerOf(sent)) : withoutAmounts
    const { number, discountUnitPrice, taxRate, taxUnitPrice, isGive } = line
    checkPricesFit(line, step)
    const [tax, amount] = [accMul(accMul(discountUnitPrice, taxRate), number) / 100, accMul(taxUnitPrice, number)]
    if (Math.max(amount, line.salePrice * number) > largestFigure) throw new Refusal(`${line.goodsName}的金额过大！`)
    const priced = {
      ...line,
      goodsManyNorms: [],
      compulsory: undefined,
      copiedId: undefined,
      suggestionId: undefined,
      taxPrice: round(tax, places),
      allPrice: isGive ? 0 : round(amount, places),
    }
    return hidden ? withFormulaResults(priced, formerOf(sent)) : priced
  })
}

/** The same for lines whose price is no cost, so that nothing depends on who has typed it. */
export const pricedLines = (...params: Parameters<typeof markedLines>): BillLine[] =>
  markedLines(...params).map((line) => ({ ...line, isPriceTyped: undefined, unpriced: undefined }))

export const pricedLineColumns = (line: BillLine): LineColumns => ({
  ...goodsLineColumns(line),
  list: round(accMul(line.salePrice, line.number), 2),
  tax: line.isGive ? 0 : line.taxPrice,
  amount: line.allPrice,
  gift: line.isGive,
})

/** Returns a function that converts a line for a reply. `mask` hides the prices and the results of formulas. */
export function pricedLineConverter(bill: string, call: Call, mask: Mask) {
  const goodsToReply = goodsLineConverter(bill, call)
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
      ...goodsToReply(line),
      ...Object.fromEntries([...figures, ...formulaResults(line)].map(([name, figure]) => [name, mask(figure)])),
      isGive: yesAsZero(line.isGive),
      isGift: yesAsZero(line.isGive),
      compulsory: '0',
      formulaList: formulas.find({ goodsId: line.goodsId }),
    }
  }
}

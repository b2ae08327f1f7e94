import { billTypes } from '@rules/bill/numbers'
import type { BillLine } from '@rules/bill/types'
import { accMul, round } from '@rules/exact'
import type { GoodsUnit, UnitPrice } from '@rules/goods/types'
import { stockOf } from '../ledger/stock'
import type { StoredGoods } from '../records/goods'
import { findLastLine } from './lastLine'
import { bills } from './store'

/** The sources of prices and discounts for new lines. */

export interface Question {
  goods: StoredGoods
  partner?: { id: string; setPrice?: string; setDiscountPrice?: string }
  storehouse: string
  /** The unit of the line, if it has one already. */
  unit?: GoodsUnit
}

/** A discount in per cent; or a price per basic unit, together with the price per unit of the line. */
interface Answer {
  val: number
  unitAuxiliary?: string
  valAuxiliary?: number
}

interface Source {
  name: string
  /** Switched off by default. */
  off?: boolean
  /** An answer of 0 counts as no answer. */
  answer(question: Question): Answer | undefined
}

const { receipt, delivery, finishedGoods } = billTypes

const unitOf = ({ unit, goods: { goodsManyNorms, defaultUnit } }: Question) =>
  unit ?? goodsManyNorms.find((row) => row.unit === defaultUnit) ?? goodsManyNorms[0]

const perBasicUnit = (val: number, { unit, scale }: GoodsUnit): Answer => ({
  val,
  unitAuxiliary: unit,
  valAuxiliary: round(accMul(val, scale), 4),
})

/** The last line with this goods, of this partner or of any. */
function lastPricedLine({ goods, partner }: Question, kind: number, whose: 'own' | 'any') {
  if (whose === 'own' && !partner) return undefined
  const last = findLastLine({ goods: goods.id, kind, priced: true, partner: whose === 'own' ? partner!.id : '' })
  return last && bills.line<BillLine>(last.bill, last.id)
}

/** The price of the last line with this goods. A new line that has no unit yet also takes over its unit. */
const lastPrice = (kind: number, whose: 'own' | 'any') => (question: Question) => {
  const line = lastPricedLine(question, kind, whose)
  if (!line) return undefined
  const former = question.goods.goodsManyNorms.find(({ id }) => id === line.unit_id)
  return perBasicUnit(round(line.salePrice / line.unitScale, 8), unitOf({ ...question, unit: question.unit ?? former }))
}

const lastDiscount = (kind: number, whose: 'own' | 'any') => (question: Question) => {
  const line = lastPricedLine(question, kind, whose)
  return line && { val: line.discountRate }
}

/** A price from the goods record. Each unit can have its own. */
function listPrice(question: Question, price: UnitPrice): Answer {
  const unit = unitOf(question)
  const [basic, own] = [question.goods.goodsManyNorms[0], unit].map((row) => Number(row[price]) || 0)
  const answer = perBasicUnit(basic || round(own / Number(unit.scale), 8), unit)
  return own ? { ...answer, valAuxiliary: own } : answer
}

const presetPrices: Record<string, UnitPrice> = { 1: 'retailPrice', 2: 'presetPriceOne', 3: 'presetPriceTwo' }

function partnerPrice(question: Question) {
  const price = presetPrices[question.partner?.setPrice ?? '']
  return price && listPrice(question, price)
}

/** The partner's own discount, or one of the two preset discounts of the goods, as the partner's record says. */
function partnerDiscount(question: Question) {
  const preset = question.partner?.setDiscountPrice
  const ofGoods = preset === 'discountRatioOne' || preset === 'discountRatioTwo'
  return { val: Number(ofGoods ? unitOf(question)[preset] : preset) || 0 }
}

export const presetBid: Source = { name: '预设进价', answer: (question) => listPrice(question, 'presetBidPrice') }

const cost: Source = {
  name: '当前成本价',
  answer: (question) =>
    perBasicUnit(round(stockOf(question.goods.id, question.storehouse).costPrice, 8), unitOf(question)),
}

/** Answers the price per unit of the line, because finished goods receipts do not convert it themselves. */
const perLineUnit = ({ name, answer }: Source): Source => ({
  name,
  answer: (question) => ({ val: answer({ ...question, unit: unitOf(question) })?.valAuxiliary ?? 0 }),
})

/** The sources by the number of their setting, in their default order. */
export const priceSources: Record<number, { showsCosts?: boolean; sources: Source[] }> = {
  1: {
    sources: [
      { name: '客户最近售价', answer: lastPrice(delivery, 'own') },
      { name: '客户预设售价', answer: partnerPrice },
      { name: '商品最近售价', answer: lastPrice(delivery, 'any'), off: true },
      { name: '零售价', answer: (question) => listPrice(question, 'retailPrice') },
    ],
  },
  2: {
    showsCosts: true,
    sources: [
      { name: '供应商最近进价', answer: lastPrice(receipt, 'own') },
      { name: '商品最近进价', answer: lastPrice(receipt, 'any') },
      presetBid,
      cost,
    ],
  },
  3: {
    sources: [
      { name: '客户最近折扣', answer: lastDiscount(delivery, 'own') },
      { name: '客户预设折扣', answer: partnerDiscount },
      { name: '商品最近折扣', answer: lastDiscount(delivery, 'any'), off: true },
    ],
  },
  4: {
    showsCosts: true,
    sources: [
      { name: '供应商最近折扣', answer: lastDiscount(receipt, 'own') },
      { name: '商品最近折扣', answer: lastDiscount(receipt, 'any'), off: true },
    ],
  },
  5: {
    showsCosts: true,
    sources: [{ name: '最近入库价', answer: lastPrice(finishedGoods, 'any') }, cost, presetBid].map(perLineUnit),
  },
}

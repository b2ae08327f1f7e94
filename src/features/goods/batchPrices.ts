import { Decimal } from 'decimal.js'
import { accAdd, accMul, accSub } from '@rules/exact'
import type { Figure, Goods } from '@rules/goods/types'

/** Batch changes of the prices or discounts of goods, with one rule for each field. */

const prices = {
  retailPrice: '零售价',
  presetPriceOne: '预设售价一',
  presetPriceTwo: '预设售价二',
  presetBidPrice: '预设进价',
}
const discounts = { discountRatioOne: '预设折扣一', discountRatioTwo: '预设折扣二' }

type Field = keyof typeof prices | keyof typeof discounts
type Figures = Partial<Record<Field, Figure>>

export type AdjustedGoods = Pick<Goods, 'id' | 'goodsName' | 'goodsNumber' | 'specs'> & {
  /** The names of the units. Only the figures of the first one, the basic unit, are changed. */
  units?: string[]
} & Figures

interface Mode {
  title: string
  current: string
  titles: Partial<Record<Field, string>>
  max: number
}

export const modes = {
  price: { title: '批量调价', current: '当前价', titles: prices, max: Infinity },
  discount: { title: '批量调折扣', current: '当前折扣', titles: discounts, max: 100 },
} satisfies Record<string, Mode>

export const withoutPurchasePrice = (mode: Mode): Mode => ({
  ...mode,
  titles: Object.fromEntries(Object.entries(mode.titles).filter(([field]) => field !== 'presetBidPrice')),
})

const fieldsOf = ({ titles }: Mode) => Object.keys(titles) as Field[]

const divide = (base: Figure, by: Figure) =>
  Number(base) && Number(by) ? new Decimal(base).div(by).toFixed(4) : base || 0

const operations = { '+': accAdd, '-': accSub, '×': accMul, '÷': divide }
type Operator = keyof typeof operations
export const operators = Object.keys(operations) as Operator[]

export interface Adjustment {
  field: Field
  /** The value to which the operator is applied: that of the field itself, or that of another field of the goods. */
  base: 'current' | Field
  operator: Operator
  value: Figure
}

export const firstAdjustments = (mode: Mode): Adjustment[] =>
  fieldsOf(mode).map((field) => ({ field, base: 'current', operator: '+', value: 0 }))

/** The fields of a listed goods that a batch change needs. They apply to its basic unit. */
export function adjustable(goods: AdjustedGoods & Partial<Pick<Goods, 'goodsManyNorms'>>, mode: Mode): AdjustedGoods {
  const { id, goodsName, goodsNumber, specs, goodsManyNorms, ...figures } = goods
  const units = goodsManyNorms?.map(({ unit }) => unit)
  return {
    id,
    goodsName,
    goodsNumber,
    specs,
    units,
    ...Object.fromEntries(fieldsOf(mode).map((field) => [field, figures[field]])),
  }
}

export function adjust(goods: AdjustedGoods, adjustments: Adjustment[]): Figures {
  const figures = adjustments.map(({ field, base, operator, value }) => {
    const before = goods[base === 'current' ? field : base] ?? 0
    return [field, operations[operator](before, value)]
  })
  return Object.fromEntries(figures)
}

/** The fields that the rules have changed. Others may have got a new figure since the page has read them. */
export const changedFields = (goods: AdjustedGoods, figures: Figures) =>
  Object.entries(figures).flatMap(([field, figure]) =>
    Number(figure) === (Number(goods[field as Field]) || 0) ? [] : field,
  )

/** The figures that the user saw when he changed these fields: their own, and those from which they were computed. */
export const figuresBehind = (goods: AdjustedGoods, adjustments: Adjustment[], changed: string[]): Figures =>
  Object.fromEntries(
    adjustments
      .filter(({ field }) => changed.includes(field))
      .flatMap(({ field, base }) => [field, base === 'current' ? field : base])
      .map((field) => [field, Number(goods[field]) || 0]),
  )

/** Returns a message if a new price or discount is out of range. */
export function faultOf(figures: Figures, mode: Mode): string | undefined {
  for (const field of fieldsOf(mode)) {
    const figure = Number(figures[field])
    if (figure < 0) return `${mode.titles[field]}调整后不能小于0!`
    if (figure > mode.max) return `${mode.titles[field]}调整后不能大于${mode.max}!`
  }
}

/** The titles of the prices or discounts that change although the page shows another one: each has its own rule. */
export function unseenChanges(changes: { goods: AdjustedGoods; figures: Figures }[], mode: Mode, shown: Field): string {
  const changed = new Set(changes.flatMap(({ goods, figures }) => changedFields(goods, figures)))
  const unseen = fieldsOf(mode).filter((field) => field !== shown && changed.has(field))
  return unseen.map((field) => mode.titles[field]).join('、')
}

import type { Menu } from '@rules/menus'
import { sumUnits } from '../ledger/figures'
import { goods } from '../records/goods'
import { attributeName } from '../records/attributes'
import { field, read } from '../core/input'
import type { ReportQuery } from './query'
import { aboutGoods, aboutWarehouse, byGoods } from './groupings'
import { queryRoute, summary, withoutCosts, type Basis, type Row } from './report'
import { select } from './selection'
import { cells } from './sources'
import { quantity } from './formats'

/** Reports by colour and size: a list of goods, and the colours and sizes of a single goods. */

interface ColorSizeReport extends Omit<Basis, 'over'> {
  /** SQL for the quantity that a movement adds to the report. */
  number: string
  /** The price that the rows of a goods show. */
  priceOf(goods: string, asked: ReportQuery): unknown
}

const searched = { over: cells, scope: { search: ['goods'] } } as const

/** The colours of one goods, each with its sizes. */
const colorsOf = (basis: Basis, number: string, more: (goods: string, asked: ReportQuery) => Row) =>
  queryRoute(basis, (rows, { call, asked }) => {
    const { id } = read({ goodsId: field.found('商品', goods) }, call.data).goodsId
    const sizes = [...rows.groups(['color', 'size'], { number })].map(([key, sums]) => {
      const [colorId, sizeId] = key.split(',')
      return { colorId, sizeId, units: sums.number }
    })
    const about = withoutCosts(call, { ...aboutGoods(id), ...more(id, asked) }, basis.costs)
    const records = [...new Set(sizes.map(({ colorId }) => colorId))].map((colorId) => {
      const own = sizes.filter((size) => size.colorId === colorId)
      return {
        ...about,
        colorId,
        colorName: attributeName(colorId),
        total: quantity(sumUnits(own, ({ units }) => units)),
        sizeList: own.map(({ sizeId, units }) => ({ sizeId, number: quantity(units) })),
      }
    })
    return { records, total: records.length, pages: 1 }
  })

const totals = ({ number }: { number: number }) => ({ totalNumber: quantity(number) })

export function colorSizeReport({ number, priceOf, ...given }: ColorSizeReport) {
  const basis = { ...given, ...searched }
  const priced = (id: string, asked: ReportQuery) => ({ price: priceOf(id, asked) })
  const byItsGoods = summary({
    ...basis,
    by: byGoods,
    sums: { number },
    largest: { sum: 'number', shownAs: 'total' },
    figures(sums, { id, asked }) {
      const colors = select(cells, { ...asked, goods: [id!] }).groups('color', {})
      return {
        total: quantity(sums.number),
        ...priced(id!, asked),
        colorName: [...colors.keys()].map(attributeName).join('、'),
      }
    },
    totals,
  })
  return { ...byItsGoods, colors: colorsOf(basis, number, priced) }
}

/** The current stock, with one row for each goods in each warehouse. */
export function colorSizeStock(menu: Menu) {
  const basis = { menu, ...searched }
  const byPlace = summary({
    ...basis,
    by: {
      key: "goods || ',' || storehouse",
      about: (place) => ({ ...aboutGoods(place.split(',')[0]), ...aboutWarehouse(place.split(',')[1]) }),
    },
    sums: { number: 'number' },
    largest: { sum: 'number', shownAs: 'total' },
    figures(sums, { id, asked }) {
      const [goods, storehouse] = id!.split(',').map((one) => [one])
      const colors = select(cells, { ...asked, goods, storehouse }).groups('color', { number: 'number' })
      const held = [...colors].flatMap(([color, { number }]) => (number ? attributeName(color) : []))
      return { total: quantity(sums.number), colorName: held.join('、') }
    },
    totals,
  })
  return { ...byPlace, colors: colorsOf(basis, 'number', (_, { storehouse = [] }) => aboutWarehouse(storehouse[0])) }
}

import type { Menu } from '@rules/menus'
import { sumUnits } from '../ledger/units'
import { goods } from '../records/goods'
import { attributeName } from '../records/attributes'
import { field, read } from '../core/input'
import type { ReportQuery } from './query'
import { aboutGoods, aboutWarehouse, byGoods } from './groupings'
import { queryRoute, summary, withoutCosts, type Basis, type Row } from './report'
import { select } from './selection'
import { cells, coloredStock } from './sources'
import { quantity } from './formats'

/** Reports by colour and size: a list of goods, and the colours and sizes of a single goods. */

/** A report on purchased or sold goods. */
interface ColorSizeReport extends Omit<Basis, 'source'> {
  /** SQL for the quantity that a movement adds to the report. */
  number: string
  /** The price in the row of a goods. */
  priceOf(goods: string, query: ReportQuery): unknown
}

const colorSizes = { source: cells, scope: { search: ['goods'] } } as const

/** The colours of one goods, each with the quantities of its sizes. `moreFields` are added to each row. */
const colorsOf = (basis: Basis, number: string, moreFields: (goods: string, query: ReportQuery) => Row) =>
  queryRoute(basis, (rows, { call, query }) => {
    const { id } = read({ goodsId: field.found('商品', goods) }, call.data).goodsId
    const sizes = [...rows.groups(['color', 'size'], { number })].map(([key, sums]) => {
      const [colorId, sizeId] = key.split(',')
      return { colorId, sizeId, units: sums.number }
    })
    const goodsFields = withoutCosts(call, { ...aboutGoods(id), ...moreFields(id, query) }, basis.costs)
    const records = [...new Set(sizes.map(({ colorId }) => colorId))].map((colorId) => {
      const ofColor = sizes.filter((size) => size.colorId === colorId)
      return {
        ...goodsFields,
        colorId,
        colorName: attributeName(colorId),
        total: quantity(sumUnits(ofColor, ({ units }) => units)),
        sizeList: ofColor.map(({ sizeId, units }) => ({ sizeId, number: quantity(units) })),
      }
    })
    return { records, total: records.length, pages: 1 }
  })

const totals = ({ number }: { number: number }) => ({ totalNumber: quantity(number) })

export function colorSizeReport({ number, priceOf, ...definition }: ColorSizeReport) {
  const basis = { ...definition, ...colorSizes }
  const priceField = (id: string, query: ReportQuery) => ({ price: priceOf(id, query) })
  const goodsList = summary({
    ...basis,
    by: byGoods,
    sums: { number },
    sortBy: { sum: 'number', field: 'total' },
    figures(sums, { id, query }) {
      const colors = select(cells, { ...query, goods: [id!] }).groups('color', {})
      return {
        total: quantity(sums.number),
        ...priceField(id!, query),
        colorName: [...colors.keys()].map(attributeName).join('、'),
      }
    },
    totals,
  })
  return { ...goodsList, colors: colorsOf(basis, number, priceField) }
}

/** The present stock, with one row for each goods in each warehouse. */
export function colorSizeStock(menu: Menu) {
  const basis = { menu, ...colorSizes }
  const stockList = summary({
    ...basis,
    source: coloredStock,
    by: {
      key: "goods || ',' || storehouse",
      about(key) {
        const [goods, storehouse] = key.split(',')
        return { ...aboutGoods(goods), ...aboutWarehouse(storehouse) }
      },
    },
    sums: { number: 'number' },
    sortBy: { sum: 'number', field: 'total' },
    figures(sums, { id, query }) {
      const [goods, storehouse] = id!.split(',').map((one) => [one])
      const colors = select(cells, { ...query, goods, storehouse }).groups('color', { number: 'number' })
      const inStock = [...colors].flatMap(([color, { number }]) => (number ? attributeName(color) : []))
      return { total: quantity(sums.number), colorName: inStock.join('、') }
    },
    totals,
  })
  return { ...stockList, colors: colorsOf(basis, 'number', (_, { storehouse = [] }) => aboutWarehouse(storehouse[0])) }
}

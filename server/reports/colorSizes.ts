import { goods, type KeptGoods } from '../records/goods'
import { attributes } from '../records/attributes'
import { field, read } from '../core/input'
import { aboutGoods, byGoods } from './groupings'
import { reading, summary, withoutCosts, type Basis } from './report'
import { select } from './selection'
import { cells } from './sources'
import { quantity } from './written'

/** Reports on goods that are kept by colour and size: one row for each goods, and for one goods each of its colours. */

interface ColorSizeReport extends Omit<Basis, 'over'> {
  /** What each movement counts. */
  number: string
  /** Which price of the goods its rows show. */
  price: 'retailPrice' | 'presetBidPrice'
}

const nameOf = (id: string) => attributes.get(id)?.attributeValue ?? ''

export function colorSizeReport({ number, price, ...given }: ColorSizeReport) {
  const basis = { ...given, over: cells, scope: { search: ['goods'] } } satisfies Basis
  const priceOf = (id?: string) => (goods.get(id) as KeptGoods | undefined)?.goodsManyNorms[0][price]

  const byItsGoods = summary({
    ...basis,
    by: byGoods,
    sums: { number },
    largest: { sum: 'number', shownAs: 'total' },
    figures(sums, { id, asked }) {
      const colors = select(cells, { ...asked, goods: [id!] }).groups('color', {})
      return { total: quantity(sums.number), price: priceOf(id), colorName: [...colors.keys()].map(nameOf).join('、') }
    },
    totals: (sums) => ({ totalNumber: quantity(sums.number) }),
  })

  const colors = reading(basis, (rows, { call }) => {
    const { id } = read({ goodsId: field.found('商品', goods) }, call.data).goodsId
    const sizes = [...rows.groups("color || ',' || size", { number })].map(([key, sums]) => {
      const [colorId, sizeId] = key.split(',')
      return { colorId, sizeId, units: sums.number }
    })
    const about = withoutCosts(call, { ...aboutGoods(id), price: priceOf(id) }, basis.costs)
    const records = [...new Set(sizes.map(({ colorId }) => colorId))].map((colorId) => {
      const own = sizes.filter((size) => size.colorId === colorId)
      return {
        ...about,
        colorId,
        colorName: nameOf(colorId),
        total: quantity(own.reduce((sum, { units }) => sum + units, 0)),
        sizeList: own.map(({ sizeId, units }) => ({ sizeId, number: quantity(units) })),
      }
    })
    return { records, total: records.length, pages: 1 }
  })

  return { ...byItsGoods, colors }
}

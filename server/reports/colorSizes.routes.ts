/*
 * Binds the sales, purchase and stock reports by colour and size to their paths, and adds a lookup
 * of the colours and sizes of one goods. Sales and purchases share one builder and differ in sign,
 * price and costs. The stock report returns handlers of the same shape, so one function can name
 * the paths of all three.
 */
import { anyMember, type Routes } from '../core/api'
import { field } from '../core/input'
import { movedAttributes } from '../ledger/cells'
import { attributesOf } from '../records/attributes'
import { goods, type StoredGoods } from '../records/goods'
import type { ReportQuery } from './query'
import { colorSizeReport, colorSizeStock } from './colorSizes'
import { select } from './selection'
import { turnover } from './sources'
import { purchases, sales } from './trade'
import { average, sumColumns } from './formats'

const path = '/hmxGoods/colorSize'

/**
 * An unknown goods gives undefined, but a stored one must have at least one entry in
 * goodsManyNorms.
 */
const retailPriceOf = (id: string) => (goods.get(id) as StoredGoods | undefined)?.goodsManyNorms[0].retailPrice

/** The average purchase price with tax, as in the purchase statistics. */
function averagePurchasePrice(id: string, query: ReportQuery) {
  // Replaces the goods of the query but keeps its other filters, so the price covers the same
  // selection as the row.
  const { gross, number } = select(turnover, { ...query, goods: [id] }).sums(sumColumns('gross', 'number'))
  return average(gross, number)
}

/**
 * Sales lower the stock, so the sign is turned: a movement of -3 counts as 3 sold, and a return of
 * 1 as -1.
 */
const sold = colorSizeReport({
  menu: '颜色尺码销售统计',
  kinds: sales,
  number: '-number',
  priceOf: retailPriceOf,
})
const bought = colorSizeReport({
  menu: '颜色尺码采购统计',
  kinds: purchases,
  number: 'number',
  priceOf: averagePurchasePrice,
  costs: ['price'],
})

const routesOf = (name: string, { rows, totals, colors }: typeof sold) => ({
  [`GET ${path}/${name}StatByColorSizeGoods`]: rows,
  [`GET ${path}/${name}CountTotalByColorSizeGoods`]: totals,
  [`GET ${path}/${name}CountByColorSizeGoods`]: colors,
})

export default {
  ...routesOf('sale', sold),
  ...routesOf('buy', bought),
  ...routesOf('store', colorSizeStock('颜色尺码库存统计')),
  [`GET ${path}/getGoodsUsableColorAndSizeList`]: anyMember(({ data }) => {
    const { id: goodsId, specialFunctionColorId, specialFunctionSizeId } = field.found('商品', goods)(data.goodsId)
    const usedIds = new Set(movedAttributes(goodsId))
    return {
      colorList: attributesOf(specialFunctionColorId, usedIds).map(({ id, attributeValue }) => ({
        colorId: id,
        colorName: attributeValue,
      })),
      sizeList: attributesOf(specialFunctionSizeId, usedIds).map(({ id, attributeValue }) => ({
        sizeId: id,
        sizeName: attributeValue,
      })),
    }
  }),
} satisfies Routes as Routes

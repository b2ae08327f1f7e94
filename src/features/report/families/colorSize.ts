import { formatUnitPrice, yuan } from '@/common/utils/numbers'
import { defineComponent, h } from 'vue'
import ColorSizeDetails from './ColorSizeDetails.vue'
import { columns, type DetailColumns } from '../columns'
import { reportFolder, type ReportDefinition } from '../definition'
import { formatFigure, type Figure } from '../figures'
import { colorSizeGoods, withoutClearing, period } from '../commonFilters'
import { reportList } from '../reportList'

/** Reports on goods with colours and sizes. They show nothing instead of 0. */

const path = '/hmxGoods/colorSize'

const search = { placeholder: '请输入商品名称\\商品名称\\关键字搜索', keys: ['fuzzyQueryParam'] }

/** The list of goods. `lastFigure` is the one that only this report has. */
export const colorSizeList = (name: 'sale' | 'buy' | 'store', lastFigure: Figure): ReportDefinition => ({
  request: { method: 'GET', path: `${path}/${name}StatByColorSizeGoods` },
  search,
  totals: {
    path: `${path}/${name}CountTotalByColorSizeGoods`,
    figures: [{ label: '合计数量', field: 'totalNumber', format: 'number' }],
  },
  card: {
    title: ['goodsName'],
    figures: [
      {
        label: '总数量',
        field: 'total',
        lead: true,
        text: ({ total }) => (total ? formatFigure(total, 'number') : ''),
      },
      { label: '颜色', field: 'colorName' },
      lastFigure,
    ],
  },
})

/** The columns of the page for one goods of a trade report. */
export const colorSizeColumns = (priceLabel: string) =>
  columns(`
    商品名称 goodsName fixed
    颜色 colorName fixed
    商品编码 goodsNumber
    商品规格 specs
    ${priceLabel} price unitPrice
    单位 unit
    总数 total number`)

/** The report on sales or purchases of goods with colours and sizes. */
export const colorSizeTrade = (trade: 'sale' | 'buy', page: string, priceLabel: string) =>
  reportList({
    ...colorSizeList(trade, {
      label: priceLabel,
      field: 'price',
      text: ({ price, unit }) => (price ? yuan(price, formatUnitPrice) : '') + (unit ? `/${unit}` : ''),
    }),
    bar: [period('beginTime', 'endTime'), withoutClearing(colorSizeGoods('goodsId'))],
    row: {
      page: `${reportFolder}/${page}/${page}Details`,
      params: ({ goodsId }, { beginTime, endTime }) => ({ goodsId, beginTime, endTime, type: undefined }),
    },
  })

/** The page for one goods by colour. `action` reads the colours, with the parameters of the page. */
export const colorSizeDetails = (table: string, action: string, detailColumns: DetailColumns) =>
  defineComponent(() => () => h(ColorSizeDetails, { table, path: `${path}/${action}`, columns: detailColumns }))

/*
 * Defines the stock detail page, with its columns split into labelled groups for goods, opening
 * stock, current stock, reference prices and extension fields. Its buttons lead to three further
 * pages about the same goods.
 */
import { showText } from '@/common/utils/toast'
import { columns, extensions, groups, placed } from '@/features/report/columns'
import { reportFolder } from '@/features/report/definition'
import { detailPage } from '@/features/report/detail'

const folder = `${reportFolder}/WarehouseInventoryQuery`

/**
 * The array given to placed has one entry per template line, so the goods group needs seven;
 * adding or removing a line means changing both. The extension group has an empty template and no
 * show flag.
 */
export default detailPage({
  table: '库存查询',
  heading: '库存详情',
  columns: groups(
    {
      props: 'spxx',
      label: '商品信息',
      show: true,
      columns: placed(
        `
        序号 xh fixed
        商品编码 goodsNumber
        商品名称 goodsName
        规格 specs
        单位 baseUnit_dictText
        条形码 barCode
        商品类别 hmxGoodsTypeId_dictText`,
        [undefined, 1, 0, 1, 0, 0, 0],
      ),
    },
    {
      props: 'qckc',
      label: '期初库存',
      show: true,
      columns: placed(`
        期初数量 initStockNum number
        期初金额 initStockPrice price`),
    },
    {
      props: 'dqckqk',
      label: '当前库存情况',
      show: true,
      columns: placed(
        `
        数量 opNumber number
        成本单价 costPrice unitPrice
        库存金额 stockPrice price`,
        [1, 1, 1],
      ),
    },
    {
      props: 'ckjg',
      label: '参考价格',
      show: true,
      columns: placed(
        `
        预设售价一 referencePrice price fixed
        估值金额 valuation price
        差额(与库存金额) difference price`,
        [1, 1, 1],
      ),
    },
    { props: 'kzsx', label: '扩展属性', columns: columns('', extensions.goods()) },
  ),
  buttons(item, page) {
    const { id, type, index } = page.params
    // Returns the button's handler, so nothing opens until it is pressed. A result without an id
    // is a goods category and gets a message instead.
    const opens = (name: string, params: object) => () =>
      id ? page.open(`${folder}/${name}`, { type, item, ...params }) : showText('商品类别结果不能查看明细！')
    // Each target gets its own val. The per-warehouse page receives the id as goodsId, while the
    // other two receive index.
    return [
      { text: '库存分布', tone: 'quiet', run: opens('InventoryDistributionQuery', { val: 1, index }) },
      { text: '分仓库存', tone: 'quiet', run: opens('SeparateWarehouseInventoryQuery', { val: 3, goodsId: id }) },
      { text: '库存变动明细', run: opens('InventoryChangeDetails', { val: 2, index }) },
    ]
  },
})

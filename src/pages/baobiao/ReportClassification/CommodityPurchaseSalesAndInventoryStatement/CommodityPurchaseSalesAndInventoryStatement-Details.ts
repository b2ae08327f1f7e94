/*
 * Shows one row of the stock movement statement in groups of columns: the goods, the earlier
 * balance, what came in, what went out, the closing stock and the extension fields. The list page
 * sets `isGroupByGoodsType` when its rows stand for categories. That parameter decides both where
 * the name is taken from and whether the button may open the stock changes.
 */
import { showText } from '@/common/utils/toast'
import { columns, extensions, groups, placed } from '@/features/report/columns'
import { reportFolder } from '@/features/report/definition'
import { closeButton, detailPage } from '@/features/report/detail'

/** The inbound and outbound quantities and amounts of a goods, or of all goods in a category. */
export default detailPage({
  table: '商品进销存表',
  heading: '详情',
  // A category row has its name in `goodsName_dictText`, while the name column reads
  // `goodsId_dictText`. Copying it fills that column without a second set of columns. The test is
  // for any non-empty text: the list page sends 'true' or leaves the parameter out, and the text
  // 'false' would count as set.
  addFields: (item, { isGroupByGoodsType }) =>
    isGroupByGoodsType ? { ...item, goodsId_dictText: item.goodsName_dictText } : item,
  columns: groups(
    {
      props: 'spxx',
      label: '商品信息',
      columns: placed(`
        序号 xh fixed
        商品编码 goodsNumber
        商品名称 goodsId_dictText
        规格 norms
        单位 unit`),
    },
    {
      props: 'cqjy',
      label: '此前结余',
      columns: placed(`
        此前数量 beforeNumber number
        此前金额 beforeAccount price
        此前运费 beforeTransportFee price`),
    },
    {
      props: 'qjsprk',
      label: '期间商品入库',
      columns: placed(`
        采购入库数量 buyInNumber number
        采购入库金额 buyInAccount price
        采购换货入库数量 buyExchangeInNumber number
        采购换货入库金额 buyExchangeInAccount price
        销售退货数量 saleBackInNumber number
        销售退货金额 saleBackInAccount price
        销售换货入库数量 saleExchangeInNumber number
        销售换货入库金额 saleExchangeInAccount price
        报溢数量 beyondInNumber number
        报溢金额 beyondInAccount price
        调拨入库数量 allotInNumber number
        调拨入库金额 allotInAccount price
        调价入库数量 priceChangeInNumber number
        调价入库金额 priceChangeInAccount price
        入库数量合计 sumInNumber number
        入库金额合计 sumInAccount price
        采购运费 transportFee price`),
    },
    {
      props: 'qjspck',
      label: '期间商品出库',
      columns: placed(`
        采购退货数量 buyBackOutNumber number
        采购退货金额 buyBackOutAccount price
        采购换货出库数量 buyExchangeOutNumber number
        采购换货出库金额 buyExchangeOutAccount price
        销售出库数量 saleOutNumber number
        销售出库金额 saleOutAccount price
        销售换货出库数量 saleExchangeOutNumber number
        销售换货出库金额 saleExchangeOutAccount price
        报损数量 lossOutNumber number
        报损金额 lossOutAccount price
        调拨出库数量 allotOutNumber number
        调拨出库金额 allotOutAccount price
        调价出库数量 priceChangeOutNumber number
        调价出库金额 priceChangeOutAccount price
        出库数量合计 sumOutNumber number
        出库金额合计 sumOutAccount price`),
    },
    {
      props: 'zzrqkc',
      label: '终止日期库存',
      columns: placed(`
        期末数量 finalNumber number
        期末余额 finalAccount price
        期末运费 finalTransportFee price`),
    },
    { props: 'kzsx', label: '扩展属性', columns: columns('', extensions.goods()) },
  ),
  // The goods id and name are taken from the record when the buttons are built, and the name goes
  // along to the next page with the id.
  buttons: ({ goodsId, goodsId_dictText }, page) => [
    closeButton(page),
    {
      text: '查看库存变动明细',
      // A category has no single goods whose changes could be listed, so the tap ends with a
      // message and no page opens. The return has to come before `page.open`.
      run() {
        if (page.params.isGroupByGoodsType) return showText('商品类别结果不能查看明细！')
        page.open(`${reportFolder}/WarehouseInventoryQuery/InventoryChangeDetails`, {
          id: goodsId,
          goodsId_dictText,
        })
      },
    },
  ],
})

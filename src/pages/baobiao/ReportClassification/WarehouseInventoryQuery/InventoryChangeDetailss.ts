/*
 * Defines the detail table of stock changes for a warehouse, with a width on each column and no
 * heading.
 */
import { columns } from '@/features/report/columns'
import { detailPage } from '@/features/report/detail'

/**
 * Four quantities are kept apart: inNumber and outNumber are the movement, opNumber is the
 * remaining stock, and number is the quantity on the bill. The converted quantity has its own
 * field as well.
 */
export default detailPage({
  table: '库存变动明细',
  columns: columns(`
    序号 xh fixed 50px
    审核日期 checkDate sortable 150px
    单据日期 createOrderDate sortable 150px
    单据类型 billType_dictText sortable 100px
    单据编号 billNumber sortable 150px
    仓库 storehouseId_dictText sortable 150px
    补单 isReplacementOrder_dictText 80px
    商品编码 goodsNumber sortable 150px
    商品名称 goodsName sortable 150px
    规格 norms 100px
    单位 unit 100px
    入库数量 inNumber number sortable 100px
    出库数量 outNumber number sortable 100px
    库存余量 opNumber number sortable 100px
    数量 number number sortable 100px
    单价 singlePrice unitPrice 100px
    金额小计 sumPrice price 100px
    基本单位 baseUnit_dictText 100px
    折算数量 zsNumber number 100px
    运费 transportFee price 100px
    成本价 costPrice unitPrice 100px
    成本金额 sumCostPrice price 100px
    单据状态 billStatus_dictText 100px
    备注 remark 100px
    经手人 sysUserId_dictText 100px`),
})

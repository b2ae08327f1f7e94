/*
 * Builds the field tables of the four sales and four purchase bills. They share one set of
 * columns, and `table` closes each head with the handler and each foot with the notes. What
 * differs is spread together from small label maps, whose order is the order of printing. The same
 * field often has another label from bill to bill, so the labels belong to the bill and not to the
 * field.
 */
import { byProps, column, handler, keyed, notes, type FieldTable, type Labels } from './fieldTable'

/**
 * A single object for all eight tables: a column added or changed here appears in each of them.
 * Only price, quantity and amount are printed by default.
 */
const billBody = byProps([
  column('salePrice', '单价'),
  column('number', '数量'),
  column('allPrice', '金额'),
  column('discountRate', '折扣率%', false),
  column('discountUnitPrice', '折扣单价', false),
  column('taxRate', '税率%', false),
  column('taxUnitPrice', '含税单价', false),
  column('remark', '商品备注', false),
])

const table = (head: Labels, foot: Labels): FieldTable => ({
  billHead: keyed({ ...head, ...handler }),
  billBody,
  billFoot: keyed({ ...foot, ...notes }),
})

const exchanged = { hmxOutStorehouseId_dictText: '换出仓库', hmxStorehouseId_dictText: '换入仓库' }

const customer = { createOrderDate: '单据日期', orderNumber: '单据编号', companyName: '客户名称' }
const sold = { allPrice: '合计金额', orderDiscountPrice: '优惠金额' }
/**
 * The sales return uses the same two fields but labels them as a refund, so it writes them out
 * instead of spreading this.
 */
const collected = { bankName: '收款账户', collectionPrice: '本次收款' }

/**
 * An order has its total in `purchaseOrderPrice` and its payment in `depositPrice`, where the
 * other three bills use `receivablePrice` and `collectionPrice`. The exchange leaves out `sold`,
 * because it prints no `allPrice`.
 */
export const salesFields: Record<string, FieldTable> = {
  销售出库单: table(
    { ...customer, hmxOutStorehouseId_dictText: '出货仓库' },
    { ...sold, receivablePrice: '应收金额', ...collected },
  ),
  销售退货单: table(
    { ...customer, hmxOutStorehouseId_dictText: '退货仓库' },
    { ...sold, receivablePrice: '应退金额', bankName: '退款账户', collectionPrice: '本次退款' },
  ),
  销售换货单: table(
    { ...customer, ...exchanged },
    { orderDiscountPrice: '优惠金额', receivablePrice: '换货差额', ...collected },
  ),
  销售订单: table(
    { ...customer, hmxOutStorehouseId_dictText: '出货仓库' },
    { ...sold, purchaseOrderPrice: '应收金额', bankName: '收款账户', depositPrice: '预收定金' },
  ),
}

/**
 * Kept apart from `dated` for the purchase order, whose date is in `orderTime`. With `dated`, its
 * head would get `createOrderDate` as a second date.
 */
const supplier = { orderNumber: '单据编号', hmxCompanyId_dictText: '供应商' }
const dated = { createOrderDate: '单据日期', ...supplier }
const bought = { allPrice: '合计金额', rebatePrice: '优惠金额' }
const paid = { bankName: '付款账户', payPrice: '本次付款' }

export const purchaseFields: Record<string, FieldTable> = {
  采购入库单: table(
    { ...dated, hmxStorehouseId_dictText: '入库仓库' },
    { ...bought, receivablePrice: '应付金额', ...paid },
  ),
  采购退货单: table(
    { ...dated, hmxStorehouseId_dictText: '退货仓库' },
    { ...bought, receivablePrice: '应退金额', bankName: '退款账户', payPrice: '本次退款' },
  ),
  采购换货单: table({ ...dated, ...exchanged }, { rebatePrice: '优惠金额', receivablePrice: '换货差额', ...paid }),
  采购订单: table(
    { orderTime: '单据日期', ...supplier, hmxStorehouseId_dictText: '入库仓库' },
    { ...bought, purchaseOrderPrice: '应付金额', bankName: '付款账户', depositPrice: '预付定金' },
  ),
}

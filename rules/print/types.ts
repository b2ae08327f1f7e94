/** Names of the printable types of bill, by group. Print templates are stored under them. */

export const salesTypes = ['销售出库单', '销售退货单', '销售换货单', '销售订单'] as const
export const purchaseTypes = ['采购入库单', '采购退货单', '采购换货单', '采购订单'] as const
export const stockTypes = [
  '盘点单',
  '调拨单同价调拨',
  '调拨单变价调拨',
  '报损单',
  '报溢单',
  '其他入库单',
  '其他出库单',
] as const
export const balanceTypes = ['资金增加', '资金减少', '应收款增加', '应收款减少', '应付款增加', '应付款减少'] as const
export const settlementTypes = [
  '收款结算单',
  '付款结算单',
  '物流代收结算单',
  '物流代付结算单',
  '物流运费结算单',
] as const
export const moneyTypes = ['一般费用单', '其他收入单', '转账单'] as const
export const invoiceTypes = ['发票信息按商品', '发票信息按单据', '发票信息不标记明细'] as const
export const productionTypes = ['生产计划单', '生产领料单', '生产退料单', '成品入库单'] as const
export const exchangeTypes = ['销售换货单', '采购换货单'] as const

/** Types of bill with two lists of goods: those that come in, and those that go out. */
export const twoListTypes = [...exchangeTypes, '生产领料单'] as const

/** Whether a type belongs to a group. */
export const among = (types: readonly string[], type: string) => types.includes(type)

/** The three document layouts for cloud printers, with their types of bill. Production bills have none. */
const cloudTypes = {
  goods: [...salesTypes, ...purchaseTypes, ...invoiceTypes, '拆装单'],
  stock: [...stockTypes, '成本调整单', ...balanceTypes],
  settlement: [...settlementTypes, ...moneyTypes],
}

/** The name of the document layout for a type of bill. */
export const cloudDocumentOf = (type: string) =>
  (Object.keys(cloudTypes) as (keyof typeof cloudTypes)[]).find((document) => among(cloudTypes[document], type))

import { columns } from '@/features/report/columns'
import type { ReportRow } from '@/features/report/definition'
import { detailPage } from '@/features/report/detail'
import { useLayout } from '@/features/report/useLayout'

const invoiced = `
  已开票金额 invoicedAmount price
  可开票金额 invoicableAmount price
  本次开票金额 nowInvoiceAmount price sortable
  备注 remark`

const ofLine = columns(`
  单据日期 putTime sortable
  单据编号 orderNumber sortable
  商品编码 goodsNumber sortable
  商品名称 goodsName sortable
  商品条码 goodsCode sortable
  规格 norms sortable
  单位 unit sortable
  数量 number number sortable
  折扣单价 discountUnitPrice sortable
  折扣金额 discountAmount price
  税率% taxRate sortable
  税额 taxAmount price sortable
  ${invoiced}`)

const ofBill = columns(`
  单据日期 outTime sortable
  单据编号 orderNumber sortable
  折后金额 discountAfterPrice sortable
  ${invoiced}`)

/** Fills the fields that the columns show. A saved entry has other field names than one that was just chosen. */
const withColumnFields = (entry: ReportRow): ReportRow => ({
  ...entry,
  putTime: entry.orderTime || entry.putTime,
  outTime: entry.orderTime || entry.outTime,
  goodsName: entry.goodsId_dictText || entry.goodsName,
  norms: entry.goodsNorms || entry.norms,
  unit: entry.goodsUnit || entry.unit,
  discountUnitPrice: entry.discountedUnitPrice || entry.discountUnitPrice || '',
})

export default detailPage(({ invoiceWay }) => {
  // This page does not use the stored column layout. It only stores the default one for other programs.
  useLayout(ofLine.list, '发票明细详情')
  return { columns: [ofLine, ofBill][Number(invoiceWay)] ?? columns(''), addFields: withColumnFields }
})

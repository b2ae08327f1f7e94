import { mayView } from '@/features/bill/open'
import { columns } from '@/features/report/columns'
import { detailPage } from '@/features/report/detail'
import { invoiceKinds, invoiceSides } from '@rules/bill/invoice'

const lineColumns = columns(`
  单据日期 orderTime sortable
  单据编号 orderNumber sortable
  往来单位名称 hmxCompanyId_dictText sortable
  经手人 sysUserId_dictText sortable
  商品名称 goodsId_dictText sortable
  商品编号 goodsNumber sortable
  单价 goodsPrice sortable
  可开发票金额 invoicableAmount price sortable
  税额 taxAmount price sortable
  发票总金额 invoicePrice price sortable
  开票金额 nowInvoiceAmount price sortable
  未开金额 uninvoicedAmount sortable
  单据状态 orderStatus_dictText sortable
  单据备注 orderRemark sortable
  发票号码 invoiceNumber sortable
  发票类型 invoiceType_dictText sortable
  发票备注 remark sortable
  发票日期 invoiceDate sortable`)

const goodsFields = ['goodsId_dictText', 'goodsNumber', 'goodsPrice', 'taxAmount']
/** Whether a field is shown. The view by bill (0) leaves out the fields of the goods, which that by goods (1) shows. */
const isShownIn = (view: string, field: string) => view === '1' || (view === '0' && !goodsFields.includes(field))

const { input, output } = invoiceSides
/** The menu and the page of an invoice, which depend on its side. */
const kindOf = (type: unknown) => invoiceKinds[String(type) === String(input) ? input : output]

export default detailPage(({ invoiceWay }) => ({
  table: '发票明细详情',
  ignoresStoredLayout: true,
  columns: lineColumns,
  addFields: (item) => ({ invoicePrice: item.nowInvoiceAmount, ...item }),
  formatField: (shown, { props }) => (isShownIn(String(invoiceWay), props) ? shown : undefined),
  buttons: ({ type, invoiceId: id }, page) => [
    { text: '查看发票', disabled: !mayView(kindOf(type)), run: () => page.open(kindOf(type).page, { id }) },
  ],
}))

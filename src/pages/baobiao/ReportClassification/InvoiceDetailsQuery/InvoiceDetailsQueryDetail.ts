import { columns } from '@/features/report/columns'
import { detailPage } from '@/features/report/detail'
import { invoiceKinds, invoiceSides } from '@rules/bill/invoice'

const ofLine = columns(`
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

const ofGoods = ['goodsId_dictText', 'goodsNumber', 'goodsPrice', 'taxAmount']
const shownIn = (view: string, field: string) => view === '1' || (view === '0' && !ofGoods.includes(field))

const { input, output } = invoiceSides
const registerOf = (type: unknown) => invoiceKinds[String(type) === String(input) ? input : output].page

export default detailPage(({ invoiceWay }) => ({
  table: '发票明细详情',
  fixed: true,
  columns: ofLine,
  complete: (item) => ({ invoicePrice: item.nowInvoiceAmount, ...item }),
  fact: (usual, { props }) => (shownIn(String(invoiceWay), props) ? usual : undefined),
  buttons: ({ type, invoiceId: id }, page) => [{ text: '查看发票', run: () => page.open(registerOf(type), { id }) }],
}))

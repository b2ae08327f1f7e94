import { purchaseFacts, saleFacts } from '@/features/documents/headColumns'
import { columns } from '@/features/report/columns'
import { detailPage } from '@/features/report/detail'
import { invoiceSides } from '@rules/bill/invoice'

const head = (status: string, facts: string) => `
  单据状态 ${status}
  发票状态 invoiceStatus
  ${facts}
  发票类型 invoiceType_dictText
  办理人 createName
  备注 remark
  附记 postscript`

const heads = {
  [invoiceSides.input]: head('buyOrderStatus_dictText', purchaseFacts('')),
  [invoiceSides.output]: head(
    'orderStatus_dictText',
    `${saleFacts}
    应收金额 receivablePrice price
    收款状态 collectionState_dictText`,
  ),
}

/** On this page, the parameter `invoiceWay` holds the type of the invoice, which selects receipt or delivery. */
export default detailPage(({ invoiceWay }) => ({ columns: columns(heads[Number(invoiceWay)] ?? '') }))

/*
 * Defines the detail page of a carrier's receivable and payable balances, with its contact data
 * and a button to the reconciliation list.
 */
import { handlePagePermissions } from '@/common/utils/permissions'
import { columns } from '@/features/report/columns'
import { reportFolder } from '@/features/report/definition'
import { closeButton, detailPage } from '@/features/report/detail'

export default detailPage({
  columns: columns(`
    物流公司简称 expressAbbreviation
    物流公司 expressName
    应收款余额 receivablePrice price
    应付款余额 payPrice price
    核销后余额 balance price
    联系人 userName
    联系电话 expressLandline
    手机 expressPhone
    联系地址 expressAddress`),
  // The reconciliation button stays visible without the permission, but is disabled. It opens the
  // list without passing the carrier.
  buttons: (_, page) => [
    closeButton(page),
    {
      text: '物流对账',
      disabled: !handlePagePermissions('物流往来对账'),
      run: () => page.open(`${reportFolder}/logisticsReconciliation/list`),
    },
  ],
})

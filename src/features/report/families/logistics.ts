import type { Action } from '@/components/ActionBar.vue'
import { openByNumber } from '@/features/bill/open'
import { billGroups, billTypes } from '@rules/bill/numbers'
import { columns, extensions } from '../columns'
import { reportFolder, type ReportRow } from '../definition'
import { closeButton, detailPage } from '../detail'
import { figures } from '../figures'
import { withFields, carrier, withoutClearing, period } from '../commonFilters'
import { reportList } from '../reportList'

/** What the reports on carriers have in common. */

/** A date filter that also sends the number of the preset, starting with 1. */
export const rangePresets = (from: string, to: string) =>
  withFields(period(from, to, { wholeYear: true }), (choice) => ({ rangeId: Number(choice!.value) + 1 }))

/** The button that opens the bill of a row. `types` are those among which its number is looked for. */
export const numberedBillButton = (types: number[], { orderNumber, orderId }: ReportRow): Action => ({
  text: '查看单据',
  run: () => openByNumber(types, orderNumber, orderId),
})

/** The report on the charges of carriers, with a row for each bill. */
export const chargeList = (label: string, action: string, details: string) =>
  reportList({
    request: { method: 'GET', path: `/hmxExpress/statement/${action}` },
    search: { placeholder: '请输入物流公司名称/关键字搜索', keys: ['param'] },
    bar: [withoutClearing(carrier('expressId')), period('startDate', 'endDate')],
    card: {
      title: ['expressId_dictText'],
      figures: figures(`
        ${label} price price lead
        单据日期 createOrderDate short
        经手人 sysUserId_dictText short
        单据类型 orderType_dictText`),
    },
    row: { page: `${reportFolder}/${details}` },
  })

/** The page for a charge. `first` are further columns at the beginning. */
export const chargeDetails = (table: string, label: string, first = '') =>
  detailPage({
    table,
    heading: '详情',
    columns: columns(
      `${first}
      单据编号 orderNumber
      单据类型 orderType_dictText shown fixed
      快递物流公司 expressId_dictText fixed
      往来单位 hmxCompanyId_dictText fixed
      经手人 sysUserId_dictText fixed
      ${label} price price fixed
      单据状态 orderStatus_dictText fixed`,
      extensions.order(),
      extensions.company(),
    ),
    buttons: (record, page) => [
      closeButton(page),
      numberedBillButton(
        [
          ...billGroups.sales,
          billTypes.purchaseReturn,
          billTypes.purchaseExchange,
          billTypes.receipt,
          billTypes.carrierPayment,
          billTypes.carrierCollection,
          billTypes.freight,
        ],
        record,
      ),
    ],
  })

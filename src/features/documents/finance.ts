import { billKinds } from '@rules/bill/kinds'
import { yuan } from '@/common/utils/numbers'
import type { Query } from '@/features/report/filter'
import { also, billStatus, oneOf, period, sending, tick } from '@/features/report/filters'
import { delays } from '@/platform/timing'
import { assuming, lateStart, pickedPartner, searchOf, withTotals } from './filters'
import { dayOf, plainYuan, textOf, total, writtenOn } from './rows'
import { costAdjustRecords } from './stock'
import { everything, listsFolder, type DocumentTab, type LinkTab, type Tab } from './tab'
import { toAudit } from './todo'

/** Invoices, and expenses with other income, are listed by two pages that carry the same tabs. */

const dates = period('startDate', 'endDate', { lateStart })

const invoiceKinds = [
  { label: '进项发票', page: '/pages/invoice/InputInvoice' },
  { label: '销项发票', page: '/pages/invoice/outputInvoice' },
]

const costKinds = [
  { label: '一般费用', type: 27 },
  { label: '其他收入', type: 28 },
]

const invoiceFilters = [
  also(dates, (choice) => ({ startTime: choice!.range!.startDate, endTime: choice!.range!.endDate })),
  oneOf('invoiceType', '发票类型', [
    ['1', '普通发票'],
    ['2', '增值税专票'],
  ]),
  pickedPartner('hmxCompanyId', '供应商', 'selectCompany-jxxxfp'),
  sending(tick('invoiceStatus', '隐藏作废发票'), (ticked) => (ticked ? '0' : '')),
]

const invoices = (state: string): DocumentTab[] =>
  invoiceKinds.map(({ label, page }, type) => ({
    label,
    pageSize: everything,
    carriesOver: true,
    refreshes: true,
    beginsAtFoot: true,
    ...withTotals('/hmxInvoice/hmxInvoice/list', { type, orderStatus: state === toAudit ? '0' : '' }, [
      total(({ invoicePrice }) => yuan(invoicePrice)),
    ]),
    search: { ...searchOf('请输入发票号码', 'invoiceNumber'), pause: delays.numberSearch },
    bar: invoiceFilters,
    summary: (record) => ({
      date: writtenOn(record),
      title: textOf(record, 'hmxCompanyId_dictText'),
      amountTitle: '开票金额',
      amount: plainYuan(record.invoicePrice),
      facts: [
        ['发票日期', dayOf(record, 'invoiceTime')],
        ['发票号', textOf(record, 'invoiceNumber')],
        ['不含税金额', plainYuan(record.price)],
        ['税额', plainYuan(record.taxAmount)],
        ['价税合计', plainYuan(record.priceTaxTotal)],
      ],
    }),
    target: ({ id }) => [page, { id }],
    editor: () => page,
  }))

const costs = (state: string): DocumentTab[] =>
  costKinds.map(({ label, type }, currentIndex) => ({
    label,
    pageSize: everything,
    ...withTotals(`${billKinds[type].path}/orderManageList`, { orderType: type }, [
      total(({ payPrice }) => yuan(payPrice)),
    ]),
    bar: [
      pickedPartner('hmxCompanyId', '选择往来单位', 'selectCompany-sfdjcx'),
      assuming(billStatus('orderStatus'), state === toAudit && 0),
      dates,
    ],
    summary: (record) => ({
      date: writtenOn(record),
      title: textOf(record, 'bankId_dictText') || billKinds[type].name,
      note: textOf(record, 'hmxCompanyId_dictText'),
      states: [textOf(record, 'orderStatus_dictText')],
      amountTitle: '付出金额',
      amount: plainYuan(record.payPrice),
    }),
    target: ({ id }) => [`${listsFolder}/DateilsCollectAndPay`, { id, currentIndex }],
    editor: () => billKinds[type].page,
  }))

export const firstCostTab = invoiceKinds.length

const links = (kinds: { label: string }[], page: string, first: number, params: Query = {}): LinkTab[] =>
  kinds.map(({ label }, index) => ({
    label,
    link: [`${listsFolder}/${page}`, { currentIndex: first + index, ...params }],
  }))

const costAdjustments = (state: string) => (state === toAudit ? [] : [costAdjustRecords])

export const invoiceTabs = (zhuangtai = ''): Tab[] => [
  ...invoices(zhuangtai),
  ...links(costKinds, 'collectAndPayDateils', firstCostTab, { zhuangtai, invoiceType: 1 }),
  ...costAdjustments(zhuangtai),
]

export const costTabs = (zhuangtai = ''): Tab[] => [
  ...links(invoiceKinds, 'controlOverInvoices', 0),
  ...costs(zhuangtai),
  ...costAdjustments(zhuangtai),
]

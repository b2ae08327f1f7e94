/*
 * Builds the tab bars of two pages that show invoices, costs and cost adjustments in the same
 * order. A page gets real lists for its own half and links for the other half, and a link carries
 * the index of the tab to open there. The state passed in decides whether the lists start with
 * bills waiting for audit. Labels and kinds are therefore kept apart from the list definitions, so
 * that both forms can share them.
 */
import { earlyEndMessage } from '@/features/report/dates'
import { invoiceKinds as registers, invoiceSides, invoiceTypeTexts } from '@rules/bill/invoice'
import { billKinds, type BillKind } from '@rules/bill/kinds'
import { yuan } from '@/common/utils/numbers'
import type { Query } from '@/features/report/filter'
import {
  withFields,
  billStatus,
  withoutClearing,
  oneOf,
  period,
  withSentValue,
  tick,
} from '@/features/report/commonFilters'
import { delays } from '@/platform/timing'
import { billTypes } from '@rules/bill/numbers'
import { withPresetOption, pickedPartner, searchOf, undatedAtFirst, withTotals } from './filters'
import { dayOf, plainYuan, textOf, total, dateOf } from './rows'
import { costAdjustRecords } from './stock'
import { allRows, listsFolder, type DocumentTab, type Labelled, type LinkTab, type Tab } from './tab'
import { toAudit } from './waitingStates'

/** The tabs for invoices, expenses and other income. Two pages show the same tabs, and each links to the other. */

const dates = period('startDate', 'endDate', { lateStartMessage: earlyEndMessage })

/**
 * The position in this array is sent as the request's `type` (0 for the first entry, 1 for the
 * second) and is also the tab index used by links, so the order must not change.
 */
const invoiceKinds = [
  { label: '进项发票', kinds: [registers[invoiceSides.input]] },
  { label: '销项发票', kinds: [registers[invoiceSides.output]] },
]

const costKinds = [
  { label: '一般费用', kinds: [billKinds[billTypes.expense]] },
  { label: '其他收入', kinds: [billKinds[billTypes.income]] },
]

/**
 * This request names the dates startTime and endTime, so the range is renamed; the choice must
 * have a range by then. The tick sends '0' when set and an empty string otherwise.
 */
const invoiceFilters = [
  withFields(dates, (choice) => ({ startTime: choice!.range!.startDate, endTime: choice!.range!.endDate })),
  oneOf('invoiceType', '发票类型', Object.entries(invoiceTypeTexts)),
  withoutClearing(pickedPartner('hmxCompanyId', '供应商', 'selectCompany-jxxxfp')),
  withSentValue(tick('invoiceStatus', '隐藏作废发票'), (ticked) => (ticked ? '0' : '')),
]

const invoices = (state: string): DocumentTab[] =>
  invoiceKinds.map(({ label, kinds }, type) => ({
    label,
    kinds,
    masked: true,
    pageSize: allRows,
    sharesFilters: true,
    reloadsOnReturn: true,
    newButtonInFooter: true,
    ...withTotals('/hmxInvoice/hmxInvoice/list', { type, orderStatus: state === toAudit ? '0' : '' }, [
      total(({ invoicePrice }) => yuan(invoicePrice)),
    ]),
    search: { ...searchOf('请输入发票号码', 'invoiceNumber'), pause: delays.numberSearch },
    bar: invoiceFilters,
    summary: (record) => ({
      date: dateOf(record),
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
    target: ({ id }) => [kinds[0].page, { id }],
  }))

const costSource = ({ path, type }: BillKind) =>
  withTotals(`${path}/orderManageList`, { orderType: type }, [total(({ payPrice }) => yuan(payPrice))])

/**
 * Spreading `false` adds nothing, so lists outside the audit state keep their dates from the
 * start. In the audit state 0 is matched as '0' against the status options; otherwise `false` is
 * looked up as 'false' and the filter stays as it is.
 */
const costs = (state: string): DocumentTab[] =>
  costKinds.map(({ label, kinds: [kind] }, currentIndex) => ({
    label,
    kinds: [kind],
    masked: true,
    pageSize: allRows,
    ...costSource(kind),
    ...(state === toAudit && undatedAtFirst(costSource(kind), 'startDate endDate')),
    bar: [
      withoutClearing(pickedPartner('hmxCompanyId', '选择往来单位', 'selectCompany-sfdjcx')),
      withPresetOption(billStatus('orderStatus'), state === toAudit && 0),
      dates,
    ],
    // The name of the kind stands in as title when bankId_dictText is empty.
    summary: (record) => ({
      date: dateOf(record),
      title: textOf(record, 'bankId_dictText') || kind.name,
      note: textOf(record, 'hmxCompanyId_dictText'),
      states: [textOf(record, 'orderStatus_dictText')],
      amountTitle: '付出金额',
      amount: plainYuan(record.payPrice),
    }),
    // Here currentIndex counts within costKinds, from 0, unlike the index in the links, which
    // counts across the whole tab bar.
    target: ({ id }) => [`${listsFolder}/DateilsCollectAndPay`, { id, currentIndex }],
  }))

/**
 * The cost tabs follow the invoice tabs. With two invoice kinds this is 2, so the links to the
 * cost tabs carry currentIndex 2 and 3.
 */
export const firstCostTab = invoiceKinds.length

const links = (tabs: Labelled[], page: string, first: number, params: Query = {}): LinkTab[] =>
  tabs.map((tab, index) => ({
    ...tab,
    link: [`${listsFolder}/${page}`, { currentIndex: first + index, ...params }],
  }))

/**
 * Returns an array so that callers can spread it; in the audit state it adds no tab.
 */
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

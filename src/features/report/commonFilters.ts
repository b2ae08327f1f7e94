import { executionTexts, getOrderStatusText } from '@rules/bill/status'
import { billStatus as statuses } from '@rules/bill/types'
import { specialFunction } from '@rules/goods/choices'
import { sysConfig } from '@/common/utils/session'
import type { DateRange } from '@/common/utils/dateRanges'
import { billKinds } from '@rules/bill/kinds'
import { billGroups, billTypes } from '@rules/bill/numbers'
import { presetChoice, thisMonth, type DateRules } from './dates'
import { ticked, type Choice, type ChooseFilter, type Filter, type Options, type Picker, type Query } from './filter'
import * as sources from './sources'

/**
 * The filters of reports and document lists. Most functions here make a filter from `key`, the name of its parameter in
 * the request. Those that begin with `with` change a filter.
 */

/** Sends the value of the choice as the parameter `key`. */
export const sentAs = (key: string) => (choice?: Choice) => ({ [key]: choice?.value ?? '' })

/** The same filter, but `send` converts its value for the request. Without a choice, it gets an empty text. */
export const withSentValue = <F extends Filter>(filter: F, send: (value: string) => unknown): F => ({
  ...filter,
  fields: (choice) => ({ [filter.key]: send(choice?.value ?? '') }),
})

/** The same filter with further parameters in the request. */
export const withFields = <F extends Filter>(filter: F, more: (choice?: Choice) => Query): F => ({
  ...filter,
  fields: (choice) => ({ ...filter.fields(choice), ...more(choice) }),
})

/** The same filter, but the panel shows the last choice that was made in it, even if it was not applied. */
export const remembered = <F extends Filter>(filter: F): F => ({ ...filter, remembered: true })

/** The same filter, but a choice can only be replaced, not removed. */
export const withoutClearing = (filter: ChooseFilter): ChooseFilter => ({ ...filter, all: undefined })

interface Period extends DateRules {
  /** Adds the time to both days: 00:00:00 to the first and 23:59:59 to the last. */
  withTime?: boolean
}

/** A filter for dates that starts with this month. `from` and `to` are the parameters for the first and last day. */
export function period(from: string, to: string, { withTime, ...rules }: Period = {}): Filter {
  const bounds = ({ startDate, endDate }: DateRange) =>
    withTime ? { [from]: `${startDate} 00:00:00`, [to]: `${endDate} 23:59:59` } : { [from]: startDate, [to]: endDate }
  return {
    key: from,
    label: '查询日期',
    control: 'period',
    rules,
    start: () => presetChoice(thisMonth, rules),
    fields: (choice) => bounds(choice!.range!),
  }
}

/** A second date filter, such as for the delivery date. It applies only after the user has switched it on. */
export function duePeriod(from: string, to: string, label: string, rules: DateRules = { wholeYear: true }): Filter {
  const { start, fields } = period(from, to, rules)
  return {
    key: from,
    label,
    control: 'period',
    rules,
    optional: true,
    direct: true,
    start: () => ({ ...start!()!, off: true }),
    fields: (choice) => (choice?.off ? { [from]: '', [to]: '' } : fields(choice)),
  }
}

/** Returns a function that makes a filter with these options. Its label is `defaultLabel`, unless it gets another. */
const chooser =
  (defaultLabel: string, options: Options, pick?: Picker) =>
  (key: string, label = defaultLabel): ChooseFilter => ({
    key,
    label,
    control: 'choose',
    options,
    pick,
    all: '请选择',
    keepsLabel: true,
    fields: sentAs(key),
  })

/** The same filter, but the option for all records has the text `all`, which is also shown while nothing is chosen. */
export const withAll = (filter: ChooseFilter, all = '全部'): ChooseFilter => ({ ...filter, all, keepsLabel: false })

/** A filter with fixed options, and one for all records. */
export function oneOf(key: string, label: string, entries: [value: string, text: string][], all?: string) {
  const options = entries.map(([value, text]) => ({ value, text }))
  return withAll(chooser(label, options)(key), all)
}

export const warehouse = chooser('仓库', sources.warehouses)
export const handler = chooser('经手人', sources.handlers)
export const department = chooser('部门', sources.departments)
export const moneyAccount = chooser('资金账户', sources.moneyAccounts)
export const carrier = chooser('物流公司', sources.carriers)
export const partner = chooser('往来单位', sources.partners, sources.pickPartner)
export const partnerCategory = chooser('往来单位类别', sources.partnerCategories, sources.pickPartnerCategory)
/** A filter for a partner category, which also includes the categories below it. */
export const partnerBranch = chooser('往来单位类别', sources.partnerBranches, sources.pickPartnerBranch)
export const goodsCategory = chooser('商品类别', sources.goodsCategories, sources.pickGoodsCategory)
export const inboundType = chooser('入库类型', sources.otherTypes(1), sources.pickOtherType(billTypes.otherIn))
export const outboundType = chooser('出库类型', sources.otherTypes(2), sources.pickOtherType(billTypes.otherOut))

/** `restriction` are parameters that restrict the goods from which the user can choose. */
const goodsChooser = (restriction?: object) =>
  chooser('商品名称', sources.firstGoods(restriction), sources.pickGoods(restriction))
export const goods = goodsChooser()
export const serialGoods = goodsChooser({ onlySerialNumbers: '1' })
export const colorSizeGoods = goodsChooser({ specialFunctionType: specialFunction.colorSize })

/** The same filter, but it also sends the name of the choice as `key`. Without a choice, it sends `placeholder`. */
export const withName = (filter: ChooseFilter, key: string, placeholder = filter.label) =>
  withFields(filter, (choice) => ({ [key]: choice?.value ? choice.text : placeholder }))

const { audited, saved, voided, reversed } = statuses
const listedStatuses = [audited, saved, voided, reversed]

/** The filter for the status of a bill. `savedText` is the text for saved bills, which differs between lists. */
export const billStatus = (key: string, offered = listedStatuses, savedText = '未审核') =>
  oneOf(
    key,
    '单据状态',
    offered.map((status) => [String(status), status === saved ? savedText : getOrderStatusText(status)]),
  )

/** The same filter, but without a choice it sends all statuses. */
export const billStatuses = (key: string) => withSentValue(billStatus(key), (value) => value || listedStatuses.join())

/** The filter for the execution state of an order: open, completed or terminated. */
export const execution = (key: string) => oneOf(key, '执行状态', Object.entries(executionTexts))

/** These types of bills as options. */
export const kindsOf = (types: number[]) => types.map((type) => ({ value: String(type), text: billKinds[type].name }))

const moneyKinds = chooser(
  '单据类型',
  kindsOf([
    billTypes.purchaseOrder,
    ...billGroups.purchases,
    billTypes.salesOrder,
    ...billGroups.sales,
    billTypes.collection,
    billTypes.payment,
    ...billGroups.funds,
    ...billGroups.fees,
    ...billGroups.carriers,
    billTypes.accountTransfer,
  ]),
)

/** The filter for the type of a bill, with the types that involve money. */
export const billType = (key: string, label?: string) => withAll(moneyKinds(key, label))

/** The checkboxes for the types of bills that a report includes. At first, all are ticked. */
export const kinds = (key: string, types: number[]): Filter => ({
  key,
  label: '统计范围',
  control: 'kinds',
  options: kindsOf(types),
  start: () => ({ value: types.join(), text: '' }),
  fields: sentAs(key),
})

/** A text field, by default for a bill number. */
export const textFilter = (key: string, label = '单据编号'): Filter => ({
  key,
  label,
  control: 'type',
  direct: true,
  fields: sentAs(key),
})

/** A checkbox, which sends true or false. */
export const tick = (key: string, label: string, initiallyTicked = () => false): Filter => ({
  key,
  label,
  control: 'tick',
  direct: true,
  start: () => (initiallyTicked() ? ticked : undefined),
  fields: (choice) => ({ [key]: Boolean(choice) }),
})

export const hideReversed = (key: string, initiallyTicked = true) => tick(key, '隐藏红冲单据', () => initiallyTicked)
export const hideVoided = (key: string, initiallyTicked = true) => tick(key, '隐藏作废单据', () => initiallyTicked)
export const showZero = () => tick('showZero', '显示数量为0的记录', () => sysConfig().show_zero_record)
/** The checkbox that sums up the rows by category. `records` says of what, such as 商品. */
export const byCategory = (key: string, records: string) => tick(key, `显示${records}类别的统计结果`)

/*
 * Builds the two list tabs for adjustments, one for money accounts and one for partners, from a
 * common part that holds the kinds, the request, the row summary and the kind of a new bill. Rows
 * of the partner list first pass through withHead, since summary and target read names that it
 * fills in. The caller passes in the type filter, whose key also tells where the chosen type is
 * found when a new bill begins.
 */
import { billKinds } from '@rules/bill/kinds'
import { yuan } from '@/common/utils/numbers'
import type { ReportRow } from '@/features/report/definition'
import type { ChooseFilter, Choices, Query } from '@/features/report/filter'
import { withoutClearing, oneOf } from '@/features/report/commonFilters'
import { billGroups, commandCodes } from '@rules/bill/numbers'
import { getOrderStatusText } from '@rules/bill/status'
import { account, blank, adjustedPartner, daysWithTime, searchOf, staff, withTotals } from './filters'
import { firstFilled, rowAmounts, textOf, dateOf, type RowSummary } from './rows'
import { recordKeys } from './stock'
import { allRows, recordPage, type DocumentTab } from './tab'

/** The lists of adjustment bills, which change the balance of a money account or of a partner. */

const debtPages: Record<string, string> = {
  应收款增加: 'DetailsOfIncreaseInReceivables',
  应收款减少: 'DetailsOfDecreaseInReceivables',
  应付款增加: 'DetailsOfIncreaseInAccountsPayable',
  应付款减少: 'DetailsOfDecreaseInAccountsPayable',
}

/**
 * The unaudit code is compared first and has a text of its own. An empty text for any other status
 * becomes undefined.
 */
const statusText = (status: unknown) =>
  Number(status) === commandCodes.unaudit ? '已反审' : getOrderStatusText(String(status)) || undefined

/** Copies the head fields into the row, because the server nests the head of the bill in each line. */
function withHead(line: ReportRow): ReportRow {
  const head = line.hmxShouldCollectionPayChange as ReportRow | undefined
  if (!head) return line
  // The id of the bill replaces that of the line, so that target opens the bill. Its remark gets
  // another name, or it would overwrite the remark of the line.
  const { id, billNumber, companyName, sysUserName, createName, remark: changeRemark } = head
  const [kind, status] = [billKinds[Number(head.orderType)]?.name, statusText(head.billStatus)]
  return {
    ...line,
    id,
    billNumber,
    companyName,
    sysUserName,
    createName,
    changeRemark,
    billType_dictText: kind,
    billTypeText: kind,
    billStatus_dictText: status,
    billStatusText: status,
  }
}

const summary = (record: ReportRow): RowSummary => ({
  date: dateOf(record),
  title: textOf(record, 'billType_dictText', 'companyId_dictText'),
  note: textOf(record, 'accountId_dictText', 'companyName'),
  states: [textOf(record, 'billStatus_dictText')],
  amount: yuan(firstFilled(record, rowAmounts)),
})

/**
 * Each type must be a key of billKinds, or reading its name throws when the filter is made.
 */
const itemOf = (key: string, types: number[]): ChooseFilter =>
  withoutClearing(
    oneOf(
      key,
      '调整项目',
      types.map((type) => [String(type), billKinds[type].name]),
    ),
  )

export const fundItem = (key: string) => itemOf(key, billGroups.funds)
export const balanceItem = (key: string) => itemOf(key, billGroups.debts)

/** The common part of both lists. A new bill has the type that is chosen in the filter `item`. */
const adjustments = (types: number[], item: ChooseFilter, fixed: Query) => ({
  kinds: types.map((type) => billKinds[type]),
  pageSize: allRows,
  ...withTotals(`${billKinds[types[0]].path}/queryRecords`, { ...blank(recordKeys), ...fixed }),
  summary,
  // The value 22 gives kind 22. With nothing chosen, Number(undefined) is NaN and the result is
  // undefined, so the caller has to fall back on a kind itself.
  newKind: (choices: Choices) => billKinds[Number(choices[item.key]?.value)],
})

export const fundChanges = (item: ChooseFilter, fixed: Query): DocumentTab => ({
  label: '资金调整',
  ...adjustments(billGroups.funds, item, fixed),
  search: searchOf('请输入资金账号\\经手人\\关键字搜索', 'keywords'),
  bar: [daysWithTime(), account('accountId'), staff('sysUserId'), item],
  // Any row whose type text is not 资金增加 opens the page for reductions, one without a text
  // included.
  target: (record) =>
    recordPage(record.billType_dictText === '资金增加' ? 'DetailsOfFundIncrease' : 'DetailsOfFundReduction', record),
})

export const debtChanges = (item: ChooseFilter, fixed: Query): DocumentTab => ({
  label: '收付款调整',
  ...adjustments(billGroups.debts, item, fixed),
  search: searchOf('请输入往来单位\\经手人关键字搜索', 'keywords'),
  bar: [adjustedPartner, daysWithTime(), item],
  prepare: (lines) => lines.map(withHead),
  target(record) {
    // The text comes from withHead, so prepare must have run before. A type without a page leaves
    // the row without a target.
    const page = debtPages[String(record.billType_dictText)]
    return page ? recordPage(page, record) : undefined
  },
})

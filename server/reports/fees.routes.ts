/*
 * Computes how much was spent or earned per expense or income name, and divides the same amounts
 * by handler, partner or department. Both sides share one code path: a basis fixes the bill kind
 * and the ledger, and the reports are built on it. The summary leaves its sums to SQL, while the
 * detail reports regroup SQL sums in memory before they cut out a page. Amounts stay in ledger
 * units until a row is built, so rounding comes last.
 */
import { billTypes } from '@rules/bill/numbers'
import { pageOf, text, type Routes } from '../core/api'
import { sumUnits } from '../ledger/units'
import { costNames } from '../records/costNames'
import { withTotals } from './billList'
import { byDepartment, byHandler, byPartner, type Grouping } from './groupings'
import { queryRoute, summary, views, type Report } from './report'
import { columnOf, type Selection } from './selection'
import { entries } from './sources'
import { amount, amountText, sumColumns } from './formats'

/** Expenses and other income by name, handler, partner or department. Rebates are divided over the names in a bill. */

const path = '/costOrder/analyze'
const nameOf = (id: string) => text(costNames.get(id)?.costName)

const basisOf = (kind: number, ledger: string) => ({
  menu: '收支统计表' as const,
  source: entries(),
  kinds: [kind],
  scope: { where: [`ledger = '${ledger}'`] },
})
/** Expenses or income. */
type Side = ReturnType<typeof basisOf>
const [expenses, income] = [basisOf(billTypes.expense, 'expense'), basisOf(billTypes.income, 'income')]

/**
 * Entries from before the period are read too, because the opening balance needs them; the
 * conditions on `:from` keep them out of the other two sums. With 30 earlier, then 50 and -10 in
 * the period, the row shows 30, 50, 10 and a balance of 70.
 */
const byName = (side: Side) =>
  summary({
    ...side,
    scope: { ...side.scope, withEarlier: true },
    by: { key: 'subject', about: (id) => ({ id, costName: nameOf(id) }) },
    sums: {
      before: 'iif(date < :from, amount, 0)',
      append: 'iif(date >= :from, max(amount, 0), 0)',
      reduce: 'iif(date >= :from, max(-amount, 0), 0)',
    },
    sortBy: { sum: 'append', field: 'append' },
    figures: ({ before, append, reduce }) => ({
      beforeBalance: amount(before),
      append: amount(append),
      reduce: amount(reduce),
      balance: amount(before + append - reduce),
    }),
  })

const sumOf = (items: { units: number }[]) => sumUnits(items, ({ units }) => units)

/** Sums by `key` and, within each group, by the name of the expense or income. Both are sorted, the largest first. */
function itemsBy(key: string, rows: Selection) {
  const groups = new Map<string, { subject: string; units: number }[]>()
  // SQL groups by one text such as "h1/s2", which is split again below. This relies on ids without
  // a slash.
  for (const [groupAndSubject, sums] of rows.groups(`${key} || '/' || subject`, sumColumns('amount'))) {
    const [id, subject] = groupAndSubject.split('/')
    groups.set(id, [...(groups.get(id) ?? []), { subject, units: sums.amount }])
  }
  return [...groups]
    .map(([id, items]) => ({ id, units: sumOf(items), items: items.sort((one, other) => other.units - one.units) }))
    .sort((one, other) => other.units - one.units)
}

/** One row for each record, whose name is in the field `nameField`, with its sums by expense name. */
function details(side: Side, by: Grouping, nameField: string): Report {
  const key = columnOf(side.source, by.subject!)
  return {
    rows: queryRoute(side, (rows, { call }) => {
      // Paging comes after grouping and sorting, so the order holds across pages and a group is
      // never split between two.
      const { records, ...counts } = pageOf(itemsBy(key, rows), call.data)
      const rowsOfPage = records.map(({ id, items, units }) => ({
        varName: by.about(id)[nameField] ?? '未指定',
        varValues: items.map((item) => ({ costName: nameOf(item.subject), price: amount(item.units) })),
        totalPrice: amountText(units),
      }))
      return { ...counts, records: rowsOfPage }
    }),
    totals: queryRoute(side, (rows) => {
      // The count is of different names, not of the groups that the rows show. Without entries the
      // SQL sum is null, which becomes 0.
      const { totalCount, units } = rows.aggregates({ totalCount: 'count(DISTINCT subject)', units: 'sum(amount)' })
      return { totalCount, totalPrice: amount(units ?? 0) }
    }),
  }
}

const detailViews = (side: Side) =>
  views('type', {
    1: details(side, byHandler, 'personName'),
    2: details(side, byPartner, 'companyName'),
    3: details(side, byDepartment, 'deptId_dictText'),
  })

/**
 * In the first list `type` is a bill kind; in the two detail lists it is 1, 2 or 3 for the
 * grouping.
 */
export default {
  ...withTotals(
    `${path}/queryPageList`,
    views('type', { [billTypes.expense]: byName(expenses), [billTypes.income]: byName(income) }),
  ),
  ...withTotals(`${path}/spendDetail`, detailViews(expenses)),
  ...withTotals(`${path}/incomeDetail`, detailViews(income)),
} satisfies Routes

/*
 * Builds two lists with their totals from one definition, one for adjustments of funds and one for
 * those of debts. Each row is a line of a bill, joined with the head of its bill. `billList`
 * handles permissions and sums, while the code here adds the filters by account and the fields of
 * the rows.
 */
import { billKinds } from '@rules/bill/kinds'
import { billGroups } from '@rules/bill/numbers'
import type { Routes } from '../core/api'
import { field } from '../core/input'
import { moneyAccounts } from '../records/moneyAccounts'
import { changeRow, nameOf, usesAccount } from './adjustments'
import { billList, withTotals } from './billList'
import { billLines } from './sources'
import { amount, sumColumns } from './formats'

/** Lists the lines of balance adjustments of accounts, receivables and payables. */

/** These lines have no goods, so a search finds all texts of their bills. */
const source = { ...billLines, columns: { ...billLines.columns, goods: undefined } }

/**
 * Without a search text no account is looked up, so the accounts add nothing to what is found.
 */
const accountsNamed = (search: string) => (search ? moneyAccounts.ids({ search }) : [])

function changes(kinds: number[]) {
  const report = billList({
    source,
    kinds,
    scope: { search: ['bill', 'partner', 'handler'] },
    scopeOf({ data }, { kind, status, account, search }) {
      const items = field.list('调整项目', field.figure('调整项目'))(data.billTypeId)
      // Without a status filter, the page sends the first kind to mean all kinds of its tab.
      const isFilter = kinds.includes(items[0]) && (items[0] !== kinds[0] || status)
      // With the kinds [A, B], a request for B lists only B. A request for A does so only together
      // with a status, and otherwise the kinds of the query apply.
      return {
        filters: { kind: isFilter ? items : kind },
        where: [Boolean(account) && usesAccount('bill')],
        orFound: usesAccount('bill', 'accountsNamed'),
        values: { accountsNamed: accountsNamed(search) },
      }
    },
    sums: sumColumns('amount'),
    // The order of the spreads matters: `changeRow` replaces the bill's `remark` with that of the
    // line. The bill's own stays in `mainRemark`, `changeRemark` and the nested object.
    row({ kind, bill: id, id: lineId }, { bill, figures }) {
      const { head, line } = bill(id)
      const change = { name: nameOf(line(lineId)!), amount: amount(figures.amount), remark: line(lineId)!.remark }
      const { billNumber, orderType, billStatus, companyName, sysUserId_dictText, createName, remark } = head
      const nested = { id: head.id, billNumber, orderType, billStatus, companyName, createName, remark }
      return {
        ...head,
        ...changeRow(kind, bill(id), change),
        hmxShouldCollectionPayChange: { ...nested, sysUserName: sysUserId_dictText },
      }
    },
    // One sum under two names, like the amounts in `changeRow`.
    totals: (sums) => ({ changeMoney: amount(sums.amount), feeMoney: amount(sums.amount) }),
  })
  return withTotals(`${billKinds[kinds[0]].path}/queryRecords`, report)
}

/**
 * Each group is served under the path of its first kind. These paths must differ, or the second
 * group would replace the first.
 */
export default { ...changes(billGroups.funds), ...changes(billGroups.debts) } satisfies Routes

import type { ParameterCode } from '@rules/parameters'
import { setParameter } from '../access/books'
import { balance } from '../ledger/entries'
import { fromUnits } from '../ledger/figures'
import { stockOf } from '../ledger/stock'
import { goods, type StoredGoods } from '../records/goods'
import { partners } from '../records/partners'
import { limitsOf, setLimits } from '../records/stockLimits'

/** Once the bills are written, the owner tightens his terms and has the books warn him. */

const alarms: ParameterCode[] = [
  'allow_storehouse_alarm',
  'allow_company_credit_alarm',
  'allow_order_overdue_alarm',
  'allow_overdue_current_account_alarm',
]

/** Those who have the most open get less credit than that, and a month to settle. */
function tighten(ledger: 'receivable' | 'payable', count: number): void {
  const debts = partners.ids({}).map((id) => ({ id, debt: fromUnits(balance(ledger, id)) }))
  for (const { id, debt } of debts.sort((one, other) => other.debt - one.debt).slice(0, count))
    partners.change(id, { [`${ledger}Quota`]: Math.floor((debt * 0.8) / 100) * 100, [`${ledger}Time`]: 30 })
}

/** Of the goods that he has least of, he wants to keep twice as much. */
function wantMore(count: number): void {
  const shelves = (goods.find() as StoredGoods[])
    .map((record) => ({ record, limits: limitsOf(record), left: stockOf(record.id).number }))
    .filter(({ limits, left }) => limits.highStock && left > 0)
    .sort((one, other) => one.left / one.limits.highStock - other.left / other.limits.highStock)
  for (const { record, limits, left } of shelves.slice(0, count))
    setLimits(record, '', { ...limits, miniStock: Math.min(Math.ceil(left * 2), limits.highStock) })
}

export function sampleWarnings(): void {
  alarms.forEach((code) => setParameter(code, '1'))
  wantMore(3)
  tighten('receivable', 2)
  tighten('payable', 1)
}

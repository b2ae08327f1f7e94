import { setParameter } from '../access/books'
import { balance } from '../ledger/entries'
import { fromUnits } from '../ledger/figures'
import { partners } from '../records/partners'

/** Once the bills are written, the owner tightens his terms and has the books warn him. */

const alarms = [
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

export function sampleWarnings(): void {
  alarms.forEach((code) => setParameter(code, '1'))
  tighten('receivable', 2)
  tighten('payable', 1)
}

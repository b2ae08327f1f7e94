import { limitsOf } from '@rules/goods/stock'
import type { ParameterCode } from '@rules/parameters'
import { setParameter } from '../access/books'
import { balance } from '../ledger/entries'
import { fromUnits } from '../ledger/units'
import { stockOf } from '../ledger/stock'
import { goods, type StoredGoods } from '../records/goods'
import { partners } from '../records/partners'
import { setLimits } from '../records/stockLimits'

/**
 * Switches the warnings on, and changes some limits so that there are warnings to see. Runs after the bills are
 * written.
 */

const warningParameters: ParameterCode[] = [
  'allow_storehouse_alarm',
  'allow_company_credit_alarm',
  'allow_order_overdue_alarm',
  'allow_overdue_current_account_alarm',
]

/** Gives the partners with the highest debts a credit limit below their debt, and 30 days to settle. */
function lowerCreditLimits(ledger: 'receivable' | 'payable', count: number): void {
  const debts = partners.ids({}).map((id) => ({ id, debt: fromUnits(balance(ledger, id)) }))
  for (const { id, debt } of debts.sort((one, other) => other.debt - one.debt).slice(0, count))
    partners.change(id, { [`${ledger}Quota`]: Math.floor((debt * 0.8) / 100) * 100, [`${ledger}Time`]: 30 })
}

/** Sets the minimum stock of the goods that have run lowest to twice their present stock. */
function raiseStockLimits(count: number): void {
  const stocks = (goods.find() as StoredGoods[])
    .map((record) => ({ record, limits: limitsOf(record), inStock: stockOf(record.id).number }))
    .filter(({ limits, inStock }) => limits.highStock && inStock > 0)
    .sort((one, other) => one.inStock / one.limits.highStock - other.inStock / other.limits.highStock)
  for (const { record, limits, inStock } of stocks.slice(0, count))
    setLimits(record, '', { ...limits, miniStock: Math.min(Math.ceil(inStock * 2), limits.highStock) })
}

export function sampleWarnings(): void {
  warningParameters.forEach((code) => setParameter(code, '1'))
  raiseStockLimits(3)
  lowerCreditLimits('receivable', 2)
  lowerCreditLimits('payable', 1)
}

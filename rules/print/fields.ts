import type { FieldTable } from './fieldTable'
import { moneyFields } from './moneyFields'
import { productionFields, stockFields } from './stockFields'
import { purchaseFields, salesFields } from './tradeFields'

/** The printable fields of each type of bill. */
export const bill: Record<string, FieldTable | undefined> = {
  ...purchaseFields,
  ...salesFields,
  ...stockFields,
  ...moneyFields,
  ...productionFields,
}

import type { FieldTable } from './fieldTable'
import { moneyFields } from './moneyFields'
import { productionFields, stockFields } from './stockFields'
import { purchaseFields, salesFields } from './tradeFields'

/** The field table of every type of bill that has one. */
export const bill: Record<string, FieldTable | undefined> = {
  ...purchaseFields,
  ...salesFields,
  ...stockFields,
  ...moneyFields,
  ...productionFields,
}

/*
 * Wraps `FeeBill` and `BalanceBill` in components with a fixed definition, which the caller
 * supplies when it creates a page.
 */
import { defineComponent, h, type Component } from 'vue'
import AdjustedAccount from './AdjustedAccount.vue'
import AdjustedPartner from './AdjustedPartner.vue'
import BalanceBill from './BalanceBill.vue'
import { ofAccount, ofPartner, type BalanceKind, type Whose } from './balances'
import FeeBill from './FeeBill.vue'
import type { FeeKind } from './fees'

export const feePage = (definition: FeeKind) => defineComponent(() => () => h(FeeBill, { definition }))

/**
 * The first call fixes the owner and its row; the second takes the rest of the definition, whose
 * type leaves out `whose`.
 */
const balancePage = (whose: Whose, row: Component) => (given: Omit<BalanceKind, 'whose'>) =>
  defineComponent(() => () => h(BalanceBill, { definition: { ...given, whose } }, () => h(row)))

export const fundsPage = balancePage(ofAccount, AdjustedAccount)
export const debtPage = balancePage(ofPartner, AdjustedPartner)

/*
 * Makes page components out of a bill definition, so that pages of one sort differ only in the
 * definition and, for balances, in the row for the owner.
 */
import { defineComponent, h, type Component } from 'vue'
import AdjustedAccount from './AdjustedAccount.vue'
import AdjustedPartner from './AdjustedPartner.vue'
import BalanceBill from './BalanceBill.vue'
import { ofAccount, ofPartner, type BalanceKind, type BalanceOwner } from './adjustments'
import FeeBill from './FeeBill.vue'
import type { FeeKind } from './fees'

export const feePage = (definition: FeeKind) => defineComponent(() => () => h(FeeBill, { definition }))

/**
 * `owner` is spread last, and `row` fills the default slot of `BalanceBill`.
 */
const balancePage = (owner: BalanceOwner, row: Component) => (definition: Omit<BalanceKind, 'owner'>) =>
  defineComponent(() => () => h(BalanceBill, { definition: { ...definition, owner } }, () => h(row)))

export const fundsPage = balancePage(ofAccount, AdjustedAccount)
export const debtPage = balancePage(ofPartner, AdjustedPartner)

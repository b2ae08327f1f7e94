/*
 * Makes random purchase orders, sales orders and plans with lines of side 'none', so that only
 * what is paid on them has an effect.
 */
import { billTypes } from '@rules/bill/numbers'
import type { TradeBill } from '@rules/bill/types'
import { audit, voidBill, complete, redReverse, terminate, unaudit } from '../../bill/commands'
import type { RandomFamily } from '../randomFamily'
import { tradeBill } from './trade'

const { purchaseOrder, salesOrder, plan } = billTypes

export default {
  kinds: [purchaseOrder, salesOrder, plan],
  commands: [audit, audit, audit, audit, voidBill, unaudit, redReverse, complete, terminate],

  make(_, random) {
    const lines = Array.from({ length: 1 + random.roll(2) }, () => random.line('none', random.warehouse()))
    return tradeBill(random, lines, 'none')
  },

  // Paying 100 on a purchase order lowers both the payable and the account by 100; on a sales
  // order it lowers the receivable and raises the account.
  effects: ({ kind, hmxCompanyId, paid, accounts }) => ({
    balances: [
      [kind === purchaseOrder ? 'payable' : 'receivable', hmxCompanyId, -paid],
      ['account', accounts[0]?.bankId, kind === purchaseOrder ? -paid : paid],
    ],
  }),
} satisfies RandomFamily<TradeBill>

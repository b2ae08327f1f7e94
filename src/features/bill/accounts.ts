import { usePage } from '@/platform/page'
import type { AccountShare } from '@rules/bill/types'
import { accountState, isOffered } from '@rules/states'
import { computed } from 'vue'
import { optionsOf, useRecords } from './options'
import { figure, withoutFields, record, records, text, type Wire } from './wire'

/** The payment of a bill, split over one or several money accounts. */

interface Account {
  id: string
  bankName: string
  defaultFlag?: boolean | number | string
}

/** The answer of the page on which an amount is split. */
interface Answer {
  type: 'bill' | 'express'
  list: { id: string; bankName: string; price: number | string }[]
}

export const namesOfShares = (shares: AccountShare[], between = ';') =>
  shares.map(({ bankName }) => bankName).join(between)

/** Reads the account rows that have an amount. `sign` is -1 for a refund, whose amounts are below 0 on the phone. */
export const readShares = (money: unknown, sign = 1): AccountShare[] =>
  records(record(money).hmxCollectionPayInfoList)
    .filter(({ price }) => figure(price))
    .map((row) => ({
      bankId: text(row.bankId),
      bankName: text(row.bankName ?? row.bankId_dictText),
      price: sign * Math.abs(figure(row.price)),
      passthrough: withoutFields(row),
    }))

export const writeShare = ({ passthrough, ...share }: AccountShare, more: Wire): Wire => ({
  ...passthrough,
  ...share,
  isBegin: 1,
  ...more,
})

const isDefault = ({ defaultFlag }: Account) => [true, 1, '1', 'true'].includes(defaultFlag ?? false)

export function useAccounts() {
  const page = usePage()
  const list = useRecords<Account>('/hmxBank/hmxBank/listNoPage')
  const offered = () => list.value.filter((account) => isOffered(accountState, account))
  const defaultAccount = () => offered().filter(isDefault).at(-1) ?? offered()[0]

  return {
    options: computed(() => optionsOf(list.value, 'bankName', accountState)),
    defaultAccount,

    /** The whole amount on the account that was chosen before, else on the default one. Empty if there is none. */
    onOneAccount(price: number, [chosen]: AccountShare[]): AccountShare[] {
      if (chosen) return [{ ...chosen, price }]
      const account = defaultAccount() as Account | undefined
      return price && account ? [{ bankId: account.id, bankName: account.bankName, price }] : []
    },

    /** Opens the page on which the user splits an amount. Returns undefined if he leaves it without confirming. */
    async split(shares: AccountShare[], type: Answer['type']): Promise<AccountShare[] | undefined> {
      const params = shares.map(({ bankId, bankName, price }) => ({ bankId, bankName, price }))
      const splitPage = '/pages/purchaseBills/public/moreAccountPay'
      const answer = await page.openForResult<[Answer]>(splitPage, { params, type }, 'accountUseCount')
      return answer?.[0].list.map(({ id, bankName, price }) => ({ bankId: id, bankName, price: Number(price) }))
    },
  }
}

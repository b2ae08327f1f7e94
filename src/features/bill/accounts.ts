import { accAddMoreParam } from '@/common/utils/numbers'
import type { usePage } from '@/platform/page'
import type { AccountShare } from '@rules/bill/types'

/** Money that is split over several accounts. */

interface Answer {
  type: 'bill' | 'express'
  list: { id: string; bankName: string; price: number | string }[]
}

export const sumOfShares = (shares: AccountShare[]) => accAddMoreParam(shares.map(({ price }) => price))

/** Lets the user split an amount; nothing comes back when he leaves without confirming. */
export async function askAccounts(
  page: ReturnType<typeof usePage>,
  params: AccountShare[],
  type: Answer['type'],
): Promise<AccountShare[] | undefined> {
  const answer = await page.ask<[Answer]>(
    '/pages/purchaseBills/public/moreAccountPay',
    { params, type },
    'accountUseCount',
  )
  return answer?.[0].list.map(({ id, bankName, price }) => ({ bankId: id, bankName, price: Number(price) }))
}

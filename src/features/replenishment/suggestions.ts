import { accMul, typedNumber } from '@/common/utils/numbers'
import { hiddenFigure } from '@rules/exact'
import type { Figure } from '@rules/goods/types'

/** What the server advises to buy of one goods, in basic units. What else it sends goes on to the bills. */
export interface Suggestion {
  id: string
  goodsName: string
  companyId?: string | null
  companyName?: string | null
  storehouseName?: string | null
  opNumber: number
  userNumber: number
  suggestPurchaseNumber: number
  purchaseNumber: number
  purchasePrice: Figure
  estimatePurchaseFund: Figure
  [field: string]: unknown
}

export const editableFields = ['purchaseNumber', 'purchasePrice', 'suggestPlanProductionNumber']

export function withFigure(row: Suggestion, field: string, typed: string): Suggestion {
  const next = { ...row, [field]: typedNumber(typed) }
  // A price that is hidden from the user keeps the money hidden.
  const follows = field !== 'suggestPlanProductionNumber' && next.purchasePrice !== hiddenFigure
  return follows ? { ...next, estimatePurchaseFund: accMul(next.purchaseNumber, next.purchasePrice) } : next
}

/** One bill for each supplier, in the order in which they occur; rows without one share a bill. */
export function billsOf(rows: Suggestion[], storehouseId: string) {
  const supplierOf = ({ companyId }: Suggestion) => companyId || ''
  return [...new Set(rows.map(supplierOf))].map((companyId, index) => {
    const list = rows.filter((row) => supplierOf(row) === companyId)
    return {
      list,
      companyId,
      companyName: list[0].companyName ?? '',
      storehouseId,
      title: `单据${index + 1}`,
      disabled: false,
    }
  })
}

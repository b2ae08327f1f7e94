import { accMul, typedNumber } from '@/common/utils/numbers'
import { hiddenFigure } from '@rules/exact'
import type { Figure } from '@rules/goods/types'

/** The server's suggestion to buy a goods, in basic units. Fields not listed here are passed on to the bills. */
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

/** Sets a figure that the user has typed, and computes the cost (`estimatePurchaseFund`) again. */
export function withFigure(row: Suggestion, field: string, typed: string): Suggestion {
  const changed = { ...row, [field]: typedNumber(typed) }
  // If the price is hidden from the user, the cost stays hidden, too.
  const changesCost = field !== 'suggestPlanProductionNumber' && changed.purchasePrice !== hiddenFigure
  return changesCost
    ? { ...changed, estimatePurchaseFund: accMul(changed.purchaseNumber, changed.purchasePrice) }
    : changed
}

/** One bill for each supplier, in the order in which they occur. Rows without a supplier share a bill. */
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

import { sysConfig } from '@/common/utils/session'
import { showTextTimeout } from '@/common/utils/toast'
import type { BillEditor } from '@/features/bill/editor'
import { billKinds } from '@rules/bill/kinds'
import { executedKind } from '@rules/bill/numbers'
import type { WithPartner } from '@rules/bill/types'
import { watch } from 'vue'
import type { GoodsBill } from './definition'

interface PartnerTerms {
  /** The title of the partner, such as 客户. */
  partner: string
  /** The lines have no discount of their own. */
  undiscounted?: boolean
  pricesHidden(): boolean
}

/**
 * Tells who chooses another partner what does not follow. Typed prices cannot be told from those that were proposed for
 * the former partner, so all of them stay. So do the links of called-in goods: one customer can order for another, but a
 * wrong order would count as delivered.
 */
export function usePartnerChange<B extends GoodsBill & WithPartner>(
  { bill, locked, definition }: BillEditor<B>,
  { partner, undiscounted, pricesHidden }: PartnerTerms,
): void {
  function keptTerms(): string {
    const { enable_price_tracking, enable_discount_tracking } = sysConfig()
    // Where prices are hidden, the server fills them in with the first save. Those of saved, copied and suggested lines
    // stay.
    const keepsPrices =
      !pricesHidden() || bill.value.lines.some(({ id, copiedId, suggestionId }) => id || copiedId || suggestionId)
    const kept = [enable_price_tracking && keepsPrices && '单价', enable_discount_tracking && !undiscounted && '折扣']
    return kept.filter(Boolean).join('和')
  }

  watch(
    [() => bill.value.draft, () => bill.value.hmxCompanyId],
    ([draft, chosen], [before, former]) => {
      const { lines } = bill.value
      if (draft !== before || !former || !chosen || locked.value || !lines.length) return
      const executed = executedKind(definition.kind.type ?? 0)
      const isCalledIn = lines.some(({ callDocumentType }) => Number(callDocumentType) === executed)
      const terms = keptTerms()
      const kept = [
        // Who sees no prices cannot correct them, but goods that he picks again have those of the new partner.
        terms && `已有商品的${terms}没有随${partner}更改${pricesHidden() ? '，可删除后重新选择' : ''}`,
        isCalledIn && `调入的商品仍计入所调的${billKinds[executed!].name}`,
      ].filter(Boolean)
      if (kept.length) showTextTimeout(`${kept.join('，')}，请核对`)
    },
    // At once, as lines that are called in with their partner have his prices.
    { flush: 'sync' },
  )
}

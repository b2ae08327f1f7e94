import { getAction } from '@/common/http/interface'
import { useRetry } from '@/common/http/retry'
import type { BillEditor } from '@/features/bill/editor'
import { outerFields } from '@/features/goods/materialCodes'
import type { PartnerGoods, WithPartner } from '@rules/bill/types'
import { computed, watch } from 'vue'
import type { GoodsBill } from './definition'

/** Reads the partner's own names and codes for the goods (客户料号) into the lines. */
export function usePartnerGoods<B extends GoodsBill & WithPartner>({ bill, locked, join }: BillEditor<B>): void {
  join({ derivedFields: outerFields.map(({ key }) => key) })
  const withRetry = useRetry()
  /** The codes that were read last, by goods, and their partner. Goods for which he has no code are in it, too. */
  let known = { partner: '', codes: new Map<string, PartnerGoods>() }

  function fillIn() {
    const { partner, codes } = known
    if (partner !== bill.value.hmxCompanyId) return
    for (const line of bill.value.lines) {
      const code = codes.get(line.goodsId)
      // Without a code of this partner, a line can still have that of another one. An audited bill stays as it was saved.
      if (code && (code.outerGoodsName || !locked.value)) for (const { key } of outerFields) line[key] = code[key]
    }
  }

  async function getCustomerMaterialCode(companyId: string, goodIds: string) {
    const path = '/hmxCustomerMaterialCode/hmxCustomerMaterialCode/getCustomerMaterialCodeByGroup'
    const { success, result } = await withRetry(() =>
      getAction<(PartnerGoods & { goodsId: string })[] | null>(path, { companyId, goodIds }),
    )
    if (!success || companyId !== bill.value.hmxCompanyId) return
    const codes = new Map<string, PartnerGoods>(goodIds.split(',').map((goodsId) => [goodsId, {}]))
    for (const code of result ?? []) codes.set(code.goodsId, code)
    known = { partner: companyId, codes }
    fillIn()
  }
  watch(
    [bill, () => bill.value.hmxCompanyId],
    ([shown, partner], [before]) => {
      // If another partner is chosen, the codes of the former one go at once. The user may save before the new ones are read.
      if (shown === before) known = { partner, codes: new Map(shown.lines.map(({ goodsId }) => [goodsId, {}])) }
      // The server sends the codes that a bill was saved with. If it is read again to be printed, the present ones stay.
      fillIn()
    },
    { flush: 'sync' },
  )

  // With repetitions, since a second line of the same goods needs its code, too.
  const goodIds = computed(() => bill.value.lines.map(({ goodsId }) => goodsId).join())
  watch([() => bill.value.hmxCompanyId, goodIds], ([partner, ids]) => {
    if (partner && ids) getCustomerMaterialCode(partner, [...new Set(ids.split(','))].join())
  })
}

import { getAction } from '@/common/http/interface'
import { useRetry } from '@/common/http/retry'
import type { BillEditor } from '@/features/bill/editor'
import { outerFields } from '@/features/goods/materialCodes'
import type { PartnerGoods, WithPartner } from '@rules/bill/types'
import { computed, watch } from 'vue'
import type { GoodsBill } from './definition'

/** Reads the partner's own names and codes for the goods (客户料号) into the lines. */
export function usePartnerGoods<B extends GoodsBill & WithPartner>({ bill, join }: BillEditor<B>): void {
  join({ derivedFields: outerFields.map(({ key }) => key) })
  const withRetry = useRetry()
  /** The codes that were read last, by goods, and their partner. */
  let known = { partner: '', codes: new Map<string, PartnerGoods>() }

  function fillIn() {
    const { partner, codes } = known
    if (partner !== bill.value.hmxCompanyId) return
    for (const line of bill.value.lines.filter(({ goodsId }) => codes.has(goodsId)))
      for (const { key } of outerFields) line[key] = codes.get(line.goodsId)![key]
  }

  async function getCustomerMaterialCode(companyId: string, goodIds: string) {
    const path = '/hmxCustomerMaterialCode/hmxCustomerMaterialCode/getCustomerMaterialCodeByGroup'
    const { success, result } = await withRetry(() =>
      getAction<(PartnerGoods & { goodsId: string })[] | null>(path, { companyId, goodIds }),
    )
    if (!success || companyId !== bill.value.hmxCompanyId) return
    known = { partner: companyId, codes: new Map(result?.map((code) => [code.goodsId, code])) }
    fillIn()
  }
  // The server sends the codes that the bill was saved with. When it is read again to be printed, the present ones stay.
  watch(bill, fillIn, { flush: 'sync' })

  // With repetitions, since a second line of the same goods needs its code, too.
  const goodIds = computed(() => bill.value.lines.map(({ goodsId }) => goodsId).join())
  watch([() => bill.value.hmxCompanyId, goodIds], ([partner, ids]) => {
    if (partner && ids) getCustomerMaterialCode(partner, [...new Set(ids.split(','))].join())
  })
}

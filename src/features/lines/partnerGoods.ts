import { getAction } from '@/common/http/interface'
import type { BillEditor } from '@/features/bill/editor'
import type { PartnerGoods, WithPartner } from '@rules/bill/types'
import { computed, watch } from 'vue'
import type { GoodsBill } from './definition'

export const partnerFields = [
  { field: 'outerGoodsName', title: '外部商品名称' },
  { field: 'outerGoodsNumber', title: '外部商品编码' },
  { field: 'outerGoodsSpecs', title: '外部商品规格' },
  { field: 'outerGoodsUnit', title: '外部单位' },
] as const

/** Reads the partner's own names and codes for the goods (客户料号) into the lines. */
export function usePartnerGoods<B extends GoodsBill & WithPartner>({ bill, join }: BillEditor<B>): void {
  join({ derivedFields: partnerFields.map(({ field }) => field) })

  async function getCustomerMaterialCode(companyId: string, goodIds: string) {
    const { success, result } = await getAction<(PartnerGoods & { goodsId: string })[] | null>(
      '/hmxCustomerMaterialCode/hmxCustomerMaterialCode/getCustomerMaterialCodeByGroup',
      { companyId, goodIds },
    )
    if (!success || companyId !== bill.value.hmxCompanyId) return
    const codes = new Map(result?.map((code) => [code.goodsId, code]))
    for (const line of bill.value.lines.filter(({ goodsId }) => codes.has(goodsId)))
      for (const { field } of partnerFields) line[field] = codes.get(line.goodsId)![field]
  }

  const goodIds = computed(() => [...new Set(bill.value.lines.map(({ goodsId }) => goodsId))].join())
  watch([() => bill.value.hmxCompanyId, goodIds], ([partner, ids]) => {
    if (partner && ids) getCustomerMaterialCode(partner, ids)
  })
}

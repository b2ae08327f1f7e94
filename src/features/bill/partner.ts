import { useRetry } from '@/common/http/retry'
import { hasCompany } from '@/common/utils/warehouses'
import { loadPartners } from '@/features/record/partners'
import { usePage } from '@/platform/page'
import type { Bill, WithPartner } from '@rules/bill/types'
import { watch } from 'vue'
import type { BillEditor } from './editor'

export type PartnerBill = Bill & WithPartner

/** Disables saving and auditing if the partner is stopped. */
export function usePartner<B extends PartnerBill>({ bill, join }: BillEditor<B>): void {
  const usable = () => hasCompany({ hmxCompanyId: bill.value.hmxCompanyId })
  join({ usable, outOfUse: () => (usable() ? undefined : `往来单位“${bill.value.hmxCompanyName}”已停用`) })
  const withRetry = useRetry()
  /** The partner may be newer than the phone's list of partners, or in use again. */
  const updatePartners = () => void (usable() || withRetry(loadPartners))
  watch(() => bill.value.hmxCompanyId, updatePartners)
  usePage().onShow(updatePartners)
}

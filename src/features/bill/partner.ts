import { hasCompany } from '@/common/utils/warehouses'
import { loadPartners } from '@/features/record/partners'
import type { Bill, WithPartner } from '@rules/bill/types'
import { watch } from 'vue'
import type { BillEditor } from './editor'

export type PartnerBill = Bill & WithPartner

/** A bill whose partner is out of use can only be looked at. */
export function usePartner<B extends PartnerBill>({ bill, join }: BillEditor<B>): void {
  const usable = () => hasCompany({ hmxCompanyId: bill.value.hmxCompanyId })
  join({ usable, outOfUse: () => (usable() ? undefined : `往来单位“${bill.value.hmxCompanyName}”已停用`) })
  // Somebody else may have added the partner since this phone has read them.
  watch(
    () => bill.value.hmxCompanyId,
    () => void (usable() || loadPartners()),
  )
}

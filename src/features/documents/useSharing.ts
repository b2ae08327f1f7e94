import { billKinds } from '@rules/bill/kinds'
import { showText } from '@/common/utils/toast'
import type { ReportRow } from '@/features/report/definition'
import type { Choices, Filter } from '@/features/report/filter'
import { confirms, withLoading } from '@/platform/dialogs'
import { usePage } from '@/platform/page'
import { billStatus } from '@rules/bill/types'
import { computed, shallowRef, watch } from 'vue'
import type { DocumentTab, Sharing } from './tab'

const status = 'orderStatus'
const audited = { value: String(billStatus.audited), text: '已审核' }

/** The filters while bills are chosen for sharing: only audited bills, and no preset filters. */
export const markingChoices = ({ initialChoices }: Sharing, current: Choices): Choices => ({
  ...Object.fromEntries(Object.entries(current).map(([key, choice]) => [key, choice?.setByPage ? undefined : choice])),
  ...initialChoices?.(),
  [status]: audited,
})

const offerAudited = (filter: Filter): Filter =>
  filter.key === status && filter.control === 'choose' ? { ...filter, options: [audited], all: undefined } : filter

export const onlyAudited = (tab: DocumentTab): DocumentTab => ({
  ...tab,
  bar: tab.bar?.map(offerAudited),
  panel: tab.panel?.map(offerAudited),
})

interface MarkedList {
  records: ReportRow[]
  complete: boolean
  loadRest(): Promise<void>
}

/** Chooses bills in a list and shares them together. */
export function useSharing(list: () => MarkedList) {
  const page = usePage()
  /** The ids of the chosen bills. Undefined while the user is not choosing. */
  const marked = shallowRef<Set<string>>()
  const all = computed(() => list()?.records.map(({ id }) => id!) ?? [])
  const everyMarked = computed(() => marked.value?.size === all.value.length && list().complete)

  // Bills that are no longer listed are no longer chosen. A list that is still loading can be empty for a while.
  watch([all, () => list()?.complete], ([ids, complete]) => {
    if (ids.length || complete) marked.value &&= new Set(ids.filter((id) => marked.value!.has(id)))
  })

  return {
    marked,
    everyMarked,
    /** Chooses all bills, including those that are not loaded yet, or none if all were chosen. */
    async markAll() {
      const none = everyMarked.value
      if (!none) await withLoading(list().loadRest())
      if (marked.value) marked.value = new Set(none ? [] : all.value)
    },

    toggle(id: string) {
      const ids = new Set(marked.value)
      if (!ids.delete(id)) ids.add(id)
      marked.value = ids
    },

    async share({ type: orderType }: Sharing) {
      const bills = list().records.filter(({ id }) => marked.value?.has(id!))
      if (!bills.length) return showText('请选择要分享的单据')
      // One link shows them all, so a wrong row would tell a customer the prices of another.
      const partners = new Map(bills.map((bill) => [bill.hmxCompanyId, String(bill.hmxCompanyId_dictText)]))
      const names = [...partners.values()].slice(0, 3).join('、')
      const customers = `${names}${partners.size > 3 ? `等${partners.size}个客户` : ''}`
      const content = `收到分享的人能看到${customers}的全部所选单据。`
      if (partners.size > 1 && !(await confirms({ content, confirmText: '分享' }))) return
      const [billId, billType] = [bills.map(({ id }) => id).join(), billKinds[orderType].abbr]
      page.open('/pages/sharingSettings/sharingSettings', { billId, billType, orderType })
    },
  }
}

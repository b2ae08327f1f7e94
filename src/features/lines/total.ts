import { useSum } from '@/features/bill/sum'
import type { BillLine } from '@rules/bill/types'
import type { Ref } from 'vue'

/** What the lines come to. */
export const useTotal = (lines: Readonly<Ref<BillLine[]>>) =>
  useSum(
    () => lines.value,
    ({ allPrice }) => allPrice,
  )

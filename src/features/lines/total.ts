import { useSum } from '@/features/bill/sum'
import type { BillLine } from '@rules/bill/types'
import type { Ref } from 'vue'

/** The sum of the line amounts. */
export const useTotal = (lines: Readonly<Ref<BillLine[]>>) =>
  useSum(
    () => lines.value,
    ({ allPrice }) => allPrice,
  )

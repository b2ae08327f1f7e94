import { confirmation } from '@/features/bill/statusCommands'
import { showDialog } from '@/platform/dialogs'
import { watch, type Ref } from 'vue'

/** Asks before amounts that the user has typed are overwritten. Those that were opened or allocated are no loss. */
export function overwriting<B>(bill: Ref<B>, amountsOf: (bill: B) => number[]) {
  let known: number[] = []
  const noteAmounts = () => void (known = amountsOf(bill.value))
  watch(bill, noteAmounts, { immediate: true })
  return {
    mayOverwrite: async (question: string): Promise<boolean> =>
      amountsOf(bill.value).every((amount, index) => !amount || amount === known[index]) ||
      showDialog(confirmation(question, '提示信息')),
    noteAllocation: noteAmounts,
  }
}

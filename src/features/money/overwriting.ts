import { confirmation } from '@/features/bill/statusCommands'
import { showDialog } from '@/platform/dialogs'

/** Asks before amounts that the user has typed are overwritten. Those of the last allocation are no loss. */
export function overwriting(amounts: () => number[]) {
  let allocated: number[] = []
  return {
    mayOverwrite: async (question: string): Promise<boolean> =>
      amounts().every((amount, index) => !amount || amount === allocated[index]) ||
      showDialog(confirmation(question, '提示信息')),
    noteAllocation: () => void (allocated = amounts()),
  }
}

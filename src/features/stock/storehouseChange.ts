import { confirmation } from '@/features/bill/statusCommands'
import type { GoodsBill } from '@/features/lines/definition'
import { showDialog } from '@/platform/dialogs'

/** Changes the warehouse of a bill if the user agrees to remove the lines, which apply only to the old warehouse. */
export async function changeAndClearLines(bill: GoodsBill, hmxStorehouseId: string): Promise<void> {
  if (hmxStorehouseId === bill.hmxStorehouseId) return
  if (bill.lines.length && !(await showDialog(confirmation('更改仓库将清空明细是否继续')))) return
  Object.assign(bill, { hmxStorehouseId, lines: [] })
}

/** Changes the warehouse of a bill and asks whether to change it in the lines, too. */
export async function changeAndOfferLines(bill: GoodsBill, hmxStorehouseId: string): Promise<void> {
  bill.hmxStorehouseId = hmxStorehouseId
  if (bill.lines.length && (await showDialog(confirmation('是否更新单据明细中的仓库？'))))
    // The usable stock was that of the old warehouse. The next save brings the new one.
    bill.lines.forEach((line) => Object.assign(line, { hmxStorehouseId, useNumber: undefined }))
}

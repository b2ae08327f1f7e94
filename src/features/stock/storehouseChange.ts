import { confirmation } from '@/features/bill/statusCommands'
import type { GoodsBill } from '@/features/lines/definition'
import { showDialog } from '@/platform/dialogs'

/** Changes the warehouse of a bill whose lines only apply to the old warehouse, so they are removed. */
export async function changeAndEmpty(bill: GoodsBill, hmxStorehouseId: string): Promise<void> {
  if (hmxStorehouseId === bill.hmxStorehouseId) return
  if (bill.lines.length && !(await showDialog(confirmation('更改仓库将清空明细是否继续')))) return
  Object.assign(bill, { hmxStorehouseId, lines: [] })
}

/** Changes the warehouse of a bill, and offers to change it in the lines too. */
export async function changeAndOffer(bill: GoodsBill, hmxStorehouseId: string): Promise<void> {
  bill.hmxStorehouseId = hmxStorehouseId
  if (bill.lines.length && (await showDialog(confirmation('是否更新单据明细中的仓库？'))))
    bill.lines.forEach((line) => (line.hmxStorehouseId = hmxStorehouseId))
}

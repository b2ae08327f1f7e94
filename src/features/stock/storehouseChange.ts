import { confirmation } from '@/features/bill/statusCommands'
import type { GoodsBill } from '@/features/lines/definition'
import { showDialog } from '@/platform/dialogs'

/** For lines that say something about one warehouse, and nothing about another. */
export async function changeAndEmpty(bill: GoodsBill, hmxStorehouseId: string): Promise<void> {
  if (hmxStorehouseId === bill.hmxStorehouseId) return
  if (bill.lines.length && !(await showDialog(confirmation('更改仓库将清空明细是否继续')))) return
  Object.assign(bill, { hmxStorehouseId, lines: [] })
}

/** For lines that have a warehouse of their own. */
export async function changeAndOffer(bill: GoodsBill, hmxStorehouseId: string): Promise<void> {
  bill.hmxStorehouseId = hmxStorehouseId
  if (bill.lines.length && (await showDialog(confirmation('是否更新单据明细中的仓库？'))))
    bill.lines.forEach((line) => (line.hmxStorehouseId = hmxStorehouseId))
}

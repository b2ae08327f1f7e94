import { handlePagePermissions } from '@/common/utils/permissions'
import { showToast } from '@/platform/dialogs'
import { navigateTo, type Params } from '@/platform/stack'
import { delays } from '@/platform/timing'
import { billKinds, type BillKind } from '@rules/bill/kinds'
import { billGroups } from '@rules/bill/numbers'

export const mayView = ({ menu }: Pick<BillKind, 'menu'>) => handlePagePermissions(menu)

function open(kind: BillKind, params: Params) {
  if (mayView(kind)) navigateTo(kind.page, params)
  else showToast(`没有查看${kind.name}的权限`, delays.noticeToast)
}

/** Opens a bill in the editor of its kind. */
export function toBillDetail(type: unknown, id: unknown): void {
  const kind = billKinds[Number(type)]
  if (!kind) return showToast('不支持的单据类型', delays.noticeToast)
  if (id) open(kind, { id })
}

/** The same for a kind that is known. The editors of stock bills are told theirs as `billId`. */
export function openBill(type: number, id: unknown): void {
  open(billKinds[type], billGroups.stock.includes(type) ? { billId: id } : { id })
}

export const bears = (number: unknown, abbreviation: string) => String(number).toLowerCase().includes(abbreviation)

/** Opens a bill in the editor of the first of these kinds whose abbreviation stands in its number. */
export function openByNumber(types: number[], number: unknown, id: unknown): void {
  const kind = types.map((type) => billKinds[type]).find(({ abbr }) => bears(number, abbr))
  if (kind) open(kind, { id })
  else showToast('暂不支持查看该单据', delays.toast)
}

import { handlePagePermissions, handlePermissions } from '@/common/utils/permissions'
import { showToast } from '@/platform/dialogs'
import { navigateTo, type Params } from '@/platform/stack'
import { delays } from '@/platform/timing'
import { billKinds, type BillKind } from '@rules/bill/kinds'
import { billGroups } from '@rules/bill/numbers'

export const mayView = ({ menu }: Pick<BillKind, 'menu'>) => handlePagePermissions(menu)

/** Whether the user may enter a bill of the type `made` with the goods of an order. */
export const mayGenerate = (order: number, made: number) =>
  mayView(billKinds[order]) && handlePermissions(billKinds[made].menu).XinZeng

/** Opens a page with bills of this type, by default the editor. Tells a user who may not view them. */
export function openFor(kind: BillKind, params: Params, path = kind.page): void {
  if (mayView(kind)) navigateTo(path, params)
  else showToast(`没有查看${kind.name}的权限`, delays.noticeToast)
}

/** Opens a bill of any type in its editor. */
export function toBillDetail(type: unknown, id: unknown): void {
  const kind = billKinds[Number(type)]
  if (!kind) return showToast('不支持的单据类型', delays.noticeToast)
  if (id) openFor(kind, { id })
}

/** Opens a bill of a known type. The editors of stock bills expect the id as `billId`. */
export function openBill(type: number, id: unknown): void {
  openFor(billKinds[type], billGroups.stock.includes(type) ? { billId: id } : { id })
}

export const hasAbbreviation = (number: unknown, abbreviation: string) =>
  String(number).toLowerCase().includes(abbreviation)

/** Opens a bill whose type is recognised by the abbreviation in its number. */
export function openByNumber(types: number[], number: unknown, id: unknown): void {
  const kind = types.map((type) => billKinds[type]).find(({ abbr }) => hasAbbreviation(number, abbr))
  if (kind) openFor(kind, { id })
  else showToast('暂不支持查看该单据', delays.toast)
}

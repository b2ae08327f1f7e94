import { showToast } from '@/platform/dialogs'
import { navigateTo } from '@/platform/stack'
import { delays } from '@/platform/timing'
import { billKinds } from '@rules/bill/kinds'

/** Opens a bill in the editor of its kind. */
export function toBillDetail(type: unknown, id: unknown): void {
  const kind = billKinds[Number(type)]
  if (!kind) return showToast('不支持的单据类型', delays.noticeToast)
  if (id) navigateTo(kind.page, { id })
}

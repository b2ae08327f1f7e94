import { nameInList } from '@/features/goods/names'
import { mayEdit, mayEnter } from '@/features/bill/checks'
import type { Check } from '@/features/bill/definition'
import type { GoodsBill } from '@/features/lines/definition'

/** Checks the right to edit a saved bill, or to create a new one. */
export const mayWrite: Check = (bill, may) => (bill.id ? mayEdit : mayEnter)(bill, may)

export const hasQuantities: Check<GoodsBill> = ({ lines }) => {
  const empty = lines.find(({ number }) => !(number > 0))
  if (!empty) return false
  return `[${nameInList(empty)}]${empty.number < 0 ? '数量不能为负' : '数量不能为0'}，请输入！`
}

import { showText } from '@/common/utils/toast'
import { handlePermissions } from '@/common/utils/permissions'
import { showDialog } from '@/platform/dialogs'
import type { Bill } from '@rules/bill/types'
import { computed, inject, provide, shallowReactive, shallowRef } from 'vue'
import { walkThrough } from './browsing'
import { useBillCommands } from './commands'
import { billWords, type BillDefinition, type EditorPart } from './definition'
import { copyOf, useBillState } from './state'
import { withOwnMessage } from './confirmations'
import { unsaved, useLeaving } from './leaving'
import { useLoading } from './loading'
import { confirmation } from './statusCommands'

/**
 * The editor that all kinds of bills share. What only some bills have joins it as an `EditorPart`.
 * The components of the page get the editor from `useBill`.
 */

const key = Symbol('bill')
export const useBill = <B extends Bill = Bill>() => inject<BillEditor<B>>(key)!
export type BillEditor<B extends Bill = Bill> = ReturnType<typeof useBillEditor<B>>

/** Makes the components below editable although the bill is locked. */
export const unlockBelow = () => provide(key, { ...useBill(), locked: computed(() => false) })

export function useBillEditor<B extends Bill>(definition: BillDefinition<B>) {
  const { kind, requests } = definition
  const words = { ...billWords, ...definition.words }
  const may = computed(() => handlePermissions(kind.menu))

  const parts = shallowReactive<EditorPart[]>([])
  const usable = computed(() => parts.every((part) => part.usable?.() ?? true))
  const outOfUse = computed(() => parts.flatMap((part) => part.outOfUse?.() ?? []))
  const held = useBillState(definition, () => parts.flatMap(({ derivedFields = [] }) => derivedFields))
  const { show, handleData, getOrderDetailById, showAsItIs } = useLoading(definition, held)
  const walk = walkThrough(kind.path, requests.browse, words)
  const mayLeave = useLeaving(held, parts)

  function startAnew(given: Partial<B> = {}) {
    walk.end()
    show({ ...held.blank(), ...given })
  }

  async function switchoverBill(direction: 1 | 2) {
    if (!(await mayLeave(unsaved))) return
    const found = await walk.step(direction, held.bill.value).catch(withOwnMessage(words, '获取单据数据'))
    if (found) handleData(found)
  }

  async function handleCopyBill() {
    if (words.copy && !(await showDialog(confirmation(words.copy)))) return
    walk.end()
    held.bill.value = copyOf(held.bill.value, definition)
    showText(words.copied)
  }

  const host = { ...held, words, parts, may, usable, load: handleData, showAsItIs, startAnew }
  const editor = {
    ...held,
    ...useBillCommands(definition, host),
    definition,
    may,
    usable,
    outOfUse,
    startAnew,
    getOrderDetailById,
    switchoverBill,
    handleCopyBill,
    join: (part: EditorPart) => void parts.push(part),
    /** Set by `BillFrame`. */
    output: shallowRef<{ print(): void; share(): void } | null>(),
    walkFromNewest: walk.fromNewest,
    onNewOrder: async () => void ((await mayLeave(`${unsaved}，`)) && startAnew()),
  }
  provide(key, editor)
  return editor
}

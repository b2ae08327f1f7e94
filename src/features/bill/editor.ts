import { getAction, SignedOut } from '@/common/http/interface'
import { showText } from '@/common/utils/toast'
import { handlePermissions } from '@/common/utils/permissions'
import { confirms, showDialog } from '@/platform/dialogs'
import { randomName } from '@/platform/names'
import { usePage } from '@/platform/page'
import type { Bill, ExtensionField } from '@rules/bill/types'
import { computed, inject, provide, shallowReactive, shallowRef } from 'vue'
import { walkThrough } from './browsing'
import { useBillCommands } from './commands'
import { billWords, type BillDefinition, type EditorPart } from './definition'
import { copyOf, useHeldBill, type HeldBill } from './held'
import { reworded } from './insist'
import { unsaved, useLeaving } from './leaving'
import { sure } from './statusCommands'
import type { Wire } from './wire'

/**
 * What the editor of every bill does. What only some bills have joins it as a part;
 * the blocks of the page find it by `useBill`.
 */

const key = Symbol('bill')
export const useBill = <B extends Bill = Bill>() => inject<BillEditor<B>>(key)!
export type BillEditor<B extends Bill = Bill> = ReturnType<typeof useBillEditor<B>>

/** The blocks below take entries though the bill is locked. */
export const unlockBelow = () => provide(key, { ...useBill(), locked: computed(() => false) })

/** The settings of the fields may have changed; what the user has entered stays. */
function useExtensionFields<B extends Bill>({ kind }: BillDefinition<B>, held: HeldBill<B>) {
  const { bill } = held
  async function getExtendDataList() {
    if (!kind.group) return
    const shown = bill.value
    const { code, result } = await getAction<ExtensionField[] | null>('/hmxOrderExtendField/hmxOrderExtendField/list', {
      orderType: kind.group,
    })
    if (code !== 200 || shown !== bill.value) return
    const entered = new Map(shown.extendFields.map(({ fieldName, fieldValue }) => [fieldName, fieldValue]))
    const withValue = (field: ExtensionField) => ({
      ...field,
      fieldValue: entered.get(field.fieldName) ?? field.fieldValue ?? '',
    })
    held.quietly(() => (shown.extendFields = (result ?? []).map(withValue)))
  }
  usePage().on('refreshExtendData', getExtendDataList)

  return getExtendDataList
}

export function useBillEditor<B extends Bill>(definition: BillDefinition<B>) {
  const { kind, requests } = definition
  const words = { ...billWords, ...definition.words }
  const page = usePage<{ id?: string }>()
  const may = computed(() => handlePermissions(kind.menu))

  const parts = shallowReactive<EditorPart[]>([])
  const usable = computed(() => parts.every((part) => part.usable?.() ?? true))
  const held = useHeldBill(definition, () => parts.flatMap(({ told = [] }) => told))
  const { bill, locked, changed } = held
  const walk = walkThrough(kind.path, requests.browse, words)
  const getExtendDataList = useExtensionFields(definition, held)
  const mayLeave = useLeaving(held, parts)

  function show(next: B) {
    bill.value = next
    held.settle()
    if (!next.extendFields.length) getExtendDataList()
  }

  /** The work on the bill has the phone's own name, which outlives its saving. */
  const handleData = (reply: Wire, draft = randomName()) => show({ ...definition.read(reply), draft })

  function startAnew(given: Partial<B> = {}) {
    walk.end()
    show({ ...held.blank(), ...given })
  }

  const read = (id: string) => getAction<Wire>(`${kind.path}/${requests.read}`, { id }, true)

  /** A bill that did not come is asked for again: an empty one in its place would be written twice. */
  async function getOrderDetailById(id: string): Promise<void> {
    const reply = await read(id).catch((error: Error) => {
      if (error instanceof SignedOut) throw error
      return { code: 0, message: error.message, result: null }
    })
    if (reply.code === 200 && reply.result) return handleData(reply.result)
    const question = { title: '单据没有加载出来', content: reply.message, confirmText: '重试' }
    if (await confirms(question)) return getOrderDetailById(id)
    page.back()
  }

  /** What the server refuses may have happened already, when its answer was lost. */
  async function showAsItIs() {
    const { id, status, revision, draft } = bill.value
    const { code, result } = await read(id)
    if (code !== 200 || bill.value.id !== id) return
    const now = definition.read(result)
    if (locked.value || now.status !== status || (now.revision !== revision && !changed())) handleData(result, draft)
  }

  async function switchoverBill(direction: 1 | 2) {
    const found =
      (await mayLeave(unsaved)) && (await walk.step(direction, bill.value).catch(reworded(words, '获取单据数据')))
    if (found) handleData(found)
  }

  async function handleCopyBill() {
    if (words.copy && !(await showDialog(sure(words.copy)))) return
    walk.end()
    bill.value = copyOf(bill.value, definition)
    showText(words.copied)
  }

  const host = { ...held, words, parts, may, usable, load: handleData, showAsItIs, startAnew }
  const editor = {
    ...held,
    ...useBillCommands(definition, host),
    definition,
    may,
    usable,
    join: (part: EditorPart) => void parts.push(part),
    /** Set by the frame of the page. */
    output: shallowRef<{ print(): void; share(): void } | null>(),
    startAnew,
    handleData,
    getOrderDetailById,
    switchoverBill,
    walkFromNewest: walk.fromNewest,
    handleCopyBill,
    onNewOrder: async () => void ((await mayLeave(`${unsaved}，`)) && startAnew()),
  }
  provide(key, editor)

  if (page.params.id) getOrderDetailById(page.params.id)
  else getExtendDataList()
  return editor
}

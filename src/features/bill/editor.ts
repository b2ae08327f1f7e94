import { loadParameters } from '@/common/utils/accountBooks'
import { showText } from '@/common/utils/toast'
import { handlePermissions } from '@/common/utils/permissions'
import { showDialog } from '@/platform/dialogs'
import { usePage } from '@/platform/page'
import { getOrderStatusText } from '@rules/bill/status'
import { billStatus, type Bill, type BillLine } from '@rules/bill/types'
import { computed, inject, provide, shallowReactive, shallowRef } from 'vue'
import { billBrowser } from './browsing'
import type { EditorCore } from './commandRunner'
import { useBillCommands } from './commands'
import { billWords, type BillDefinition, type EditorPart } from './definition'
import { copyOf, useBillState } from './state'
import { unsaved, useUnsavedGuard } from './unsavedGuard'
import { useLoading } from './loading'
import { confirmation } from './statusCommands'

/**
 * The editor that all kinds of bills share. Each kind gives it a `BillDefinition`; what only some kinds have, such as
 * goods lines or a partner, joins it as an `EditorPart`. The components of the page get the editor from `useBill`.
 */

const key = Symbol('bill')
export const useBill = <B extends Bill = Bill>() => inject<BillEditor<B>>(key)!
export type BillEditor<B extends Bill = Bill> = ReturnType<typeof useBillEditor<B>>

/** Whether lines of a bill were called in from others, such as an order. */
const callsBills = ({ lines = [] }: Bill & { lines?: Partial<BillLine>[] }) =>
  lines.some(({ callDocumentId }) => callDocumentId)

/** Makes the components below editable although the bill is locked. */
export const unlockBelow = () => provide(key, { ...useBill(), locked: computed(() => false) })

/** Some phones stay on bills all day, and never come by the home page, which reads the parameters, too. */
const followParameters = () => void loadParameters().catch(() => undefined)

/** Puts a copy of the bill on the page. Returns false if the user declines. */
async function showCopy<B extends Bill>(
  definition: BillDefinition<B>,
  { bill, isEdited, words }: EditorCore<B>,
): Promise<boolean> {
  // The page goes on with the copy, so unsaved corrections never reach the stored bill.
  const question = bill.value.id && isEdited() ? words.copyEdited : words.copy
  if (question && !(await showDialog(confirmation(question)))) return false
  const wasCalledIn = callsBills(bill.value)
  bill.value = copyOf(bill.value, definition)
  // Else an order whose delivery is reversed and copied would stay open, and be delivered again.
  const isCutOff = wasCalledIn && !callsBills(bill.value)
  showText(isCutOff ? `${words.copied}。新单据没有调用原来的订单或单据，如有需要请重新调单` : words.copied)
  return true
}

/**
 * Uses the stored bill, as papers and checks do. If the user has changed it since, he must save it first. If somebody
 * else has, the page shows that version before, and stops if the bill no longer counts. Without a connection, it uses
 * what it has.
 */
async function withStoredBill<B extends Bill>(
  { bill, isEdited, reloadUnlessEdited, words }: EditorCore<B>,
  postscriptStored: () => unknown,
  use: () => unknown,
) {
  // Else the bill could be read without a postscript that was typed just before.
  await postscriptStored()
  const { id, status } = bill.value
  if (id && !isEdited()) await reloadUnlessEdited().catch(() => undefined)
  // A scan may have changed the bill meanwhile.
  if (isEdited()) return showText(words.saveFirst)
  const { status: present } = bill.value
  if (present !== status && [billStatus.voided, billStatus.reversed].includes(present))
    return showText(`单据${getOrderStatusText(present)}`)
  use()
}

export function useBillEditor<B extends Bill>(definition: BillDefinition<B>) {
  const { kind, requests } = definition
  const words = { ...billWords, ...definition.words }
  const parts = shallowReactive<EditorPart[]>([])
  const state = useBillState(definition, () => parts.flatMap(({ derivedFields = [] }) => derivedFields))
  const { show, ...loading } = useLoading(definition, state)
  const page = usePage()
  const browser = billBrowser(kind.path, requests.browse, words)
  const mayLeave = useUnsavedGuard(state, parts)

  followParameters()

  function startAnew(fields: Partial<B> = {}) {
    followParameters()
    browser.restart()
    show({ ...state.blank(), ...fields })
  }

  const core = {
    ...state,
    ...loading,
    words,
    parts,
    /** The rights of the user for this kind of bill. */
    may: computed(() => handlePermissions(kind.menu)),
    usable: computed(() => parts.every((part) => part.usable?.() ?? true)),
    startAnew,
  }

  async function switchoverBill(direction: 1 | 2) {
    if (await mayLeave(unsaved)) await browser.show(direction, state.bill, loading.handleData)
  }

  async function handleCopyBill() {
    if (!(await showCopy(definition, core))) return
    browser.restart()
    // A field that was added to the settings since belongs to a new bill, too.
    loading.getExtendDataList()
  }

  const commands = useBillCommands(definition, core)
  const editor = {
    ...core,
    ...commands,
    definition,
    /** Names the stopped records of the bill, such as its partner. */
    outOfUse: computed(() => parts.flatMap((part) => part.outOfUse?.() ?? [])),
    switchoverBill: (direction: 1 | 2) => loading.opens(switchoverBill(direction)),
    handleCopyBill,
    withStored: (use: () => unknown) => withStoredBill(core, commands.postscriptStored, () => page.isOpen() && use()),
    join: (part: EditorPart) => void parts.push(part),
    /** Set by `BillFrame`. */
    output: shallowRef<{ print(): void; share(): void } | null>(),
    /** Lets 上一单 and 下一单 start from the bill on the page, which has just been saved. */
    browseFromNewest: browser.fromNewest,
    onNewOrder: async () => void ((await mayLeave(`${unsaved}，`)) && startAnew()),
  }
  provide(key, editor)
  return editor
}

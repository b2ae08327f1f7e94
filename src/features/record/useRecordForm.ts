import type { Reply } from '@/common/http/interface'
import { showText } from '@/common/utils/toast'
import { ask, withLoading } from '@/platform/dialogs'
import { guardForm } from '@/platform/unsaved'
import { computed, reactive, ref, type Ref } from 'vue'
import { initialsFilled } from './initials'
import { mayChange, type Guarded } from './rights'

/** What differs between the editors of master records. */
interface FormDefinition<T> {
  rights: Guarded
  /** The page first reads a stored record, and calls `show` with it: to change it, or to make a copy. */
  awaits?: 'change' | 'copy'
  /** Makes an empty record. */
  blank(): T
  /** The part of the record that the user enters. Without it, the whole record. */
  entered?(record: T): unknown
  /** Whether a new record has input, so that the user is asked before it is discarded. */
  hasInput(record: T): boolean
  /** Whether the record can be saved. If not, shows the reason. It can also ask the user. */
  validate(record: T): boolean | Promise<boolean>
  send(record: T): Promise<Reply>
  /** Sends the events by which the pages below hear of the saved record. */
  announce(record: T): void
}

const saveFirst = { content: '页面已有数据，是否保存？', confirmText: '保存', cancelText: '不保存', showCancel: true }

/** The state of the page that edits a master record, and its commands: show a record, save it, or begin a new one. */
export function useRecordForm<T extends { id?: string }>(record: Ref<T>, definition: FormDefinition<T>) {
  const { rights, awaits, blank, entered = (whole) => whole, send, announce } = definition
  const loaded = ref(!awaits)
  const saved = ref(false)
  const isStored = computed(() => (loaded.value ? Boolean(record.value.id) : awaits === 'change'))
  const markSaved = guardForm(() => entered(record.value))

  function show(next: T) {
    record.value = next
    loaded.value = true
    markSaved()
  }

  /** Saves the record. If it cannot be saved, shows the reason and returns undefined. */
  async function save(): Promise<Reply | void> {
    await initialsFilled()
    if (!mayChange(rights, record.value.id ? 'XiuGai' : 'XinZeng') || !(await definition.validate(record.value))) return
    const reply = await withLoading(send(record.value))
    if (!reply.success) return showText(reply.message)
    markSaved()
    announce(record.value)
    return reply
  }

  async function confirmSave() {
    saved.value = Boolean(await save())
  }

  /**
   * Shows an empty record. If a new one is being entered, the user can save it instead, which closes the page. One that has
   * just been saved is only shown until the page closes, so he is not asked, and the page stays open for the next one.
   */
  async function startAnew() {
    const isEntering = !isStored.value && !saved.value && definition.hasInput(record.value)
    const saves = isEntering && (await ask(saveFirst))
    if (saves) return confirmSave()
    // The back key only closes the question.
    if (saves === undefined) return
    saved.value = false
    show(blank())
  }

  const maySave = computed(() => loaded.value && !saved.value)
  const hideBanner = () => (saved.value = false)
  return reactive({
    menu: rights.menu,
    isStored,
    loaded,
    maySave,
    saved,
    hideBanner,
    show,
    save,
    confirmSave,
    startAnew,
  })
}

export type RecordForm = Omit<ReturnType<typeof useRecordForm>, 'show'>

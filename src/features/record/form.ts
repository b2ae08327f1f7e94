import type { Reply } from '@/common/http/interface'
import { showText } from '@/common/utils/toast'
import { confirms, withLoading } from '@/platform/dialogs'
import { randomName } from '@/platform/names'
import { guardForm } from '@/platform/unsaved'
import { computed, reactive, ref, type Ref } from 'vue'
import { mayChange, type Guarded } from './rights'

/** What the page that writes a master record has of its own. */
interface FormDefinition<T> {
  rights: Guarded
  /** The page waits for a stored record, to change it or to copy it. */
  awaits?: 'change' | 'copy'
  blank(): T
  /** What the user has entered, where that is not the whole record. */
  entered?(record: T): unknown
  /** A new one has come so far that the user is asked before it is dropped. */
  isBegun(record: T): boolean
  /** Tells the user what keeps it from being saved. */
  accepts(record: T): boolean
  send(record: T, draft: string): Promise<Reply>
  /** Tells the pages below that it is saved. */
  announce(record: T): void
}

const saveFirst = { content: '页面已有数据，是否保存？', confirmText: '保存' }

/** The way of a record on its page: it is shown, saved, or dropped for a new one. */
export function useRecordForm<T extends { id?: string }>(record: Ref<T>, definition: FormDefinition<T>) {
  const { rights, awaits, blank, entered = (whole) => whole, isBegun, accepts, send, announce } = definition
  /** A record that is saved again because no answer came bears the same one, by which the server knows it. */
  let draft = randomName()
  const loaded = ref(!awaits)
  const saved = ref(false)
  const isStored = computed(() => (loaded.value ? Boolean(record.value.id) : awaits === 'change'))
  const markKept = guardForm(() => entered(record.value))

  function show(next: T) {
    record.value = next
    draft = randomName()
    loaded.value = true
    markKept()
  }

  /** Nothing when the record is not saved, and the user has been told why. */
  async function save(): Promise<Reply | void> {
    if (!mayChange(rights, record.value.id ? 'XiuGai' : 'XinZeng') || !accepts(record.value)) return
    const reply = await withLoading(send(record.value, draft))
    if (!reply.success) return showText(reply.message)
    markKept()
    announce(record.value)
    return reply
  }

  async function confirmSave() {
    saved.value = Boolean(await save())
  }

  async function startAnew() {
    if (!isStored.value && isBegun(record.value) && (await confirms(saveFirst))) await confirmSave()
    else show(blank())
  }

  const maySave = computed(() => loaded.value && !saved.value)
  const hideBanner = () => (saved.value = false)
  return reactive({ menu: rights.menu, isStored, maySave, saved, hideBanner, show, save, confirmSave, startAnew })
}

export type RecordForm = Omit<ReturnType<typeof useRecordForm>, 'show'>

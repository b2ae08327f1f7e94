import type { Data, Method, Reply } from '@/common/http/interface'
import type { Option } from '@/components/option'
import type { Params } from '@/platform/stack'
import type { State } from '@rules/states'
import type { Guarded } from './rights'

/** A master record as the server sends it; coded fields bring their text as `field_dictText`. */
export interface MasterRecord {
  id?: string
  [field: string]: unknown
}

/** The options themselves, or how to get them from the server. */
export type Options = Option[] | (() => Option[] | Promise<Option[]>)

/** Another page on which the user picks the value, and the event with which it answers. */
export interface Picker {
  page: string
  params?: Params
  answer: string
  /** What the answer changes in the record or the filter. */
  take(payload: never, record: MasterRecord): MasterRecord | undefined
}

export interface Field {
  key: string
  label: string
  /** Its name in a hint or a message, where the label does not read well there. */
  called?: string
  required?: boolean
  /** A line of text unless something else is named. A switch writes 1 or 0; `numeric` only asks for that keyboard. */
  control?: 'area' | 'numeric' | 'digits' | 'decimal' | 'region' | 'switch'
  options?: Options
  picker?: Picker
  maxLength?: number
  /** Worked out by the server. */
  fixed?: boolean
}

/** Fields that stand together. A card with a switch shows them while the switch is on. */
interface Card {
  title: string
  note?: string
  switch?: string
  fields: Field[]
}

/** A choice that narrows a list. */
export interface Filter {
  key: string
  label: string
  options?: Options
  picker?: Picker
  /** A new record starts with what is chosen. */
  presets?: boolean
}

/** What the user may do with the selected records of a list. */
interface BatchCalls {
  remove(ids: string[]): Promise<Reply>
  /** A list sends the code of the state as a number, the page of one record as text. */
  setState(ids: string[], code: number | string): Promise<Reply>
  /** What keeps a list from changing the state of these records. */
  stateFault?(ids: string[]): string | undefined
  move?: Picker & { send(ids: string[], payload: never): Promise<Reply> }
}

/** One kind of master record: how it is called, kept, listed and drawn. */
export interface RecordKind extends Guarded {
  title: string
  /** The server's path, without the action. */
  path: string
  name: string
  /** Filled with the initials of the name. */
  pinyin: string
  phone?: string
  /** What a new record starts with. */
  blank?: MasterRecord
  /** What keeps a record from being saved, ahead of the usual checks. */
  faultOf?(record: MasterRecord): string | undefined
  state: State
  /** Adds to a record that was read what the server sends only when it is asked for it. */
  complete?(record: MasterRecord): Promise<MasterRecord>
  cards: Card[]
  /** Sent after a record was saved; lists below reload on it. */
  saved: string
  /** What a copy does not take from its source, such as amounts from before the first bill. */
  notCopied?: MasterRecord
  /**
   * The editor is told which record it shall load under `id`, unless another key is named. It also adds, unless
   * another page does.
   */
  pages: { editor: string; adder?: string; view: string; editorKey?: string }
  save: { add: readonly [Method, string]; edit: readonly [Method, string] }
  list: {
    action: string
    search: string
    /** The title while the records are managed, where that is not their own with 管理 behind it. */
    managed?: string
    pageSize?: number
    /** What it is narrowed by before the user has chosen anything. */
    start?: MasterRecord
    /** The request key that asks for stopped records too. */
    showStopped: string
    /** What it says for that and for those in use alone, where that is not 1 and 0. */
    shown?: [all: string, inUse: string]
    /** What the server is asked, where that is not the search text and the filters as they are. */
    request?(narrowed: MasterRecord): MasterRecord
    /** What the records are called in a question or a hint. */
    called?: string
    filters: Filter[]
    batch: BatchCalls
    /** Hears of every page of records that has come. */
    loaded?(records: MasterRecord[]): void
    /** What a picked record answers to the page that asked. */
    answer?(record: MasterRecord, from?: string): { event: string; payload: Data }
  }
}

/** As much of a kind as its list needs. */
export type ListedKind = Guarded & Pick<RecordKind, 'title' | 'path' | 'name' | 'state' | 'saved' | 'pages' | 'list'>

/** The five fields that are free for whatever a business wants to note. */
export const extensionFields = (start: string): Field[] =>
  [...'一二三四五'].map((number, index) => ({ key: `${start}${index + 1}`, label: `扩展属性${number}` }))

/** A filled field shows the text that the server sent beside its code. */
export const shownText = (record: MasterRecord, key: string) => String(record[`${key}_dictText`] ?? record[key] ?? '')

export const regionText = ({ provinceName, cityName, countyName }: MasterRecord) =>
  [provinceName, cityName, countyName].filter(Boolean).join('/')

export const editorKey = ({ pages }: ListedKind) => pages.editorKey ?? 'id'

/** What the editor is told in order to change a record. */
export const editing = (kind: ListedKind, id: string) => ({ edit: 'true', [editorKey(kind)]: id })

import type { Data, Method, Reply } from '@/common/http/interface'
import type { Option } from '@/components/option'
import type { Params } from '@/platform/stack'
import type { State } from '@rules/states'
import type { Guarded } from './rights'

/**
 * Master records are what bills refer to: partners, warehouses, carriers, money accounts. A `RecordKind` defines one
 * kind of them, and the functions in `pages.ts` make its list, its editor and its view from that.
 */

/** A master record as the server sends it. A coded field has its display text in `…_dictText`. */
export interface MasterRecord {
  id?: string
  [field: string]: unknown
}

/** The options, or a function that reads them from the server. */
export type Options = Option[] | (() => Option[] | Promise<Option[]>)

/** Another page on which the user chooses the value of a field or a filter. */
export interface Picker {
  page: string
  params?: Params
  /** The event with which that page answers. */
  answer: string
  /**
   * The changes to the record or the filter that follow from the answer. Undefined if it was meant for another field.
   */
  take(payload: never, record: MasterRecord): MasterRecord | undefined
}

export interface Field {
  key: string
  label: string
  /** What the user must know about it, if anything. */
  note?: () => string | undefined
  /** Its name in placeholders and messages, where the label does not read well. */
  messageName?: string
  required?: boolean
  /**
   * The control in the editor; without it, a line of text. `switch` stores 1 or 0. `numeric` shows the number keyboard,
   * but accepts any text.
   */
  control?: 'area' | 'numeric' | 'digits' | 'decimal' | 'region' | 'switch'
  options?: Options
  picker?: Picker
  maxLength?: number
  /** The server computes the field, so the user cannot change it. */
  readOnly?: boolean
}

/** Fields under a common title. `switch` is the key of a field that shows or hides the others. */
interface Card {
  title: string
  note?: string
  switch?: string
  fields: Field[]
}

/** A filter of a list. */
export interface Filter {
  key: string
  label: string
  options?: Options
  picker?: Picker
  /** A new record gets the chosen value. */
  presets?: boolean
}

/** The requests that change the selected records of a list. */
interface BatchCalls {
  remove(ids: string[]): Promise<Reply>
  /**
   * Stops records or takes them into use again. The list sends the code as a number, the page of one record as text.
   */
  setState(ids: string[], code: number | string): Promise<Reply>
  /** The message if the state of these records cannot be changed from the list. */
  stateFault?(ids: string[]): string | undefined
  /** Moves the records to another category, which the user picks. */
  move?: Picker & { send(ids: string[], payload: never): Promise<Reply> }
}

/** The part of a `RecordKind` that `RecordList` needs. */
export interface ListedKind extends Guarded {
  title: string
  /** The server's path, without the action. */
  path: string
  /** The key of the field with the name. */
  nameKey: string
  /** The field and the codes that tell whether a record is in use. */
  state: State
  /** The event that is sent after a record was saved. Lists reload when they receive it. */
  savedEvent: string
  /**
   * The paths of the pages. `adder` is the page for new records, if it is not the editor. `editorKey` is the parameter
   * with the id of the record to edit, if it is not `id`.
   */
  pages: { editor: string; adder?: string; view: string; editorKey?: string }
  list: {
    action: string
    /** The placeholder of the search box. */
    search: string
    /** The title while the user manages the records, if it is not `title` followed by 管理. */
    manageTitle?: string
    pageSize?: number
    /** The request parameters before the user has chosen anything. */
    initialFilters?: MasterRecord
    /** The request parameter that decides whether stopped records are listed. */
    showStopped: string
    /** Its values, if they are not 1 for all records and 0 for those in use. */
    showStoppedValues?: [all: string, inUse: string]
    /** Converts the search text and the filters into request parameters, if they are not sent as they are. */
    request?(filters: MasterRecord): MasterRecord
    /** What a record is called in messages. */
    messageName?: string
    filters: Filter[]
    batch: BatchCalls
    /** Called with every page of records that was loaded. */
    onLoaded?(records: MasterRecord[]): void
    /**
     * The event that tells the page below which record was chosen. `from` is the parameter with which it opened the
     * list.
     */
    answer?(record: MasterRecord, from?: string): { event: string; payload: Data }
  }
}

/** One kind of master record. */
export interface RecordKind extends ListedKind {
  /** The key of the field that is filled with the initials of the name. */
  pinyinKey: string
  /** The key of a field that must be a valid phone number. */
  phoneKey?: string
  /** The values of a new record. */
  blank?: MasterRecord
  /** Returns the message if a record cannot be saved. Required fields are checked besides. */
  findFault?(record: MasterRecord): string | undefined
  /** Reads fields that the server does not send with the record, and adds them. */
  loadDetails?(record: MasterRecord): Promise<MasterRecord>
  cards: Card[]
  /** The values that a copy gets instead of those of its source, such as for opening balances. */
  resetInCopy?: MasterRecord
  /** The methods and actions of the requests that save a record. */
  save: { add: readonly [Method, string]; edit: readonly [Method, string] }
}

/** The five extension fields, whose use is up to the business. `prefix` is the beginning of their keys. */
export const extensionFields = (prefix: string): Field[] =>
  [...'一二三四五'].map((number, index) => ({ key: `${prefix}${index + 1}`, label: `扩展属性${number}` }))

/** The text of a field: its display text if there is one, otherwise its value. */
export const displayText = (record: MasterRecord, key: string) => String(record[`${key}_dictText`] ?? record[key] ?? '')

export const regionText = ({ provinceName, cityName, countyName }: MasterRecord) =>
  [provinceName, cityName, countyName].filter(Boolean).join('/')

/** The parameter of the editor with the id of the record. */
export const editorKey = ({ pages }: ListedKind) => pages.editorKey ?? 'id'

/** The parameters with which the editor opens an existing record. */
export const editing = (kind: ListedKind, id: string) => ({ edit: 'true', [editorKey(kind)]: id })

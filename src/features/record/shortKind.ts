import type { Reply } from '@/common/http/interface'
import type { Field, MasterRecord } from './recordKind'

/**
 * A list that is short enough to be shown whole, such as that of roles. `shortList` makes the page that picks from it.
 */
export interface ShortKind {
  title: string
  /** What a record is called in messages. */
  messageName: string
  /** The fields with the name of a record and its initials. */
  nameKey: string
  pinyinKey: string
  fields: Field[]
  list(): Promise<Reply<MasterRecord[] | null>>
  /** A record without an id is new. */
  save(record: MasterRecord): Promise<Reply>
  remove(id: string): Promise<Reply>
  /** The event that tells the page below which record was chosen. */
  answer(record: MasterRecord): { event: string; payload: object }
}

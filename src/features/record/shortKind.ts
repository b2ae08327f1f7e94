import type { Reply } from '@/common/http/interface'
import type { Field, MasterRecord } from './kind'

/** A plain list that is short enough to be shown whole, from which one record is picked. */
export interface ShortKind {
  title: string
  /** What one of the records is called. */
  called: string
  name: string
  pinyin: string
  fields: Field[]
  list(): Promise<Reply<MasterRecord[] | null>>
  /** A record without an id is new. */
  save(record: MasterRecord): Promise<Reply>
  remove(id: string): Promise<Reply>
  answer(record: MasterRecord): { event: string; payload: object }
}

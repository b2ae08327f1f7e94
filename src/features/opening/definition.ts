import type { Reply } from '@/common/http/interface'
import type { Filter, MasterRecord, RecordKind } from '@/features/record/kind'
import { defineComponent, h } from 'vue'
import OpeningFigures from './OpeningFigures.vue'

/** What differs between the records that start with figures of their own. */
export interface OpeningDefinition {
  kind: RecordKind
  title: string
  exportName: string
  search: string
  filters?: Filter[]
  /** What stands under the name of a record. */
  notes(record: MasterRecord): string[]
  figures: { key: string; label: string }[]
  /** The record as it is sent. */
  entry(record: MasterRecord): MasterRecord
  /** The server's action that takes the entries. */
  save: string
  remove(id: string): Promise<Reply>
  nothingConfirmed: string
}

export const openingFigures = (definition: OpeningDefinition) =>
  defineComponent(() => () => h(OpeningFigures, { definition }))

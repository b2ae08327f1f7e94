import type { Reply } from '@/common/http/interface'
import type { Filter, MasterRecord, RecordKind } from '@/features/record/recordKind'
import type { Menu } from '@rules/menus'
import { defineComponent, h } from 'vue'
import OpeningFigures from './OpeningFigures.vue'

/** What differs between the opening pages for partners and for money accounts. */
export interface OpeningDefinition {
  kind: RecordKind
  /** The permission menu of the page. */
  menu: Menu
  title: string
  exportName: string
  search: string
  filters?: Filter[]
  /** The texts under the name of a record. */
  notes(record: MasterRecord): string[]
  figures: { key: string; label: string }[]
  /** The entry of a record in the save request. */
  entry(record: MasterRecord): MasterRecord
  /** The action that saves the entries. */
  save: string
  remove(id: string): Promise<Reply>
  nothingConfirmed: string
}

export const openingFigures = (definition: OpeningDefinition) =>
  defineComponent(() => () => h(OpeningFigures, { definition }))

import { usePage } from '@/platform/page'
import { defineComponent, h } from 'vue'
import type { DetailColumns } from './columns'
import type { ReportRow } from './definition'
import DetailPage from './DetailPage.vue'

/** A page that shows one record. */
export interface DetailDefinition {
  /** Under which the arrangement of the columns is kept. */
  table: string
  heading?: string
  columns: DetailColumns
  /** Where the record leads, and what can be done with it. */
  buttons?(record: ReportRow, page: RecordPage): RecordButton[]
}

export interface RecordButton {
  text: string
  quiet?: boolean
  run(): void
}

export interface RecordParams {
  item: ReportRow
  /** The bill, where the record stands for one. */
  id?: string
  /** "transfer" where another bill looks for one to take over. */
  from?: string
}

export type RecordPage = ReturnType<typeof usePage<RecordParams>>

export const detailPage = (definition: DetailDefinition) =>
  defineComponent(() => {
    const { item } = usePage<RecordParams>().params
    return () => h(DetailPage, { definition, record: item })
  })

/** For the rows of a report that sums up in several ways, each with its own columns. Reports spell the key both ways. */
export const detailViews = (views: DetailDefinition[]) =>
  defineComponent(() => {
    const { item, Index = 0, index = Index } = usePage<RecordParams & { Index?: number; index?: number }>().params
    return () => h(DetailPage, { definition: views[index], record: item })
  })

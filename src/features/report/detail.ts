import type { Column } from '@/common/columns/column'
import { getAction, reasonOr } from '@/common/http/interface'
import { showToastNoIcon } from '@/common/utils/util'
import type { Action } from '@/components/ActionBar.vue'
import { mayView, toBillDetail } from '@/features/bill/open'
import { usePage } from '@/platform/page'
import { billKinds } from '@rules/bill/kinds'
import { defineComponent, h } from 'vue'
import type { DetailColumns } from './columns'
import type { CardDefinition, ReportRow } from './definition'
import DetailPage from './DetailPage.vue'
import { useHandedRow, useReadRecord } from './shownRecord'

/** What differs between pages that show one record. */
export interface DetailDefinition {
  /** The key of the stored column layout. Without it, the user cannot change the columns. */
  table?: string
  /** Always shows the default columns, even if another layout is stored. */
  fixed?: boolean
  heading?: string
  columns: DetailColumns
  /** Loads the record. Without it, the page shows the row that was tapped. */
  read?(params: RecordParams): Promise<ReportRow | undefined>
  /** Adds fields to the tapped row. */
  complete?(row: ReportRow, params: RecordParams): ReportRow
  /** Changes how a field is shown. Returns undefined to leave it out. */
  fact?(usual: Fact, column: Column, record: ReportRow): Fact | undefined
  /** Lists of lines that are shown below the fields. */
  lists?(record: ReportRow): LineList[]
  /** The buttons in the footer. */
  buttons?(record: ReportRow, page: RecordPage): Action[]
}

interface Fact {
  label: string
  text: string
}

export interface LineList {
  title: string
  lines: ReportRow[]
  card: CardDefinition
}

export interface RecordParams {
  item: ReportRow
  /** The id of the bill, if the record is one. */
  id?: string
  /** "transfer" if the page was opened to choose a bill for 调单. */
  from?: string
  [more: string]: unknown
}

export type RecordPage = ReturnType<typeof usePage<RecordParams>>

export const closeButton = (page: RecordPage, text = '关闭'): Action => ({
  text,
  tone: 'quiet',
  run: () => page.back(),
})

export const billButton = (type: unknown, id: unknown): Action => ({
  text: '查看单据',
  disabled: Number(type) in billKinds && !mayView(billKinds[Number(type)]),
  run: () => toBillDetail(type, id),
})

/** Reads a record by its id. If that fails, shows the message and returns undefined. */
export async function fetchRecord(path: string, id?: string, showLoading = false): Promise<ReportRow | undefined> {
  const { success, code, message, result } = await getAction<ReportRow | null>(path, { id }, showLoading)
  if (success ?? code === 200) return result ?? {}
  showToastNoIcon(reasonOr(message, '获取数据失败'))
}

/** Makes the page of a record. Instead of a definition, it accepts a function of the page's parameters. */
export const detailPage = (given: DetailDefinition | ((params: RecordParams) => DetailDefinition)) =>
  defineComponent(() => {
    const { params } = usePage<RecordParams>()
    const definition = typeof given === 'function' ? given(params) : given
    const { read, complete = (row) => row } = definition
    const record = read ? useReadRecord(() => read(params)) : useHandedRow()
    return () => h(DetailPage, { definition, record: complete(record.value, params) })
  })

/** The page for rows of a report with several views. The parameter `index` (or `Index`) selects the definition. */
export const detailViews = (views: DetailDefinition[]) =>
  detailPage(({ Index = 0, index = Index }) => views[Number(index)])

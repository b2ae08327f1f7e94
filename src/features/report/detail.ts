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
import { useTappedRow, useLoadedRecord } from './shownRecord'

/** What a page defines that shows the fields of one record, such as a row of a report. `detailPage` makes the page. */
export interface DetailDefinition {
  /**
   * The name under which the account book stores the layout of the columns. Without it, the user cannot change them.
   */
  table?: string
  /** Always shows the default columns, even if another layout is stored. */
  ignoresStoredLayout?: boolean
  /** The title, if it is not that of the page. */
  heading?: string
  columns: DetailColumns
  /** Loads the record. Without it, the page shows the row that was tapped. */
  read?(params: RecordParams): Promise<ReportRow | undefined>
  /** Returns the record with further fields, or with changed ones. */
  addFields?(row: ReportRow, params: RecordParams): ReportRow
  /**
   * Changes the label or the text of a field. `shown` are those by default. Returns undefined to leave the field out.
   */
  formatField?(shown: ShownField, column: Column, record: ReportRow): ShownField | undefined
  /** Lists of lines that are shown below the fields. */
  lists?(record: ReportRow): LineList[]
  /** The buttons in the footer. */
  buttons?(record: ReportRow, page: RecordPage): Action[]
}

interface ShownField {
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
export async function fetchRecord(path: string, id?: string, showLoading?: 'reading'): Promise<ReportRow | undefined> {
  const { success, code, message, result } = await getAction<ReportRow | null>(path, { id }, showLoading)
  if (success ?? code === 200) return result ?? {}
  showToastNoIcon(reasonOr(message, '获取数据失败'))
}

/** Makes the page of a record. If the definition depends on the page's parameters, `source` is a function of them. */
export const detailPage = (source: DetailDefinition | ((params: RecordParams) => DetailDefinition)) =>
  defineComponent(() => {
    const { params } = usePage<RecordParams>()
    const definition = typeof source === 'function' ? source(params) : source
    const { read } = definition
    const record = read ? useLoadedRecord(() => read(params)) : useTappedRow()
    const shown = () => definition.addFields?.(record.value, params) ?? record.value
    return () => h(DetailPage, { definition, record: shown() })
  })

/** The page for the rows of a report with several views. Its parameter `index` or `Index` selects the definition. */
export const detailViews = (views: DetailDefinition[]) =>
  detailPage(({ Index = 0, index = Index }) => views[Number(index)])

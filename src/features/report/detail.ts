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

/** A page that shows one record. */
export interface DetailDefinition {
  /** Under which the arrangement of the columns is kept; without one the columns are fixed. */
  table?: string
  /** The page shows its own columns, whatever is kept under the table. */
  fixed?: boolean
  heading?: string
  columns: DetailColumns
  /** The record, where it is not the row that the page was handed. */
  read?(params: RecordParams): Promise<ReportRow | undefined>
  /** Adds to that row what the page shows besides. */
  complete?(row: ReportRow, params: RecordParams): ReportRow
  /** A line of the page where it is not the usual one; nothing leaves it out. */
  fact?(usual: Fact, column: Column, record: ReportRow): Fact | undefined
  /** The record's lines under its fields. */
  lists?(record: ReportRow): LineList[]
  /** Where the record leads, and what can be done with it. */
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
  /** The bill, where the record stands for one. */
  id?: string
  /** "transfer" where another bill looks for one to take over. */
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

/** A record of the server by its id; without one the user has been told why. */
export async function fetchRecord(path: string, id?: string, showLoading = false): Promise<ReportRow | undefined> {
  const { success, code, message, result } = await getAction<ReportRow | null>(path, { id }, showLoading)
  if (success ?? code === 200) return result ?? {}
  showToastNoIcon(reasonOr(message, '获取数据失败'))
}

/** A page whose columns depend on what it was opened with is given a way to choose them. */
export const detailPage = (given: DetailDefinition | ((params: RecordParams) => DetailDefinition)) =>
  defineComponent(() => {
    const { params } = usePage<RecordParams>()
    const definition = typeof given === 'function' ? given(params) : given
    const { read, complete = (row) => row } = definition
    const record = read ? useReadRecord(() => read(params)) : useHandedRow()
    return () => h(DetailPage, { definition, record: complete(record.value, params) })
  })

/** For the rows of a report that sums up in several ways, each with its own columns. Reports spell the key both ways. */
export const detailViews = (views: DetailDefinition[]) =>
  detailPage(({ Index = 0, index = Index }) => views[Number(index)])

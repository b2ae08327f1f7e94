import type { Column, ColumnGroup } from '@/common/columns/column'
import { takeGoodsTitles } from '@/common/utils/setColumn'
import type { usePage } from '@/platform/page'
import { defineComponent, h } from 'vue'
import type { DetailColumns } from './columns'
import type { ReportRow } from './definition'
import DetailPage from './DetailPage.vue'
import { shownFigure, type Format } from './figures'

/** A page that shows one record. */
export interface DetailDefinition {
  /** Under which the arrangement of the columns is kept. */
  table: string
  heading?: string
  columns: DetailColumns
  buttons?: {
    text: string
    quiet?: boolean
    run(page: ReturnType<typeof usePage>, record: ReportRow): void
  }[]
}

export const detailPage = (definition: DetailDefinition) => defineComponent(() => () => h(DetailPage, { definition }))

/** The fields that an account book has added come as lists; a column shows one of them. */
export function withExtensions(record: ReportRow): ReportRow {
  const lists = [
    ['goodsExtendFields', 'goodsExtendField'],
    ['orderExtendFields', 'orderExtendField'],
    ['extendFields', 'orderExtendField'],
  ]
  const values = lists.flatMap(([list, field]) =>
    ((record[list] ?? []) as { sort: number; fieldValue: string }[]).map(({ sort, fieldValue }) => [
      `${field}${sort}`,
      fieldValue,
    ]),
  )
  return { ...record, ...Object.fromEntries(values) }
}

const words: Record<string, (value: unknown) => string> = {
  reconciliationFlag: (value) => (String(value) === '1' ? '已对账' : '未对账'),
  // This flag says yes with "0".
  isReplacementOrder: (value) => (String(value) === '1' ? '否' : '是'),
}

export const detailText = (record: ReportRow, field: string, format?: Format): string =>
  words[field] ? words[field](record[field]) : shownFigure(record[field], format)

/** Columns for the goods' own fields bear the titles that the user has given those fields. */
export async function titledByGoods(list: (Column | ColumnGroup)[]) {
  const own = list
    .flatMap((entry) => ('subset' in entry ? entry.subset : entry))
    .filter(({ props }) => props.startsWith('goodsExtendField'))
  const fields = own.map((column) => ({ ...column, props: column.props.replace('goodsExtendField', 'extendField') }))
  await takeGoodsTitles(fields)
  own.forEach((column, index) => (column.zidingyiName = fields[index].zidingyiName))
  return list
}

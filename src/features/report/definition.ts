import type { Data, Method } from '@/common/http/interface'
import type { Params } from '@/platform/stack'
import type { Format } from './figures'
import type { Filter } from './filters'
import type { DateKeys } from './state'

/** A row of a report as the server sends it. */
export interface ReportRow {
  id?: string
  [field: string]: unknown
}

export interface Figure {
  label: string
  field: string
  format?: Format
}

/** A list of the server and what narrows it. */
export interface ListDefinition {
  request: { method: Method; path: string; fixed?: Data }
  /** The text goes out under each of the keys. */
  search?: { placeholder: string; keys: string[] }
  dates?: DateKeys
  filters: Filter[]
  /** What the user leaves in the panel stays there. Of it these filters count from the next load on, the others with 查询. */
  panelKeeps?: string[]
  /** Asked with the same filters beside each first page. */
  totals?: { path: string; figures: Figure[] }
}

/** What a report has of its own. */
export interface ReportDefinition extends ListDefinition {
  title: string
  card: {
    /** The first of these fields that is filled. */
    title: string[]
    figures: Figure[]
  }
  /** The page of a single row. */
  row?: { page: string; params?: Params }
}

/** One of several ways in which a report sums up. The user sees those whose menu he may open. */
export interface ReportView extends ReportDefinition {
  menu: string
  /** Under which the report tab opens this view. */
  id: number
}

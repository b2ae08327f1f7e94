import type { Menu } from '@rules/menus'
import type { Method } from '@/common/http/interface'
import type { Params } from '@/platform/stack'
import type { Figure } from './figures'
import type { Choices, Filter, Query } from './filter'

/**
 * What a page defines about its report: the requests, the filters and the fields that a row shows. `reportList` makes
 * the page from a `ReportDefinition`, and `reportViews` from several `ReportView`s.
 */

/** A row of a report as the server sends it. */
export interface ReportRow {
  id?: string
  [field: string]: unknown
}

/** The search box above a list. */
export interface Search {
  placeholder: string
  /** The parameters of the request that get the search text. */
  keys: string[]
  /** Sends these parameters only after the user has typed something. */
  onlyAfterTyping?: boolean
  /** Further parameters that depend on the search text. */
  extraParameters?(text: string): Query
  /** What starts the search besides the button: a pause in typing, or leaving the box. */
  on?: 'pause' | 'blur' | 'blurWithText' | 'blurWithoutText'
  /** The length of the pause in milliseconds. Without it, `delays.search` applies. */
  pause?: number
}

/** The totals of all rows. They come from a separate request (`path`) or with the rows (`read`). */
interface Totals {
  /** The figures in the footer. */
  figures?: Figure[]
  /** The path of the separate request. */
  path?: string
  /** The parameters of the separate request, if they differ from those of the request for the rows. */
  query?(query: Query): Query
  /** Shows the server's message if the separate request fails. */
  showsError?: boolean
  /** Takes the totals from the reply with the rows. */
  read?(result: { records: ReportRow[] } & ReportRow): ReportRow | undefined
}

/** The request for the rows. The filters and the search text add their parameters to it. */
interface RowsRequest {
  method: Method
  path: string
  /** Parameters that are always sent. A filter with the same key replaces them. */
  fixed?: Query | (() => Query)
  /** Parameters that replace those of the filters. */
  forced?: Query
  /** Sends the page number and the page size as text. */
  pagesAsText?: boolean
}

/** Where the rows and the totals of a list come from. */
export interface Source {
  request: RowsRequest
  totals?: Totals
}

/** A list with its search and its filters. The same filter can be in the bar and in the panel. */
export interface ListDefinition extends Source {
  /**
   * Chooses the request by the user's last action. `changed` are the keys of the changed filters: empty after a search,
   * undefined at the start. `filtered` tells whether he has ever changed a filter. If it returns undefined, the list is
   * empty.
   */
  sourceAfter?(changed: string[] | undefined, filtered: boolean): Source | undefined
  /** Shows a loading mask while the first page is loading. */
  masked?: boolean
  search?: Search
  /** The filters above the list, which apply immediately. */
  bar?: Filter[]
  /** The filters in the panel, which apply with 查询. */
  panel?: Filter[]
  panelTitle?: string
  /** Keeps the choices in the panel when it is closed without 查询. They still do not apply. */
  panelKeepsChoices?: boolean
  /** Parameters that replace those of the filters until the panel is applied for the first time. */
  initialOverrides?: Query
  /** Changes or filters the rows before they are shown. */
  prepare?(rows: ReportRow[], choices: Choices): ReportRow[]
}

/** The filters and the search text of a list. Another list, such as another view of the report, can start with them. */
export interface FilterState {
  choices: Choices
  text: string
  /** The choices in the panel when it was last closed. */
  inPanel?: Choices
}

/** How a row is shown in the list. */
export interface CardDefinition {
  /** The fields for the title; the first filled one is shown. */
  title: string[]
  /** The field for the text beside the title. A bill that is only saved, void or reversed shows that instead. */
  state?: string
  figures: Figure[]
}

/** The definition of a report with one list. */
export interface ReportDefinition extends ListDefinition {
  /** The title, if it is not that of the page. */
  title?: string
  card: CardDefinition
  /** Shows 正序, 倒序 and 过滤 in the footer. */
  sortPicker?: boolean
  /** The page that a tap on a row opens. It gets the row as the parameter `item`. */
  row?: { page: string; params?(record: ReportRow, query: Query): Params }
}

/** One of several views of a report, such as by customer or by goods. */
export interface ReportView extends ReportDefinition {
  title: string
  /** The report id with which the report tab opens this view. */
  id?: number
  /** Replaces `initialOverrides` when the user comes from another view. */
  overridesAfterSwitch?: Query
  /** The permission menu that the user must be allowed to view. */
  menu?: Menu
}

export const reportFolder = '/pages/baobiao/ReportClassification'

/** The placeholder of the search box in most lists of bills. */
export const billSearch = '请输入单据编号\\往来单位名称\\关键字\\拼音码'
/** The placeholder of the search box in lists of goods. */
export const goodsSearch = '请输入商品名称\\条码\\编码\\规格\\拼音码'

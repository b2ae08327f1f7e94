import type { Menu } from '@rules/menus'
import type { Method } from '@/common/http/interface'
import type { Params } from '@/platform/stack'
import type { Figure } from './figures'
import type { Choices, Filter, Query } from './filter'

/** A row of a report as the server sends it. */
export interface ReportRow {
  id?: string
  [field: string]: unknown
}

export interface Search {
  placeholder: string
  /** The parameters that get the search text. */
  keys: string[]
  /** Leaves the parameters out until the user has typed something. */
  late?: boolean
  /** Further parameters for a search text. */
  also?(text: string): Query
  /** What starts the search besides the button: a pause in typing, or leaving the box. */
  on?: 'pause' | 'blur' | 'blurWithText' | 'blurWithoutText'
  /** The length of the pause, if it is not the usual one. */
  pause?: number
}

interface Totals {
  /** The figures in the footer. */
  figures?: Figure[]
  /** The path of a separate request for the totals. */
  path?: string
  /** The parameters of that request, if they are not the same as for the rows. */
  query?(query: Query): Query
  /** Shows the message if that request is refused. */
  tellsRefusal?: boolean
  /** Reads the totals from the reply with the rows, if there is no `path`. */
  read?(result: { records: ReportRow[] } & ReportRow): ReportRow | undefined
}

/** The requests for the rows and the totals. */
export interface Source {
  /** `fixed` are default parameters, which filters override. `forced` parameters override the filters. */
  request: { method: Method; path: string; fixed?: Query | (() => Query); forced?: Query; pagesAsText?: boolean }
  totals?: Totals
}

/** A list with its search and its filters. The same filter can be in the bar and in the panel. */
export interface ListDefinition extends Source {
  /**
   * Chooses the request by the user's last action. `changed` are the keys of the changed filters: empty after a search,
   * undefined at the start. If it returns undefined, the list is empty.
   */
  sourceAfter?(changed?: string[]): Source | undefined
  /** Shows a loading mask while the first page is loading. */
  masked?: boolean
  search?: Search
  /** The filters above the list, which apply immediately. */
  bar?: Filter[]
  /** The filters in the panel, which apply with 查询. */
  panel?: Filter[]
  panelTitle?: string
  /** Keeps unapplied choices when the panel is closed. */
  panelKeeps?: boolean
  /** Parameters that override the filters until the panel is applied for the first time. */
  untilApplied?: Query
  /** Changes or filters the rows before they are shown. */
  prepare?(rows: ReportRow[], choices: Choices): ReportRow[]
}

/** The filters and search text of a list, which another list can take over. */
export interface Narrowing {
  choices: Choices
  text: string
  /** The choices in the panel when it was last closed. */
  inPanel?: Choices
}

export interface CardDefinition {
  /** The fields for the title; the first filled one is shown. */
  title: string[]
  /** The field for the text beside the title. Bills that are not audited, void or reversed show that instead. */
  state?: string
  figures: Figure[]
}

/** What differs between reports. */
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
  /** Replaces `untilApplied` when the user comes from another view. */
  turnedTo?: Query
  /** The permission menu that the user must be allowed to view. */
  menu?: Menu
}

export const reportFolder = '/pages/baobiao/ReportClassification'

/** The placeholder of the search box in most lists of bills. */
export const billSearch = '请输入单据编号\\往来单位名称\\关键字\\拼音码'
export const goodsSearch = '请输入商品名称\\条码\\编码\\规格\\拼音码'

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
  /** The text goes out under each of the keys. */
  keys: string[]
  /** The keys are left out until the user has typed something. */
  late?: boolean
  /** What else the request carries for a text. */
  also?(text: string): Query
  /** Beside its button, a pause in typing starts the search, or leaving the box, or leaving it with a text or without. */
  on?: 'pause' | 'blur' | 'blurWithText' | 'blurWithoutText'
  /** How long that pause is, where it is not the usual one. */
  pause?: number
}

interface Totals {
  /** For the bar at the foot; a page that shows its totals elsewhere names none. */
  figures?: Figure[]
  /** Asked beside every page of rows, in the same way. */
  path?: string
  /** What that request carries, where it is not all that the rows are asked with. */
  query?(query: Query): Query
  /** The user is told why that request was refused. */
  tellsRefusal?: boolean
  /** Without a path the totals stand in the reply with the rows. */
  read?(result: { records: ReportRow[] } & ReportRow): ReportRow | undefined
}

/** Where the rows and their totals are asked for. */
export interface Source {
  /** What a filter sends wins over `fixed`, and gives way to `forced`. */
  request: { method: Method; path: string; fixed?: Query | (() => Query); forced?: Query; pagesAsText?: boolean }
  totals?: Totals
}

/** A list of the server and what narrows it. A filter may stand both in the bar and in the panel. */
export interface ListDefinition extends Source {
  /**
   * Where the source depends on what the user did last: the keys of the filters that he changed, none after a search,
   * undefined before he did anything. Without a source the list is empty.
   */
  sourceAfter?(changed?: string[]): Source | undefined
  /** The page takes no taps while the list is asked for anew. */
  masked?: boolean
  search?: Search
  /** Above the list, where a choice counts at once. */
  bar?: Filter[]
  /** In the panel, where choices count with 查询. */
  panel?: Filter[]
  panelTitle?: string
  /** What is left in a closed panel stays chosen, though only its direct filters count before the next 查询. */
  panelKeeps?: boolean
  /** What requests carry until the panel is first applied, whatever its filters send. */
  untilApplied?: Query
  /** The rows of a page as they are shown, where some are changed or left out. */
  prepare?(rows: ReportRow[], choices: Choices): ReportRow[]
}

/** What a list is narrowed by, as another one can take it over. */
export interface Narrowing {
  choices: Choices
  text: string
  /** What stood in the panel when it was last closed, for the filters that remember it. */
  inPanel?: Choices
}

export interface CardDefinition {
  /** The first of these fields that is filled. */
  title: string[]
  /** The field whose text stands beside the title as a status, unless the bill of the row is not in force. */
  state?: string
  figures: Figure[]
}

/** What a report has of its own. */
export interface ReportDefinition extends ListDefinition {
  /** Where it is not the title of the page. */
  title?: string
  card: CardDefinition
  /** The foot offers 正序, 倒序 and 过滤. */
  sortPicker?: boolean
  /** The page of a single row, which is handed the row as `item`. */
  row?: { page: string; params?(record: ReportRow, query: Query): Params }
}

/** One of several ways in which a report sums up. */
export interface ReportView extends ReportDefinition {
  title: string
  /** Under which the report tab opens this view. */
  id?: number
  /** Its `untilApplied` when the user has turned to it from another view. */
  turnedTo?: Query
  /** The view is offered only to those who may open this menu. */
  menu?: Menu
}

export const reportFolder = '/pages/baobiao/ReportClassification'

/** What most lists of bills are searched by. */
export const billSearch = '请输入单据编号\\往来单位名称\\关键字\\拼音码'
export const goodsSearch = '请输入商品名称\\条码\\编码\\规格\\拼音码'

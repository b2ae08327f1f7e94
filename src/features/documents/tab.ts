import type { BillKind } from '@rules/bill/kinds'
import { mayView } from '@/features/bill/open'
import type { ListDefinition, ReportRow } from '@/features/report/definition'
import type { Choices } from '@/features/report/filter'
import type { Params } from '@/platform/stack'
import type { RowSummary } from './rows'

/** A page with its parameters. */
export type Target = [page: string, params: Params]

type ListedKind = Pick<BillKind, 'menu' | 'page'>

export interface Labelled {
  label: string
  /** The types of the listed bills. A new bill has the first one, unless the tab has `newKind`. */
  kinds: ListedKind[]
}

/** Allows choosing several bills of this type and sharing them together. */
export interface Sharing {
  type: number
  /** Filters that are set when the user starts choosing. */
  initialChoices?(): Choices
}

/** A tab with the list of one type of bills. */
export interface DocumentTab extends ListDefinition, Labelled {
  /** The number of rows in a request, mostly `allRows`. Further pages are only read if the server limits the reply. */
  pageSize: number
  summary(record: ReportRow): RowSummary
  /** The page that a tap on a row opens. */
  target(record: ReportRow): Target | undefined
  newKind?(choices: Choices): ListedKind | undefined
  /** Chooses a row for 调单 without opening its page. Returns a message if the bill cannot be chosen. */
  chooseForCallIn?(record: ReportRow): { billId: unknown; billName: string } | string
  /** Computes the totals from the loaded rows. Without it, they come from the server. */
  computeTotals?(records: ReportRow[]): ReportRow
  shares?: Sharing
  /** Keeps its filters when the user changes to another tab with this setting. */
  sharesFilters?: boolean
  /** Reads the list again when the user returns to the page. */
  reloadsOnReturn?: boolean
  /** Shows the button 新增 in the footer instead of the header. */
  newButtonInFooter?: boolean
}

/** A tab that opens another page. */
export interface LinkTab extends Labelled {
  link: Target
}

export type Tab = DocumentTab | LinkTab

/** The tabs of a page. `opening` is true until the user taps a tab, because some lists first have other filters. */
export type Tabs = (opening: boolean) => Tab[]

export const mayViewAny = (kinds: ListedKind[]) => kinds.some(mayView)

export const allRows = 10_000_000

export const listsFolder = '/pages/baobiao'

/** A page that shows the tapped row. */
export const recordPage = (name: string, item: ReportRow): Target => [`${listsFolder}/${name}`, { id: item.id, item }]

/** Adds the group and the index of the tab to the parameters of the page that a row opens. */
export const withTabPosition = (type: number, tabs: DocumentTab[]): DocumentTab[] =>
  tabs.map((tab, currentIndex) => ({
    ...tab,
    target(record) {
      const [page, params] = tab.target(record) ?? []
      return page ? [page, { ...params, type, currentIndex }] : undefined
    },
  }))

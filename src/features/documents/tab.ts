import type { BillKind } from '@rules/bill/kinds'
import { mayView } from '@/features/bill/open'
import type { ListDefinition, ReportRow } from '@/features/report/definition'
import type { Choices } from '@/features/report/filter'
import type { Params } from '@/platform/stack'
import type { RowSummary } from './rows'

/** A page, and what it is opened with. */
export type Target = [page: string, params: Params]

type ListedKind = Pick<BillKind, 'menu' | 'page'>

export interface Labelled {
  label: string
  /** Of its bills; a new one is of the first kind, unless the tab knows better. */
  kinds: ListedKind[]
}

/** Marked bills of one kind are shared together. */
export interface Sharing {
  type: number
  /** What else holds when the user begins to mark them. */
  begins?(): Choices
}

/** The list of one kind of bills, under its tab. */
export interface DocumentTab extends ListDefinition, Labelled {
  /** Lists ask for all their rows at once, and go on by pages only where a server cuts them short. */
  pageSize: number
  summary(record: ReportRow): RowSummary
  /** Where a tapped row leads. */
  target(record: ReportRow): Target | undefined
  newKind?(choices: Choices): ListedKind | undefined
  /** What a row hands to a bill that looks for another one, where it has no page to be chosen on; or why it does not. */
  handsOver?(record: ReportRow): { billId: unknown; billName: string } | string
  /** The totals, where they are those of the rows at hand. */
  sumUp?(records: ReportRow[]): ReportRow
  shares?: Sharing
  /** What narrows it stays in force on the other tabs that say so. */
  carriesOver?: boolean
  /** It is read again whenever the user returns to it. */
  refreshes?: boolean
  /** The button for a new bill stands under the list, not above it. */
  beginsAtFoot?: boolean
}

/** A tab whose list stands on another page. */
export interface LinkTab extends Labelled {
  link: Target
}

export type Tab = DocumentTab | LinkTab

/** Some lists begin otherwise when their page opens than when the user comes to their tab. */
export type Tabs = (opening: boolean) => Tab[]

export const mayViewSome = (kinds: ListedKind[]) => kinds.some(mayView)

export const everything = 10_000_000

export const listsFolder = '/pages/baobiao'

/** A page that shows the row that it is handed. */
export const recordPage = (name: string, item: ReportRow): Target => [`${listsFolder}/${name}`, { id: item.id, item }]

/** The rows of these tabs also tell their page where in the lists they stood. */
export const placed = (type: number, tabs: DocumentTab[]): DocumentTab[] =>
  tabs.map((tab, currentIndex) => ({
    ...tab,
    target(record) {
      const [page, params] = tab.target(record) ?? []
      return page ? [page, { ...params, type, currentIndex }] : undefined
    },
  }))

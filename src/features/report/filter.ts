import type { DateRange } from '@/common/utils/dateRanges'
import type { Option } from '@/components/option'
import type { usePage } from '@/platform/page'
import type { DateRules } from './dates'

/** The filters of a list, and what is chosen in them. `commonFilters.ts` has functions that make most filters. */

export type { Option }

export type Options = Option[] | (() => Promise<Option[]>)

export interface Choice extends Option {
  /** The first and last day of a date filter. Its `value` is the number of the preset, such as 本周. */
  range?: DateRange
  /** An optional date filter that is not switched on. */
  off?: boolean
  /** The page has set this choice, not the user. The panel does not show it, so 查询 removes it. */
  setByPage?: boolean
}

/** The choices by the key of the filter. A filter without a choice does not restrict the list. */
export type Choices = Record<string, Choice | undefined>

/** The parameters of a request. */
export type Query = Record<string, unknown>

/** Opens a page on which the user chooses a record. Returns undefined if he leaves it without a choice. */
export type Picker = (page: ReturnType<typeof usePage>) => Promise<Option | undefined>

interface FilterBase {
  /** Identifies the filter in its list. Usually the name of its parameter in the request. */
  key: string
  label: string
  /** The choice when the list is opened. */
  start?(): Choice | undefined
  /** Turns the choice into parameters of the request. */
  fields(choice?: Choice): Query
  /** A choice in the panel applies with the next load, even if the panel is closed without 查询. */
  direct?: boolean | ((choice?: Choice) => boolean)
  /** The panel shows the last choice that was made in it, even if it was not applied. */
  remembered?: boolean
}

/** A filter with one of several options. */
export interface ChooseFilter extends FilterBase {
  control: 'choose'
  options: Options
  /** The text of the option that removes the choice. Without it, a choice can only be replaced. */
  all?: string
  /** Above the list, a filter without a choice shows its label instead of the text in `all`. */
  keepsLabel?: boolean
  /** Opens a page with more records than `options` has. Above the list, this page replaces the options. */
  pick?: Picker
}

/** A filter for a range of dates. */
export interface PeriodFilter extends FilterBase {
  control: 'period'
  rules?: DateRules
  /** The user must switch the filter on. */
  optional?: boolean
}

/** A filter for several types of bills, of which at least one stays ticked. */
interface KindsFilter extends FilterBase {
  control: 'kinds'
  options: Option[]
}

/** A text field (`type`) or a checkbox (`tick`). */
type PlainFilter = FilterBase & { control: 'type' | 'tick' }

export type Filter = ChooseFilter | PeriodFilter | KindsFilter | PlainFilter

/** The choice of a ticked checkbox. Without a choice, it is not ticked. */
export const ticked: Choice = { value: '1', text: '' }

export const initialChoices = (filters: Filter[]): Choices =>
  Object.fromEntries(filters.map(({ key, start }) => [key, start?.()]))

/** The choices without those that the page has set. */
export const userChoices = (choices: Choices): Choices =>
  Object.fromEntries(Object.entries(choices).filter(([, choice]) => !choice?.setByPage))

/** The request parameters for the choices in these filters. */
export const queryOf = (filters: Filter[], choices: Choices): Query =>
  Object.assign({}, ...filters.map(({ key, fields }) => fields(choices[key])))

/** The choices that the panel shows when it opens. `lastInPanel` are those when it was last closed. */
export function panelChoices(filters: Filter[], current: Choices, lastInPanel: Choices): Choices {
  const remembered = filters.filter((filter) => filter.remembered).map(({ key }) => [key, lastInPanel[key]])
  return userChoices({ ...current, ...Object.fromEntries(remembered) })
}

/** Those choices in the panel that apply although it was closed without 查询. */
export const choicesAppliedOnClose = (filters: Filter[], inPanel: Choices): Choices =>
  Object.fromEntries(
    filters
      .filter(({ key, direct }) => (typeof direct === 'function' ? direct(inPanel[key]) : direct))
      .map(({ key }) => [key, inPanel[key]]),
  )

import type { DateRange } from '@/common/utils/dateRanges'
import type { Option } from '@/components/option'
import type { usePage } from '@/platform/page'
import type { DateRules } from './dates'

/** The filters of a list, and the choices of the user. */

export type { Option }

export type Options = Option[] | (() => Promise<Option[]>)

export interface Choice extends Option {
  /** The first and last day of a date filter. Its `value` is the preset. */
  range?: DateRange
  /** An optional date filter that is not switched on. */
  off?: boolean
  /** A preset of the page, not a choice of the user. The panel does not show it, so 查询 removes it. */
  assumed?: boolean
}

/** The choices by the key of the filter. A filter without a choice does not restrict the list. */
export type Choices = Record<string, Choice | undefined>

export type Query = Record<string, unknown>

export type Picker = (page: ReturnType<typeof usePage>) => Promise<Option | undefined>

interface Basis {
  key: string
  label: string
  start?(): Choice | undefined
  /** The parameters of the request for a choice. */
  fields(choice?: Choice): Query
  /** Applies with the next load even if the panel is closed without 查询. */
  direct?: boolean | ((choice?: Choice) => boolean)
  /** The panel shows the last choice that was made in it, even if it was not applied. */
  remembered?: boolean
}

export interface ChooseFilter extends Basis {
  control: 'choose'
  options: Options
  /** The text of the option that removes the choice. Without it, a choice can only be replaced. */
  all?: string
  /** Above the list, shows the label of the filter instead of the text in `all`. */
  keepsLabel?: boolean
  /** Opens a page that offers more than the options. Above the list it replaces them. */
  pick?: Picker
}

export interface PeriodFilter extends Basis {
  control: 'period'
  rules?: DateRules
  /** The user must switch the filter on. */
  optional?: boolean
}

/** A filter for several types of bills, of which at least one stays ticked. */
interface KindsFilter extends Basis {
  control: 'kinds'
  options: Option[]
}

export type Filter = ChooseFilter | PeriodFilter | KindsFilter | (Basis & { control: 'type' | 'tick' })

export const ticked: Choice = { value: '1', text: '' }

export const firstChoices = (filters: Filter[]): Choices =>
  Object.fromEntries(filters.map(({ key, start }) => [key, start?.()]))

export const ownChoices = (choices: Choices): Choices =>
  Object.fromEntries(Object.entries(choices).filter(([, choice]) => !choice?.assumed))

export const queryOf = (filters: Filter[], choices: Choices): Query =>
  Object.assign({}, ...filters.map(({ key, fields }) => fields(choices[key])))

/** The choices that the panel shows when it opens. */
export function panelChoices(filters: Filter[], inForce: Choices, left: Choices): Choices {
  const own = filters.filter(({ remembered }) => remembered).map(({ key }) => [key, left[key]])
  return ownChoices({ ...inForce, ...Object.fromEntries(own) })
}

/** The choices that apply although the panel was closed without 查询. */
export const directChoices = (filters: Filter[], left: Choices): Choices =>
  Object.fromEntries(
    filters
      .filter(({ key, direct }) => (typeof direct === 'function' ? direct(left[key]) : direct))
      .map(({ key }) => [key, left[key]]),
  )

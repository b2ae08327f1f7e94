import type { DateRange } from '@/common/utils/dateRanges'
import type { Option } from '@/components/option'
import type { usePage } from '@/platform/page'
import type { DateRules } from './dates'

/** What a list is narrowed by, and what the user has chosen. */

export type { Option }

export type Options = Option[] | (() => Promise<Option[]>)

export interface Choice extends Option {
  /** The days of a time, whose value is its preset. */
  range?: DateRange
  /** A time that the user has not switched on. */
  off?: boolean
  /** Set by the page and not by the user: the panel opens without it, so that its 查询 lifts it. */
  assumed?: boolean
}

/** By the key of the filter; one without a choice is open. */
export type Choices = Record<string, Choice | undefined>

export type Query = Record<string, unknown>

export type Picker = (page: ReturnType<typeof usePage>) => Promise<Option | undefined>

interface Basis {
  key: string
  label: string
  start?(): Choice | undefined
  /** What the request carries for a choice, or for none. */
  fields(choice?: Choice): Query
  /** Set in the panel, it counts from the next load on, however the panel is closed. */
  direct?: boolean | ((choice?: Choice) => boolean)
  /** The panel opens with what was last chosen in it, whatever is in force. */
  remembered?: boolean
}

export interface ChooseFilter extends Basis {
  control: 'choose'
  options: Options
  /** The entry that opens the filter again; without one a choice can only be replaced. */
  all?: string
  /** Above the list that entry leaves the label standing. */
  keepsLabel?: boolean
  /** A page that offers more than the options. In the bar it takes their place. */
  pick?: Picker
}

export interface PeriodFilter extends Basis {
  control: 'period'
  rules?: DateRules
  /** Counts only while it is switched on. */
  optional?: boolean
}

/** Several kinds, of which one at least stays ticked. */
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

/** What a panel opens with. */
export function panelChoices(filters: Filter[], inForce: Choices, left: Choices): Choices {
  const own = filters.filter(({ remembered }) => remembered).map(({ key }) => [key, left[key]])
  return ownChoices({ ...inForce, ...Object.fromEntries(own) })
}

/** What stays in force of the choices in a panel that is closed without asking. */
export const directChoices = (filters: Filter[], left: Choices): Choices =>
  Object.fromEntries(
    filters
      .filter(({ key, direct }) => (typeof direct === 'function' ? direct(left[key]) : direct))
      .map(({ key }) => [key, left[key]]),
  )

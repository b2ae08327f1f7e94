import type { DateRange } from '@/common/utils/util'
import { presetRange, thisMonth, type DateRules } from './dates'
import type { Filter, Option } from './filters'

/** What the user has chosen to narrow a list by. */

export interface Choices extends DateRange {
  preset: number
  /** By the key of the filter; one without an entry is open. */
  chosen: Record<string, Option>
}

export interface DateKeys {
  /** Of the first and the last day in the request. */
  keys: [string, string]
  /** The days travel with their first and last second. */
  withTime?: boolean
  rules?: DateRules
}

function startOf(filter: Filter): Option | undefined {
  if (filter.control === 'kinds') return { value: filter.options.map(({ value }) => value).join(), text: '' }
  if (filter.control === 'tick') return filter.start() ? { value: '1', text: '' } : undefined
  if (filter.control !== 'choose' || !filter.start || !Array.isArray(filter.options)) return undefined
  return filter.options.find(({ value }) => value === filter.start)
}

export function firstChoices(filters: Filter[], dates?: DateKeys): Choices {
  const starts = filters.flatMap((filter) => {
    const start = startOf(filter)
    return start ? [[filter.key, start] as const] : []
  })
  return { preset: thisMonth, ...presetRange(thisMonth, dates?.rules), chosen: Object.fromEntries(starts) }
}

/** With another choice for one filter; without an option the filter is open. */
export function choose(choices: Choices, key: string, option?: Option): Choices {
  const others = Object.entries(choices.chosen).filter(([other]) => other !== key)
  return { ...choices, chosen: Object.fromEntries(option ? [...others, [key, option]] : others) }
}

/** The choices as the server is asked with them. */
export function asked(filters: Filter[], { chosen, startDate, endDate }: Choices, dates?: DateKeys) {
  const narrowed = filters.map(({ key, send = String }) => [key, send(chosen[key]?.value ?? '')] as const)
  const [from, to] = dates?.withTime ? [`${startDate} 00:00:00`, `${endDate} 23:59:59`] : [startDate, endDate]
  return {
    ...Object.fromEntries(narrowed),
    ...(dates && { [dates.keys[0]]: from, [dates.keys[1]]: to }),
  }
}

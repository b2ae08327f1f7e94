import { list, text, type Call } from '../core/api'
import { billStatus } from '@rules/bill/types'
import { partners } from '../records/partners'
import type { BillFilter } from '../bills/store'

/** How the pages ask for bills: each list has its own names for the same things. */

type Data = Call['data']

/** The first of the named fields that the request fills. */
export const given = (data: Data, ...names: string[]): string =>
  names.map((name) => text(data[name]).trim()).find(Boolean) ?? ''

/** A day, with or without its time. */
export const day = (data: Data, ...names: string[]) => given(data, ...names).slice(0, 10)

/** The time of a report, open at an end that the request leaves out. */
export const range = (data: Data) => [day(data, 'startDate') || '0', day(data, 'finishDate') || '9'] as const

export const isSet = (value: unknown) => [true, 'true', '1', 1].includes(value as string)

/** A single status is what the user asks for, even where such bills are hidden otherwise. */
export function statuses(asked: string, hideReversed: unknown, hideVoided: unknown): number[] {
  const wanted = asked.split(',').filter(Boolean).map(Number)
  if (wanted.length === 1) return wanted
  const all = wanted.length ? wanted : Object.values(billStatus)
  return all.filter((status) => !(status === 20 && isSet(hideReversed)) && !(status === 10 && isSet(hideVoided)))
}

/** The partners that bear the text in their names. */
export function partnersNamed(call: Call, search: string): string[] {
  const sent = list(call.data.companyIdParam)
  if (sent.length || !search) return sent
  return partners
    .page({ match: { hmxAccountBookId: call.book.id }, search, pageSize: 1000 })
    .records.map(({ id }) => id)
}

/** Numbers are asked for with stars around the part that is known. */
export const partOfNumber = (data: Data) => given(data, 'orderNumber', 'billNumber').replaceAll('*', '')

export function billFilter(call: Call, kinds: number[], status: number[]): BillFilter {
  const { data } = call
  const search = given(data, 'fuzzyQueryParam', 'orderNumberParam', 'keywords')
  return {
    kinds,
    status,
    search,
    partners: partnersNamed(call, search),
    number: partOfNumber(data),
    partner: given(data, 'hmxCompanyId', 'companyId'),
    storehouse: given(data, 'hmxOutStorehouseId', 'hmxStorehouseId', 'storehouseId'),
    handler: given(data, 'sysUserId', 'userId'),
  }
}

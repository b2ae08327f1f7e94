import { hiddenFigure, round } from '@rules/exact'
import { Refusal } from './api'
import type { Stored } from './collection'

/**
 * Validation of requests. A description lists the expected fields with their types: invalid values are refused with
 * the label of the field, unknown fields are dropped, and ids must be those of existing records.
 */

export type Field<T> = (sent: unknown) => T
export type Description = Record<string, Field<unknown>>
export type Read<D extends Description> = { [Name in keyof D]: ReturnType<D[Name]> }

/** The largest accepted number. Larger ones are typing errors, such as a barcode scanned into a price. */
export const largestFigure = 1e9
const longestText = 500
/** The maximum number of entries in a list, such as the lines of a bill. A count has one for each goods of a shop. */
export const longestList = 10_000

const isMissing = (sent: unknown) => sent == null || sent === ''
const isRecord = (sent: unknown): sent is Record<string, unknown> =>
  typeof sent === 'object' && sent !== null && !Array.isArray(sent)

function refuse(label: string, fault = '不正确'): never {
  throw new Refusal(label + fault)
}

/** Validates all described fields. Fields that were not sent become empty: '', 0, false or []. */
export function read<D extends Description>(description: D, sent: Record<string, unknown>): Read<D> {
  const values: Record<string, unknown> = {}
  for (const name in description) values[name] = description[name](sent[name])
  return values as Read<D>
}

/** Validates only the described fields that were sent, for partial updates. */
export function readSent<D extends Description>(description: D, sent: Record<string, unknown>): Partial<Read<D>> {
  const sentFields = Object.entries(description).filter(([name]) => sent[name] !== undefined)
  return read(Object.fromEntries(sentFields), sent) as Partial<Read<D>>
}

/**
 * The fields whose names are in `typed`, or all if the request names none. Pages send whole records, but what the user
 * has not typed may be older than what is stored.
 */
export const onlyTyped = <Fields extends object>(fields: Fields, typed?: string[]): Partial<Fields> =>
  Object.fromEntries(Object.entries(fields).filter(([name]) => typed?.includes(name) ?? true)) as Partial<Fields>

const figureOf = (value: unknown) => Number(value) || 0

/** The names of the figures that somebody else has changed since a page showed them, which it sends as `shownFigures`. */
export const changedSince = (shown: object = {}, stored: object): string[] =>
  Object.entries(shown).flatMap(([name, figure]) =>
    figure === undefined || figureOf(figure) === figureOf(Reflect.get(stored, name)) ? [] : name,
  )

/** A text, trimmed and limited in length. */
const text =
  (label: string, most = longestText): Field<string> =>
  (sent) => {
    if (isMissing(sent)) return ''
    if (typeof sent !== 'string' && typeof sent !== 'number') refuse(label)
    const value = String(sent).trim()
    return value.length > most ? refuse(label, `不能超过${most}个字`) : value
  }

/** A JSON text, stored unchanged after a check that the pages can read it. */
const json =
  (label: string, most: number, isReadable: (value: unknown) => boolean): Field<string> =>
  (sent) => {
    const content = text(label, most)(sent)
    try {
      if (isReadable(JSON.parse(content))) return content
    } catch {
      // Invalid JSON is refused below.
    }
    return refuse(label, '无法识别')
  }

interface Bounds {
  least?: number
  most?: number
  /** The number of decimal places to round to. */
  places?: number
}

/** A number, by default not negative. The placeholder for numbers hidden from the user counts as not sent. */
const figure =
  (label: string, { least = 0, most = largestFigure, places }: Bounds = {}): Field<number> =>
  (sent) => {
    if (isMissing(sent) || sent === hiddenFigure) return 0
    const value = typeof sent === 'string' ? Number(sent.replaceAll(',', '')) : sent
    if (typeof value !== 'number' || Number.isNaN(value)) refuse(label, '不是数字')
    if (value < least) refuse(label, `不能小于${least}`)
    if (value > most) refuse(label, `不能大于${most}`)
    return places === undefined ? value : round(value, places)
  }

/** An amount of money, rounded to cents; may be negative. */
const money = (label: string) => figure(label, { least: -largestFigure, places: 2 })

const isDay = (day: string) => new Date(`${day}T00:00:00Z`).toJSON()?.slice(0, 10) === day

/** A date "YYYY-MM-DD" with optional time. */
const time =
  (label: string): Field<string> =>
  (sent) => {
    const value = text(label)(sent)
    const [, day] = /^(\d{4}-\d\d-\d\d)(?: \d\d:\d\d(?::\d\d)?)?$/.exec(value) ?? []
    return !value || (day && isDay(day)) ? value : refuse(label)
  }

/** A date; a time after it is dropped. */
const day =
  (label: string): Field<string> =>
  (sent) =>
    time(label)(sent).slice(0, 10)

const flag =
  (label: string): Field<boolean> =>
  (sent) => {
    const value = typeof sent === 'boolean' ? String(sent) : text(label)(sent)
    if (!['', '0', '1', 'false', 'true'].includes(value)) refuse(label)
    return value === '1' || value === 'true'
  }

/** A boolean that is stored as 1 or 0. */
const bit =
  (label: string): Field<number> =>
  (sent) =>
    Number(flag(label)(sent))

/** One of the given codes, sent as text or number. The field is required unless there is a `fallback`. */
const oneOf =
  <const Code extends string | number, const Fallback extends string | number = never>(
    label: string,
    codes: readonly Code[],
    fallback?: Fallback,
  ): Field<Code | NoInfer<Fallback>> =>
  (sent) => {
    const value = text(label)(sent)
    return (value ? codes.find((code) => String(code) === value) : fallback) ?? refuse(label)
  }

interface Findable<T> {
  get(id: string): T | undefined
}

/** An id, converted to its record. Refused if there is no such record. */
const found =
  <T>(label: string, records: Findable<T>): Field<T> =>
  (sent) => {
    const id = text(label)(sent)
    if (!id) throw new Refusal(`请选择${label}`)
    return records.get(id) ?? refuse(label, '不存在或已删除')
  }

/** The id of an existing record, or empty. Pages also send "0" for no record. */
const id =
  (label: string, records: Findable<Stored>): Field<string> =>
  (sent) =>
    isMissing(sent) || sent === '0' || sent === 0 ? '' : found(label, records)(sent).id

/** A list, sent as an array or as text separated by commas. */
const list =
  <T>(label: string, entry: Field<T>, most = longestList): Field<T[]> =>
  (sent) => {
    if (isMissing(sent)) return []
    const entries = Array.isArray(sent) ? sent : text(label, Infinity)(sent).split(',').filter(Boolean)
    return entries.length > most ? refuse(label, `不能超过${most}项`) : entries.map((one) => entry(one))
  }

const record =
  <D extends Description>(label: string, description: D): Field<Read<D>> =>
  (sent) => {
    const fields = isMissing(sent) ? {} : sent
    return isRecord(fields) ? read(description, fields) : refuse(label)
  }

/** A nested record for a partial update: only fields that were sent are included. */
const changes =
  <D extends Description>(label: string, description: D): Field<Partial<Read<D>>> =>
  (sent) =>
    isRecord(sent) ? readSent(description, sent) : refuse(label)

/** Makes a field undefined, instead of empty, if it was not sent. */
const optional =
  <T>(inner: Field<T>): Field<T | undefined> =>
  (sent) =>
    isMissing(sent) || sent === hiddenFigure ? undefined : inner(sent)

/** Makes a field required: an empty text, zero or an empty list is refused. */
const required =
  <T>(inner: Field<T>, message: string): Field<T> =>
  (sent) => {
    const value = inner(sent)
    if (!value || (Array.isArray(value) && !value.length)) throw new Refusal(message)
    return value
  }

/** The names of the fields that the user has typed, for `onlyTyped`. */
const typed = optional(list('填写项', text('填写项')))

export const field = {
  typed,
  text,
  json,
  figure,
  money,
  day,
  time,
  flag,
  bit,
  oneOf,
  id,
  found,
  list,
  record,
  changes,
  optional,
  required,
}

/*
 * Stateless helpers; only the phone check and the plain toast show something to the user, the
 * others just return a value.
 */
import { showToast } from '@/platform/dialogs'

/** Small checks and conversions of plain values. */

export const showToastNoIcon = (text: string) => showToast(text)

/**
 * The number 0 and a text of nothing but spaces count as empty; the text '0' is valid.
 */
export const inputValid = (value?: string | number | null) => Boolean(value && String(value).replaceAll(' ', ''))

export function checkPhoneNumber(text: string): boolean {
  const valid = /^1\d{10}$/.test(text)
  if (!valid) showToastNoIcon('请输入正确的手机号')
  return valid
}

/**
 * The JSON round trip drops undefined fields, turns dates into texts, and throws for undefined
 * itself.
 */
export const cloneObj = <T>(value: T): T => JSON.parse(JSON.stringify(value))

export const handleObjectToArray = <T>(values: T[] | Record<string, T>): T[] =>
  Array.isArray(values) ? values : Object.values(values)

/**
 * If several entries share a key, the last one wins.
 */
export const handleArrayToObject = <T>(values: T[] | Record<string, T>, key: keyof T): Record<string, T> =>
  Array.isArray(values) ? Object.fromEntries(values.map((value) => [value[key], value])) : values

/*
 * Each code list is an array of `{ text, value }`, built once when the module loads. Validation
 * and label lookup both read these same arrays, so a code added to a list is accepted in requests
 * and gets its label without further changes.
 */
import { closingTexts } from '@rules/bill/amounts'
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import { typeOptions } from '@rules/bill/settlement'
import { field } from './input'

/** Code lists with their labels, sent to the phone when the user signs in. */

const entries = (texts: Record<string, string>) => Object.entries(texts).map(([value, text]) => ({ text, value }))

/**
 * Object keys that are whole numbers come out in ascending order, however they are written:
 * `preset_discount` gives 80, 85, 90, 95, 100, then the two named codes.
 */
export const dictionaries = {
  document_type: Object.entries(billKinds).map(([value, { name }]) => ({ text: name, value })),
  company_nature: entries({ 1: '供应商', 2: '客户', 3: '客户/供应商' }),
  preset_selling_price: entries({ 1: '零售价', 2: '预设售价一', 3: '预设售价二' }),
  preset_discount: entries({
    100: '不打折',
    95: '95折',
    90: '9折',
    85: '85折',
    80: '8折',
    discountRatioOne: '预设折扣一',
    discountRatioTwo: '预设折扣二',
  }),
  collection_type: typeOptions(billTypes.collection),
  payment_type: typeOptions(billTypes.payment),
  closing_status: [{ text: '全部', value: '-1' }, ...entries(closingTexts)],
  currency_type: entries({ 1: '人民币', 2: '美元', 3: '欧元', 4: '港币' }),
}

/** A request field that accepts a code of the dictionary, or nothing. */
export const dictionaryField = (label: string, code: keyof typeof dictionaries) =>
  field.oneOf(
    label,
    dictionaries[code].map(({ value }) => value),
    '',
  )

/**
 * The comparison is strict, so '2' finds a label but the number 2 would not. An unknown code gives
 * undefined.
 */
export const dictionaryText = (code: keyof typeof dictionaries) => (entry: string) =>
  dictionaries[code].find(({ value }) => value === entry)?.text

import type { ExtensionField } from '@rules/bill/types'

/** The types of extension fields. */
export const fieldKinds = [
  { value: 'select', text: '选择-单选' },
  { value: 'selectMultiple', text: '选择-多选' },
  { value: 'input', text: '输入框' },
  { value: 'datePicker', text: '日期时间' },
]

export const isChoice = (fieldType: string) => fieldType === 'select' || fieldType === 'selectMultiple'
export const kindText = (fieldType: string) => fieldKinds.find(({ value }) => value === fieldType)?.text

/** A copied bill does not know the ids of its fields, only their positions. */
const isSameSlot = (one: ExtensionField, other: ExtensionField) =>
  one.id && other.id ? one.id === other.id : one.sort === other.sort

/** Applies changed settings to the fields of a bill, keeping the values. A renamed field is found by its id. */
export function withEntered(settings: ExtensionField[], entered: ExtensionField[]): ExtensionField[] {
  const names = new Set(settings.map(({ fieldName }) => fieldName))
  const renamed = entered.filter(({ fieldName, sort }) => sort && !names.has(fieldName))
  return settings.map((field) => {
    const former =
      entered.find(({ fieldName }) => fieldName === field.fieldName) ??
      renamed.find((one) => isSameSlot(one, field) && one.fieldType === field.fieldType)
    return { ...field, fieldValue: former?.fieldValue ?? field.fieldValue ?? '' }
  })
}

import type { ExtensionField } from '@rules/bill/types'

/** The kinds of fields that an account book adds to its bills. */
export const fieldKinds = [
  { value: 'select', text: '选择-单选' },
  { value: 'selectMultiple', text: '选择-多选' },
  { value: 'input', text: '输入框' },
  { value: 'datePicker', text: '日期时间' },
]

export const isChoice = (fieldType: string) => fieldType === 'select' || fieldType === 'selectMultiple'
export const kindText = (fieldType: string) => fieldKinds.find(({ value }) => value === fieldType)?.text

/** The fields as they are set now, with what was entered into them. One that has got another name is known by its place. */
export function withEntered(settings: ExtensionField[], entered: ExtensionField[]): ExtensionField[] {
  const names = new Set(settings.map(({ fieldName }) => fieldName))
  const renamed = entered.filter(({ fieldName, sort }) => sort && !names.has(fieldName))
  return settings.map((field) => {
    const former =
      entered.find(({ fieldName }) => fieldName === field.fieldName) ??
      renamed.find(({ sort, fieldType }) => sort === field.sort && fieldType === field.fieldType)
    return { ...field, fieldValue: former?.fieldValue ?? field.fieldValue ?? '' }
  })
}

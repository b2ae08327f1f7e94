/** The kinds of fields that an account book adds to its bills. */
export const fieldKinds = [
  { value: 'select', text: '选择-单选' },
  { value: 'selectMultiple', text: '选择-多选' },
  { value: 'input', text: '输入框' },
  { value: 'datePicker', text: '日期时间' },
]

export const isChoice = (fieldType: string) => fieldType === 'select' || fieldType === 'selectMultiple'
export const kindText = (fieldType: string) => fieldKinds.find(({ value }) => value === fieldType)?.text

import { collection } from '../core/collection'
import { field, type Read } from '../core/input'

/** The extension fields (单据扩展属性) that an account book adds to its bills, up to five for each group of kinds. */

export const slotFields = {
  fieldName: field.text('属性名称'),
  fieldType: field.oneOf('属性类型', ['select', 'selectMultiple', 'input', 'datePicker'], ''),
  fieldOptionsFacade: field.list('选项', field.record('选项', { option: field.text('选项') }), 10),
  visibility: field.flag('是否显示'),
}

type ExtensionField = Read<typeof slotFields> & { orderType: string; sort: number }

export const extensionFields = collection<ExtensionField>('extension_field', ['orderType'])

export const extensionFieldsOf = (orderType: string) =>
  extensionFields.find({ orderType }).sort((one, other) => one.sort - other.sort)

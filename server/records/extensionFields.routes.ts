import { needs, Refusal, text, type Call, type Routes } from '../core/api'
import { collection } from '../core/collection'

/** The fields that an account book adds to the bills of a group. */

interface Field {
  hmxAccountBookId: string
  orderType: string
  fieldName: string
  fieldType: string
  fieldOptionsFacade: { option: string }[]
  visibility: boolean
  sort: number
}

const fields = collection<Field>('extension_field', ['hmxAccountBookId,orderType'])
const path = '/hmxOrderExtendField/hmxOrderExtendField'
const groups = ['1', '2', '3', '4', '5']
const most = 5

function list({ data, book }: Call) {
  const stored = fields.find({ hmxAccountBookId: book.id, orderType: text(data.orderType) || '1' })
  return stored.sort((one, other) => one.sort - other.sort)
}

const setting = '单据扩展属性'

/** All fields of a group are written together; one that has a record keeps it. */
function save(call: Call): void {
  const { extendFields } = call.data
  const orderType = text(call.data.orderType)
  if (!groups.includes(orderType) || !Array.isArray(extendFields) || extendFields.length > most)
    throw new Refusal('单据扩展属性不正确')
  const known = new Map(list(call).map((field) => [field.id, field]))
  extendFields.forEach((sent: Partial<Field> & { id?: string }, index) => {
    const { fieldName, fieldType, fieldOptionsFacade, visibility } = sent
    const options = (Array.isArray(fieldOptionsFacade) ? fieldOptionsFacade : []).map(({ option }) => ({
      option: text(option),
    }))
    const field = {
      fieldName: text(fieldName),
      fieldType: text(fieldType),
      fieldOptionsFacade: options,
      visibility: visibility === true,
      sort: index + 1,
    }
    if (field.visibility && !(field.fieldName && field.fieldType)) throw new Refusal('请完善内容')
    const stored = known.get(text(sent.id))
    if (stored) fields.change(stored.id, field)
    else fields.add({ ...field, orderType, hmxAccountBookId: call.book.id })
  })
}

export default {
  [`GET ${path}/list`]: list,
  [`POST ${path}/add`]: needs(setting, 'edit', save),
  [`POST ${path}/edit`]: needs(setting, 'edit', save),
} satisfies Routes as Routes

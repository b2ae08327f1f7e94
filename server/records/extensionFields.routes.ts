import { anyMember, needs, Refusal, text, type Routes } from '../core/api'
import { field, read } from '../core/input'
import { extensionFields, extensionFieldsOf, slotFields } from './extensionFields'

const path = '/hmxOrderExtendField/hmxOrderExtendField'

const group = {
  orderType: field.oneOf('单据类型', ['1', '2', '3', '4', '5']),
  extendFields: field.list('单据扩展属性', field.record('单据扩展属性', { id: field.text('属性'), ...slotFields }), 5),
}

/** Saves all fields of a group. Existing fields keep their id. */
const save = needs('单据扩展属性', 'edit', ({ data }) => {
  const { orderType, extendFields } = read(group, data)
  const known = new Set(extensionFieldsOf(orderType).map(({ id }) => id))
  extendFields.forEach(({ id, ...slot }, index) => {
    if (slot.visibility && !(slot.fieldName && slot.fieldType)) throw new Refusal('请完善内容')
    const kept = { ...slot, orderType, sort: index + 1 }
    if (known.has(id)) extensionFields.change(id, kept)
    else extensionFields.add(kept)
  })
})

export default {
  [`GET ${path}/list`]: anyMember(({ data }) => extensionFieldsOf(text(data.orderType) || '1')),
  [`POST ${path}/add`]: save,
  [`POST ${path}/edit`]: save,
} satisfies Routes

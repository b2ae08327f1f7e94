import { anyMember, needs, Refusal, text, type Routes } from '../core/api'
import { field, read } from '../core/input'
import { extensionFields, extensionFieldsOf, slotFields } from './extensionFields'
import { refuseOutdated, withNextRevision } from './masters'

const path = '/hmxOrderExtendField/hmxOrderExtendField'

const groupFields = {
  orderType: field.oneOf('单据类型', ['1', '2', '3', '4', '5']),
  extendFields: field.list('单据扩展属性', field.record('单据扩展属性', { id: field.text('属性'), ...slotFields }), 5),
}

/** Saves all fields of a group. Existing fields keep their id. */
const save = needs('单据扩展属性', 'edit', ({ data }) => {
  const { orderType, extendFields } = read(groupFields, data)
  const stored = extensionFieldsOf(orderType)
  const existingIds = stored.map(({ id }) => id)
  // All fields of a group have the same revision, since they are saved together.
  const [group = {}] = stored
  refuseOutdated(group, data)
  // A page that got no reply to its first request does not know the ids yet.
  const isFirstRequest = extendFields.every(({ id }) => !id)
  extendFields.forEach(({ id: sentId, ...values }, index) => {
    const id = isFirstRequest ? existingIds[index] : existingIds.find((existing) => existing === sentId)
    if (values.visibility && !(values.fieldName && values.fieldType)) throw new Refusal('请完善内容')
    const extensionField = withNextRevision(group, { ...values, orderType, sort: index + 1 }, data)
    if (id) extensionFields.change(id, extensionField)
    else extensionFields.add(extensionField)
  })
})

export default {
  [`GET ${path}/list`]: anyMember(({ data }) => extensionFieldsOf(text(data.orderType) || '1')),
  [`POST ${path}/add`]: save,
  [`POST ${path}/edit`]: save,
} satisfies Routes

import { may } from '../access/books'
import { allowedIf, anyMember, Refusal, Success, type Call, type Routes } from '../core/api'
import { field } from '../core/input'
import { otherTypes } from './otherTypes'
import { isInUse } from './recordsInUse'

const path = '/hmxotherordertype/hmxOtherOrderType'

const direction = field.oneOf('类型', [1, 2])
const existing = field.found('类型', otherTypes)

/** Whoever may write other inbound or outbound bills may edit their types. */
const mayEditTypes = ({ member }: Call) => may(member, '其他入库单', 'enter') || may(member, '其他出库单', 'enter')

/** Reads the name of a type, and refuses one that exists already. */
function readType(sent: unknown, type: number, id?: string) {
  const description = field.required(field.text('类型名称', 50), '请输入类型')(sent)
  const duplicate = otherTypes.first({ description, type })
  if (duplicate && duplicate.id !== id) throw new Refusal(`类型“${description}”已存在`)
  return { description, type }
}

function edit({ data }: Call) {
  const { id, type } = existing(data.id)
  return new Success('编辑成功！', otherTypes.change(id, readType(data.description, type, id)))
}

function remove({ data }: Call) {
  const { id, description } = existing(data.id)
  if (isInUse('otherType', id)) throw new Refusal(`类型“${description}”已有单据使用，不能删除`)
  otherTypes.remove({ id })
  return new Success('删除成功！')
}

export default {
  [`GET ${path}/list`]: anyMember(({ data }) => otherTypes.find(data.type ? { type: direction(data.type) } : {})),
  [`POST ${path}/add`]: allowedIf(
    mayEditTypes,
    ({ data }) => new Success('添加成功！', otherTypes.add(readType(data.description, direction(data.type)))),
  ),
  [`POST ${path}/edit`]: allowedIf(mayEditTypes, edit),
  [`GET ${path}/delete`]: allowedIf(mayEditTypes, remove),
} satisfies Routes

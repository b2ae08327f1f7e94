/*
 * Keeps the list of reasons that other inbound and outbound bills can give. Every change goes
 * through the same permission test, while any member may read the list. Adding and editing share
 * one reader, which checks the name against the stored types; editing and deleting first look up
 * the stored record. Each change is noted as an operation once it has been stored.
 */
import { may } from '../access/books'
import { noteOperation } from '../access/operations'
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
  // The name is compared within one direction, so the same name can exist once for inbound and
  // once for outbound bills.
  const duplicate = otherTypes.first({ description, type })
  // On an edit the record found may be the edited one itself, which may keep its name. On an add,
  // `id` is undefined, so any match is refused.
  if (duplicate && duplicate.id !== id) throw new Refusal(`类型“${description}”已存在`)
  return { description, type }
}

const note = (call: Call, type: string, subject: string) =>
  noteOperation(call, { object: '其他出入库类型', type, subject })

function add(call: Call) {
  const { data } = call
  const added = otherTypes.add(readType(data.description, direction(data.type)))
  note(call, '新增', added.description)
  return new Success('添加成功！', added)
}

function edit(call: Call) {
  const { data } = call
  // The direction comes from the stored record. A type sent with an edit is ignored, so a type
  // cannot move between inbound and outbound.
  const { id, type } = existing(data.id)
  const changed = otherTypes.change(id, readType(data.description, type, id))
  note(call, '修改', changed.description)
  return new Success('编辑成功！', changed)
}

function remove(call: Call) {
  const { id, description } = existing(call.data.id)
  // The check must come before the removal, or bills would point to a type that is gone.
  if (isInUse('otherType', id)) throw new Refusal(`类型“${description}”已有单据使用，不能删除`)
  otherTypes.remove({ id })
  note(call, '删除', description)
  return new Success('删除成功！')
}

export default {
  [`GET ${path}/list`]: anyMember(({ data }) => otherTypes.find(data.type ? { type: direction(data.type) } : {})),
  [`POST ${path}/add`]: allowedIf(mayEditTypes, add),
  [`POST ${path}/edit`]: allowedIf(mayEditTypes, edit),
  [`GET ${path}/delete`]: allowedIf(mayEditTypes, remove),
} satisfies Routes

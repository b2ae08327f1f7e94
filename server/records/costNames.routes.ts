/*
 * Lists, adds, renames and hides the names that expense bills and other income bills can use. Each
 * write first checks the member's right to the bills of the name's type and notes the operation,
 * then changes the collection. Deleting sets `hidden`, which takes the name out of the list and
 * the duplicate check, and adding the same name clears it again.
 */
import { may } from '../access/books'
import { noteOperation } from '../access/operations'
import { anyMember, pageOf, Refusal, Success, type Call, type Routes } from '../core/api'
import { field, read } from '../core/input'
import { costNames, costNameTypes, type CostName } from './costNames'

const path = '/costOrder/hmxGeneralCostName'

const typeField = { costNameType: field.oneOf('名称类型', Object.values(costNameTypes)) }
const nameField = { costName: field.required(field.text('名称', 50), '请输入名称') }
const existing = field.found('名称', costNames)

const visibleNames = (match: Partial<CostName>) => costNames.find(match).filter(({ hidden }) => !hidden)

/** Refuses members who may not write the bills in which the name can be used. */
function requireNameRight(call: Call, { costNameType, costName }: CostName): void {
  const menu = costNameType === costNameTypes.expense ? '一般费用单' : '其他收入单'
  if (!may(call.member, menu, 'enter') && !may(call.member, menu, 'edit')) throw new Refusal('没有权限！')
  noteOperation(call, { object: menu, subject: costName })
}

/** Adds a name. If it was deleted before, it is restored, so that earlier bills belong to it again. */
function add(call: Call) {
  const name = read({ ...typeField, ...nameField }, call.data)
  requireNameRight(call, name)
  // A visible match is preferred to a hidden one, so adding a name twice ends in the same record.
  // The type is part of the match: the same text under the other type does not count.
  const existingName = visibleNames(name).at(0) ?? costNames.first(name)
  return new Success(
    '添加成功！',
    existingName ? costNames.change(existingName.id, { hidden: undefined }) : costNames.add(name),
  )
}

function rename(call: Call) {
  const { id, costNameType } = existing(call.data.id)
  // The type comes from the stored record, so a rename cannot move a name from expenses to income.
  const name = { costNameType, ...read(nameField, call.data) }
  requireNameRight(call, name)
  // The record itself is left out, so that saving a name unchanged is accepted.
  if (visibleNames(name).some((other) => other.id !== id)) throw new Refusal('名称已存在')
  costNames.change(id, name)
  return new Success('修改成功！')
}

function remove(call: Call) {
  const name = existing(call.data.id)
  requireNameRight(call, name)
  costNames.change(name.id, { hidden: true })
  return new Success('删除成功！')
}

export default {
  [`GET ${path}/list`]: anyMember(({ data }) => pageOf(visibleNames(read(typeField, data)), data)),
  [`POST ${path}/add`]: anyMember(add),
  [`PUT ${path}/edit`]: anyMember(rename),
  [`DELETE ${path}/delete`]: anyMember(remove),
} satisfies Routes

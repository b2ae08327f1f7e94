import { may } from '../access/books'
import { noteOperation } from '../access/operations'
import { anyMember, pageOf, Refusal, Success, type Call, type Routes } from '../core/api'
import { field, read } from '../core/input'
import { costNames, costNameTypes, type CostName } from './costNames'

const path = '/costOrder/hmxGeneralCostName'

const ofType = { costNameType: field.oneOf('名称类型', Object.values(costNameTypes)) }
const named = { costName: field.required(field.text('名称', 50), '请输入名称') }
const found = field.found('名称', costNames)

const inUse = (match: Partial<CostName>) => costNames.find(match).filter(({ hidden }) => !hidden)

/** Refuses members who may not write the bills for which the name is used. */
function requireNameRight(call: Call, { costNameType, costName }: CostName): void {
  const menu = costNameType === costNameTypes.expense ? '一般费用单' : '其他收入单'
  if (!may(call.member, menu, 'enter') && !may(call.member, menu, 'edit')) throw new Refusal('没有权限！')
  noteOperation(call, { object: menu, subject: costName })
}

/** Adds a name. If it was deleted before, it is restored, so that it keeps its past bills. */
function add(call: Call) {
  const name = read({ ...ofType, ...named }, call.data)
  requireNameRight(call, name)
  const known = inUse(name).at(0) ?? costNames.first(name)
  return new Success('添加成功！', known ? costNames.change(known.id, { hidden: undefined }) : costNames.add(name))
}

function rename(call: Call) {
  const { id, costNameType } = found(call.data.id)
  const name = { costNameType, ...read(named, call.data) }
  requireNameRight(call, name)
  if (inUse(name).some((other) => other.id !== id)) throw new Refusal('名称已存在')
  costNames.change(id, name)
  return new Success('修改成功！')
}

function remove(call: Call) {
  const name = found(call.data.id)
  requireNameRight(call, name)
  costNames.change(name.id, { hidden: true })
  return new Success('删除成功！')
}

export default {
  [`GET ${path}/list`]: anyMember(({ data }) => pageOf(inUse(read(ofType, data)), data)),
  [`POST ${path}/add`]: anyMember(add),
  [`PUT ${path}/edit`]: anyMember(rename),
  [`DELETE ${path}/delete`]: anyMember(remove),
} satisfies Routes

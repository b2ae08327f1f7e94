import { goodsDictionaries } from '@rules/goods/dictionaries'
import { list, needs, Refusal, Said, text, type Call, type Routes } from '../core/api'
import { attributeGroups, attributes, words, type Attribute } from './attributes'
import type { Stored } from '../core/collection'
import { goods } from './goods'
import { inBook } from './masters'

/** Colours and sizes with their groups, and the dictionaries of the goods that have them. */

const menu = '颜色尺码'
const path = '/hmxGoods/attribute'
const groupPath = '/hmxGoods/attributeGroup'
const dictionaryPath = '/hmxGoods/colorSize'

/** The name of a new or changed record, which none of its neighbours may bear. */
function freeName<K extends string>(
  record: Record<string, unknown>,
  field: K,
  neighbours: (Stored & Record<K, string>)[],
): string {
  const name = text(record[field]).trim()
  if (!name) throw new Refusal('名称不能为空')
  if (neighbours.some((other) => other.id !== text(record.id) && other[field] === name))
    throw new Refusal(`“${name}”已存在`)
  return name
}

const withColorSize = ({ book }: Call) => goods.find({ hmxAccountBookId: book.id, specialFunctionType: ['1', '1,2'] })

/** Refuses to give up what one of the goods is described with. */
function refuseUsed(
  described: ReturnType<typeof withColorSize>,
  field: string,
  { id, attributeValue }: Stored & { attributeValue: string },
): void {
  const user = described.find((record) => list(record[field]).includes(id))
  if (user) throw new Refusal(`“${attributeValue}”已被商品“${user.goodsName}”使用，不能删除`)
}

type Group = Pick<Attribute, 'hmxAccountBookId' | 'attributeType' | 'attributeGroupId'>

const membersOf = ({ hmxAccountBookId, attributeType, attributeGroupId }: Group) =>
  attributes.find({ hmxAccountBookId, attributeType, attributeGroupId }).sort((one, other) => one.sort - other.sort)

/** A place in the group, behind its other members. */
const placeIn = (group: Group) => ({ ...group, sort: (membersOf(group).at(-1)?.sort ?? -1) + 1 })

/** The group that a request names; both "-1" and nothing stand for what lies in none. */
function wantedGroup(call: Call, attributeType: string): Group {
  const wanted = text(call.data.attributeGroupId)
  const attributeGroupId = wanted === '-1' ? '' : wanted
  if (attributeGroupId && inBook(attributeGroups, call, attributeGroupId).groupType !== attributeType)
    throw new Refusal('分组与属性的类型不一致')
  return { hmxAccountBookId: call.book.id, attributeType, attributeGroupId }
}

function listByGroup({ data, book }: Call) {
  const [hmxAccountBookId, attributeType] = [book.id, text(data.attributeType)]
  const groups = attributeGroups.find({ hmxAccountBookId, groupType: attributeType })
  return [...groups, { id: undefined, groupName: '未分组' }].map(({ id, groupName }) => ({
    groupId: id,
    groupName,
    children: membersOf({ hmxAccountBookId, attributeType, attributeGroupId: id ?? '' }).map((member) => ({
      id: member.id,
      text: member.attributeValue,
    })),
  }))
}

function add(call: Call) {
  const attributeType = text(call.data.attributeType)
  if (!['1', '2'].includes(attributeType)) throw new Refusal('属性类型不正确')
  const group = wantedGroup(call, attributeType)
  const attributeValue = freeName(call.data, 'attributeValue', membersOf(group))
  return attributes.add({ ...placeIn(group), attributeValue }).id
}

function rename(call: Call) {
  const stored = inBook(attributes, call, call.data.id)
  attributes.change(stored.id, { attributeValue: freeName(call.data, 'attributeValue', membersOf(stored)) })
}

function remove(call: Call) {
  const described = withColorSize(call)
  for (const id of list(call.data.id)) {
    const attribute = inBook(attributes, call, id)
    const field = attribute.attributeType === '1' ? 'specialFunctionColorId' : 'specialFunctionSizeId'
    refuseUsed(described, field, attribute)
    attributes.remove({ id })
  }
}

function sort(call: Call) {
  const places = (Array.isArray(call.body) ? call.body : []) as { id: unknown; sort: unknown }[]
  places.forEach((place) => attributes.change(inBook(attributes, call, place.id).id, { sort: Number(place.sort) || 0 }))
}

function move(call: Call) {
  for (const id of list(call.data.id)) {
    const attribute = inBook(attributes, call, id)
    const group = wantedGroup(call, attribute.attributeType)
    if (attribute.attributeGroupId === group.attributeGroupId) continue
    freeName({ ...attribute }, 'attributeValue', membersOf(group))
    attributes.change(id, placeIn(group))
  }
}

const groupsOf = ({ book }: Call, groupType: string) => attributeGroups.find({ hmxAccountBookId: book.id, groupType })

function addGroup(call: Call) {
  const groupType = text(call.data.groupType)
  const groupName = freeName(call.data, 'groupName', groupsOf(call, groupType))
  return attributeGroups.add({ hmxAccountBookId: call.book.id, groupType, groupName }).id
}

function renameGroup(call: Call) {
  const { id, groupType } = inBook(attributeGroups, call, call.data.id)
  attributeGroups.change(id, { groupName: freeName(call.data, 'groupName', groupsOf(call, groupType)) })
}

function removeGroup(call: Call) {
  const { id, hmxAccountBookId, groupType } = inBook(attributeGroups, call, call.data.id)
  const group = { hmxAccountBookId, attributeType: groupType, attributeGroupId: id }
  membersOf(group).forEach((member) => attributes.change(member.id, placeIn({ ...group, attributeGroupId: '' })))
  attributeGroups.remove({ id })
  return '删除成功，其中的属性已移到未分组'
}

function dictionary(type: string, name: string): Routes {
  const all = ({ book }: Call) => words.find({ hmxAccountBookId: book.id, type })
  return {
    [`GET ${dictionaryPath}/list${name}`]: all,
    [`POST ${dictionaryPath}/add${name}`]: needs(menu, 'enter', (call) => {
      const attributeValue = freeName(call.data, 'attributeValue', all(call))
      return new Said('保存成功', words.add({ hmxAccountBookId: call.book.id, type, attributeValue }).id)
    }),
    [`PUT ${dictionaryPath}/edit${name}`]: needs(menu, 'edit', (call) => {
      const { id } = inBook(words, call, call.data.id)
      words.change(id, { attributeValue: freeName(call.data, 'attributeValue', all(call)) })
      return new Said('保存成功')
    }),
    [`DELETE ${dictionaryPath}/delete${name}`]: needs(menu, 'delete', (call) => {
      const word = inBook(words, call, call.data.id)
      refuseUsed(withColorSize(call), `colorSize${name}`, word)
      words.remove({ id: word.id })
    }),
  }
}

const dictionaries: Routes = Object.assign(
  {},
  ...Object.entries(goodsDictionaries).map(([type, { name }]) => dictionary(type, name)),
)

export default {
  [`GET ${path}/listByGroup`]: listByGroup,
  [`POST ${path}/add`]: needs(menu, 'enter', add),
  [`POST ${path}/edit`]: needs(menu, 'edit', rename),
  [`DELETE ${path}/delete`]: needs(menu, 'delete', remove),
  [`POST ${path}/sort`]: needs(menu, 'edit', sort),
  [`POST ${path}/move`]: needs(menu, 'edit', move),
  [`POST ${groupPath}/add`]: needs(menu, 'enter', addGroup),
  [`POST ${groupPath}/edit`]: needs(menu, 'edit', renameGroup),
  [`DELETE ${groupPath}/delete`]: needs(menu, 'delete', removeGroup),
  ...dictionaries,
} satisfies Routes

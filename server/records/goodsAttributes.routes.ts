import { goodsDictionaries } from '@rules/goods/dictionaries'
import { anyMember, list, needs, Refusal, Success, text, type Call, type Routes } from '../core/api'
import type { Stored } from '../core/collection'
import { field } from '../core/input'
import { attributeGroups, attributes, words, type Attribute } from './attributes'
import { goods } from './goods'

/** Colours and sizes with their groups, and the dictionaries of the goods that have them. */

const menu = '颜色尺码'
const path = '/hmxGoods/attribute'
const groupPath = '/hmxGoods/attributeGroup'
const dictionaryPath = '/hmxGoods/colorSize'

const typeOf = field.oneOf('属性类型', ['1', '2'])
const attribute = field.found('属性', attributes)
const several = field.list('属性', attribute)
const group = field.found('分组', attributeGroups)

/** Reads the name of a new or changed record, and refuses it if one of `neighbours` has it. */
function freeName<K extends string>(sent: unknown, key: K, neighbours: (Stored & Record<K, string>)[], own?: string) {
  const name = field.required(field.text('名称'), '名称不能为空')(sent)
  if (neighbours.some((other) => other.id !== own && other[key] === name)) throw new Refusal(`“${name}”已存在`)
  return name
}

type Group = Pick<Attribute, 'attributeType' | 'attributeGroupId'>

const membersOf = ({ attributeType, attributeGroupId }: Group) =>
  attributes
    .find({ attributeType, attributeGroupId })
    .filter(({ hidden }) => !hidden)
    .sort((one, other) => one.sort - other.sort)

/** The fields that put an attribute at the end of a group. */
const atEndOf = (group: Group) => ({ ...group, sort: (membersOf(group).at(-1)?.sort ?? -1) + 1 })

/** The group in a request. "-1" and an empty value mean no group. */
function wantedGroup({ attributeGroupId: sent }: Call['data'], attributeType: string): Group {
  const found = text(sent) === '-1' ? undefined : field.optional(group)(sent)
  if (found && found.groupType !== attributeType) throw new Refusal('分组与属性的类型不一致')
  return { attributeType, attributeGroupId: found?.id ?? '' }
}

function listByGroup({ data }: Call) {
  const attributeType = text(data.attributeType)
  const groups = attributeGroups.find({ groupType: attributeType })
  return [...groups, { id: undefined, groupName: '未分组' }].map(({ id, groupName }) => ({
    groupId: id,
    groupName,
    children: membersOf({ attributeType, attributeGroupId: id ?? '' }).map((member) => ({
      id: member.id,
      text: member.attributeValue,
    })),
  }))
}

/** Adds a colour or size. If it was deleted before, it is restored, so that it keeps its past bills. */
function add({ data }: Call) {
  const group = wantedGroup(data, typeOf(data.attributeType))
  const attributeValue = freeName(data.attributeValue, 'attributeValue', membersOf(group))
  const known = attributes.find(group).find((one) => one.hidden && one.attributeValue === attributeValue)
  const placed = { ...atEndOf(group), attributeValue }
  return (known ? attributes.change(known.id, { ...placed, hidden: undefined }) : attributes.add(placed)).id
}

function rename({ data }: Call) {
  const { id, ...stored } = attribute(data.id)
  attributes.change(id, { attributeValue: freeName(data.attributeValue, 'attributeValue', membersOf(stored), id) })
}

/** Deletes colours and sizes by hiding them, because bills may still refer to them. */
const hide = ({ data }: Call) => several(data.id).forEach(({ id }) => attributes.change(id, { hidden: true }))

const places = field.list('顺序', field.record('顺序', { id: attribute, sort: field.figure('顺序') }))
const putInOrder = ({ body }: Call) => places(body).forEach(({ id: { id }, sort }) => attributes.change(id, { sort }))

function move({ data }: Call) {
  for (const { id, attributeType, attributeGroupId, attributeValue } of several(data.id)) {
    const group = wantedGroup(data, attributeType)
    if (attributeGroupId === group.attributeGroupId) continue
    freeName(attributeValue, 'attributeValue', membersOf(group))
    attributes.change(id, atEndOf(group))
  }
}

function addGroup({ data }: Call) {
  const groupType = typeOf(data.groupType)
  const groupName = freeName(data.groupName, 'groupName', attributeGroups.find({ groupType }))
  return attributeGroups.add({ groupType, groupName }).id
}

function renameGroup({ data }: Call) {
  const { id, groupType } = group(data.id)
  attributeGroups.change(id, {
    groupName: freeName(data.groupName, 'groupName', attributeGroups.find({ groupType }), id),
  })
}

function removeGroup({ data }: Call) {
  const { id, groupType: attributeType } = group(data.id)
  for (const member of membersOf({ attributeType, attributeGroupId: id }))
    attributes.change(member.id, atEndOf({ attributeType, attributeGroupId: '' }))
  attributeGroups.remove({ id })
  return '删除成功，其中的属性已移到未分组'
}

function dictionary([type, { name, title }]: [string, { name: string; title: string }]): Routes {
  const all = () => words.find({ type })
  const word = field.found(title, { get: (id) => all().find((known) => known.id === id) })
  return {
    [`GET ${dictionaryPath}/list${name}`]: anyMember(all),
    [`POST ${dictionaryPath}/add${name}`]: needs(menu, 'enter', ({ data }) => {
      const attributeValue = freeName(data.attributeValue, 'attributeValue', all())
      return new Success('保存成功', words.add({ type, attributeValue }).id)
    }),
    [`PUT ${dictionaryPath}/edit${name}`]: needs(menu, 'edit', ({ data }) => {
      const { id } = word(data.id)
      words.change(id, { attributeValue: freeName(data.attributeValue, 'attributeValue', all(), id) })
      return new Success('保存成功')
    }),
    [`DELETE ${dictionaryPath}/delete${name}`]: needs(menu, 'delete', ({ data }) => {
      const { id, attributeValue } = word(data.id)
      // All goods are searched: even one that no longer has colours and sizes keeps these fields.
      const user = goods.find().find((record) => list(record[`colorSize${name}`]).includes(id))
      if (user) throw new Refusal(`“${attributeValue}”已被商品“${user.goodsName}”使用，不能删除`)
      words.remove({ id })
    }),
  }
}

export default {
  [`GET ${path}/listByGroup`]: anyMember(listByGroup),
  [`POST ${path}/add`]: needs(menu, 'enter', add),
  [`POST ${path}/edit`]: needs(menu, 'edit', rename),
  [`DELETE ${path}/delete`]: needs(menu, 'delete', hide),
  [`POST ${path}/sort`]: needs(menu, 'edit', putInOrder),
  [`POST ${path}/move`]: needs(menu, 'edit', move),
  [`POST ${groupPath}/add`]: needs(menu, 'enter', addGroup),
  [`POST ${groupPath}/edit`]: needs(menu, 'edit', renameGroup),
  [`DELETE ${groupPath}/delete`]: needs(menu, 'delete', removeGroup),
  ...(Object.assign({}, ...Object.entries(goodsDictionaries).map(dictionary)) as Routes),
} satisfies Routes

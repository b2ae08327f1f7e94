/*
 * Turns requests into changes of the collections `attributes`, `attributeGroups` and
 * `dictionaryWords`. A handler first resolves the ids and the group it was sent, then checks the
 * name with `uniqueName`, and writes after that. A group is described by its type together with
 * its id, where the empty id stands for the ungrouped attributes, which have no group record.
 * `membersOf` lists what is visible in such a group, and `endOf` builds on it to hand out places
 * behind the last one. The dictionaries have no groups, so their routes are generated from
 * `goodsDictionaries`.
 */
import { goodsDictionaries } from '@rules/goods/dictionaries'
import { anyMember, list, needs, Refusal, Success, text, type Call, type Routes } from '../core/api'
import type { Stored } from '../core/collection'
import { field } from '../core/input'
import { attributeGroups, attributes, dictionaryWords, type Attribute } from './attributes'
import { goods } from './goods'

/** Requests for colours and sizes with their groups, and for the dictionaries of the goods that have them. */

const menu = '颜色尺码'
const path = '/hmxGoods/attribute'
const groupPath = '/hmxGoods/attributeGroup'
const dictionaryPath = '/hmxGoods/colorSize'

/**
 * "1" is a colour and "2" a size. Groups carry the same codes in `groupType`.
 */
const typeOf = field.oneOf('属性类型', ['1', '2'])
const attribute = field.found('属性', attributes)
const attributeList = field.list('属性', attribute)
const group = field.found('分组', attributeGroups)

/** Reads the name of a new or changed record. Refuses it if another of `records` has it in the field `key`. */
function uniqueName<K extends string>(sent: unknown, key: K, records: (Stored & Record<K, string>)[], ownId?: string) {
  const name = field.required(field.text('名称'), '名称不能为空')(sent)
  // A renamed record is skipped by its id, so it can be saved under its unchanged name. Without
  // `ownId` the name is compared with all of `records`.
  if (records.some((other) => other.id !== ownId && other[key] === name)) throw new Refusal(`“${name}”已存在`)
  return name
}

/**
 * The id alone is not enough, because ungrouped colours and ungrouped sizes share the empty
 * `attributeGroupId`.
 */
type Group = Pick<Attribute, 'attributeType' | 'attributeGroupId'>

/**
 * Hidden attributes are left out, so their names are free again and they take no part in the
 * numbering of `endOf`. The filter makes a new array, which callers may sort or extend without
 * touching the collection.
 */
const membersOf = ({ attributeType, attributeGroupId }: Group) =>
  attributes
    .find({ attributeType, attributeGroupId })
    .filter(({ hidden }) => !hidden)
    .sort((one, other) => one.sort - other.sort)

/** Returns a function for the fields that put one attribute after the other at the end of a group. */
function endOf(group: Group) {
  // An empty group starts at -1, so its first attribute gets 0. If the last one has 4, the next
  // calls give 5 and 6.
  let last = membersOf(group).at(-1)?.sort ?? -1
  return () => ({ ...group, sort: ++last })
}

/** The group in a request. "-1" and an empty value mean no group. */
function requestedGroup({ attributeGroupId: sent }: Call['data'], attributeType: string): Group {
  const found = text(sent) === '-1' ? undefined : field.optional(group)(sent)
  // `listByGroup` looks members up by type and group together, so a size in a group of colours
  // would appear in no list.
  if (found && found.groupType !== attributeType) throw new Refusal('分组与属性的类型不一致')
  return { attributeType, attributeGroupId: found?.id ?? '' }
}

function listByGroup({ data }: Call) {
  const attributeType = text(data.attributeType)
  const groups = attributeGroups.find({ groupType: attributeType })
  // The ungrouped attributes come last, as an entry without a `groupId`. Its missing id becomes
  // the empty one when the members are looked up.
  return [...groups, { id: undefined, groupName: '未分组' }].map(({ id, groupName }) => ({
    groupId: id,
    groupName,
    children: membersOf({ attributeType, attributeGroupId: id ?? '' }).map((member) => ({
      id: member.id,
      text: member.attributeValue,
    })),
  }))
}

/** Adds a colour or size. If it was deleted before, it is restored, so that earlier bills belong to it again. */
function add({ data }: Call) {
  const group = requestedGroup(data, typeOf(data.attributeType))
  const attributeValue = uniqueName(data.attributeValue, 'attributeValue', membersOf(group))
  // This cannot use `membersOf`, which leaves hidden attributes out. The search stays within the
  // group, so a colour hidden in one group and added to another becomes a new record.
  const deleted = attributes.find(group).find((one) => one.hidden && one.attributeValue === attributeValue)
  const changes = { ...endOf(group)(), attributeValue }
  return (deleted ? attributes.change(deleted.id, { ...changes, hidden: undefined }) : attributes.add(changes)).id
}

function rename({ data }: Call) {
  const { id, ...stored } = attribute(data.id)
  attributes.change(id, { attributeValue: uniqueName(data.attributeValue, 'attributeValue', membersOf(stored), id) })
}

/** Deletes colours and sizes by hiding them, because bills may still refer to them. */
const hide = ({ data }: Call) => attributeList(data.id).forEach(({ id }) => attributes.change(id, { hidden: true }))

/**
 * The list is the request body itself. Reading replaces each id by the record found, hence the
 * nested `id` below.
 */
const order = field.list('顺序', field.record('顺序', { id: attribute, sort: field.figure('顺序') }))
const putInOrder = ({ body }: Call) => order(body).forEach(({ id: { id }, sort }) => attributes.change(id, { sort }))

function move({ data }: Call) {
  const sent = attributeList(data.id)
  for (const attributeType of new Set(sent.map((one) => one.attributeType))) {
    // Without a target group, colours and sizes can be moved in one request, and each type goes to
    // its own ungrouped list. With one, `requestedGroup` refuses the other type.
    const group = requestedGroup(data, attributeType)
    const [members, nextPlace] = [membersOf(group), endOf(group)]
    for (const one of sent) {
      // Attributes of the other type have their own round. Those already in the target group keep
      // their place, and would otherwise clash with their own name.
      if (one.attributeType !== attributeType || one.attributeGroupId === group.attributeGroupId) continue
      uniqueName(one.attributeValue, 'attributeValue', members)
      // The moved attribute joins `members`, so that a second one of the same name in this request
      // is refused too.
      members.push(attributes.change(one.id, nextPlace()))
    }
  }
}

function addGroup({ data }: Call) {
  const groupType = typeOf(data.groupType)
  const groupName = uniqueName(data.groupName, 'groupName', attributeGroups.find({ groupType }))
  return attributeGroups.add({ groupType, groupName }).id
}

function renameGroup({ data }: Call) {
  const { id, groupType } = group(data.id)
  attributeGroups.change(id, {
    groupName: uniqueName(data.groupName, 'groupName', attributeGroups.find({ groupType }), id),
  })
}

function removeGroup({ data }: Call) {
  const { id, groupType: attributeType } = group(data.id)
  const nextPlace = endOf({ attributeType, attributeGroupId: '' })
  // The members must leave before the group is removed, because `listByGroup` reaches them through
  // existing groups. They line up behind those already ungrouped: if the last of these has 0, four
  // members get 1 to 4.
  for (const member of membersOf({ attributeType, attributeGroupId: id })) attributes.change(member.id, nextPlace())
  attributeGroups.remove({ id })
  return '删除成功，其中的属性已移到未分组'
}

/** The requests for one dictionary. */
function dictionaryRoutes([type, { name, title }]: [string, { name: string; title: string }]): Routes {
  const all = () => dictionaryWords.find({ type })
  // The search is limited to this dictionary, so the id of a word from another one is not found.
  const word = field.found(title, { get: (id) => all().find((entry) => entry.id === id) })
  return {
    [`GET ${dictionaryPath}/list${name}`]: anyMember(all),
    [`POST ${dictionaryPath}/add${name}`]: needs(menu, 'enter', ({ data }) => {
      const attributeValue = uniqueName(data.attributeValue, 'attributeValue', all())
      return new Success('保存成功', dictionaryWords.add({ type, attributeValue }).id)
    }),
    [`PUT ${dictionaryPath}/edit${name}`]: needs(menu, 'edit', ({ data }) => {
      const { id } = word(data.id)
      dictionaryWords.change(id, { attributeValue: uniqueName(data.attributeValue, 'attributeValue', all(), id) })
      return new Success('保存成功')
    }),
    [`DELETE ${dictionaryPath}/delete${name}`]: needs(menu, 'delete', ({ data }) => {
      const { id, attributeValue } = word(data.id)
      // This searches all goods, because a goods keeps these fields even if it no longer has colours and sizes.
      const goodsWithWord = goods.find().find((record) => list(record[`colorSize${name}`]).includes(id))
      if (goodsWithWord) throw new Refusal(`“${attributeValue}”已被商品“${goodsWithWord.goodsName}”使用，不能删除`)
      // Unlike a colour, a word is really removed, which is why no goods may still refer to it.
      dictionaryWords.remove({ id })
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
  ...(Object.assign({}, ...Object.entries(goodsDictionaries).map(dictionaryRoutes)) as Routes),
} satisfies Routes

import { round } from '@rules/exact'
import { list, needs, paging, Refusal, Said, text, type Call, type Routes } from '../core/api'
import { now } from '../core/time'
import { isOn } from '../access/books'
import type { collection, Match, Stored } from '../core/collection'

/** Master records and their categories: one set of rules for how they are written, found and removed. */

export interface Master {
  hmxAccountBookId: string
  createBy?: string
  createTime?: string
  [field: string]: unknown
}

type Records = ReturnType<typeof collection<Master>>
type Found = Master & Stored

/** The texts that stand beside coded fields. */
export type Texts = Record<string, (value: string, record: Master) => string | undefined>

export interface MasterKind {
  /** As the user knows it. */
  title: string
  menu: string
  path: string
  records: Records
  name: string
  /** Fields that may not stand twice in a book, unless the book's parameter allows it. */
  unique: { field: string; label: string; unless: string }[]
  /** Fields that narrow a list. */
  filters: string[]
  /** The categories of the records, and the field that holds one. */
  category?: { field: string; records: Records; parent: string }
  /** The field that says whether a record is in use, with its two values. */
  state: { field: string; on: string; off: string }
  texts?: Texts
  /** The fields that hold money, with their names. */
  amounts?: Record<string, string>
  /** Figures that the server works out itself. */
  figures?(record: Found): Record<string, unknown>
  /** What keeps a record from being removed. */
  usedIn?(record: Found): string | undefined
}

/** The server's own fields, and texts that only travel beside their codes. */
const ownFields =
  /^(id|revision|draft|accountBookId|abId|hmxAccountBookId|createBy|createTime|initialBalance)$|_dictText$/

export const written = (data: Call['data']) =>
  Object.fromEntries(Object.entries(data).filter(([field]) => !ownFields.test(field)))

/** Reads money as the user writes it, in cents. */
function withAmounts(data: Record<string, unknown>, amounts: Record<string, string> = {}) {
  const read = Object.entries(amounts).map(([field, label]) => {
    const amount = Number(text(data[field]).replaceAll(',', ''))
    if (Number.isNaN(amount)) throw new Refusal(`${label}不是数字`)
    return [field, text(data[field]) && String(round(amount, 2))]
  })
  return { ...data, ...Object.fromEntries(read.filter(([field]) => field in data)) }
}

/** Changes a record that pages send back as a whole: whoever has not seen this change can write it no more. */
export const revised = (
  { revision }: Master,
  changes: Record<string, unknown>,
  sent: Record<string, unknown> = {},
) => ({
  ...changes,
  draft: text(sent.draft),
  revision: Number(revision ?? 0) + 1,
})

interface Version {
  revision?: unknown
  draft?: unknown
}

/**
 * Whether somebody else has changed what a page has read. Callers that know no revision take it as it is,
 * and a page that has missed the answer to its own last change may send it again.
 */
export const isOutdated = (stored: Version, sent: Version): boolean =>
  sent.revision !== undefined &&
  Number(sent.revision) !== Number(stored.revision ?? 0) &&
  !(sent.draft && sent.draft === stored.draft)

export function refuseOutdated({ revision, draft }: Master, sent: Record<string, unknown>): void {
  if (isOutdated({ revision, draft }, sent)) throw new Refusal('已被他人修改，请重新打开后再修改')
}

export function inBook<T extends Master>(
  records: { get(id: unknown): (T & Stored) | undefined },
  { book }: Call,
  id: unknown,
): T & Stored {
  const record = records.get(id)
  if (record?.hmxAccountBookId !== book.id) throw new Refusal('这条数据不存在或已删除')
  return record
}

/** A record as a page reads it. */
export const withTexts = (record: Found, texts: Texts = {}) => ({
  revision: 0,
  ...record,
  draft: undefined,
  ...Object.fromEntries(
    Object.entries(texts).map(([field, read]) => [`${field}_dictText`, read(text(record[field]), record) ?? '']),
  ),
})

/** The category with all that lie below it. */
export function withBelow(records: Records, parent: string, id: string): string[] {
  const all = records.find()
  const below = (from: string): string[] => [
    from,
    ...all.filter((record) => text(record[parent]) === from).flatMap((record) => below(record.id)),
  ]
  return below(id)
}

/** Refuses a record whose name or number another record of the book bears already. */
export function refuseTwins(records: Records, unique: MasterKind['unique'], record: Master, id?: string): void {
  const { hmxAccountBookId } = record
  for (const { field, label, unless } of unique) {
    const value = text(record[field])
    if (!value || isOn(unless)) continue
    const twins = records.find({ hmxAccountBookId, [field]: value }).filter((other) => other.id !== id)
    if (twins.length) throw new Refusal(`${label}“${value}”已存在`)
  }
}

export function masterRoutes(kind: MasterKind): Routes {
  const { menu, path, records, name, category, state } = kind
  const shown = (record: Found) => ({ ...withTexts(record, kind.texts), ...kind.figures?.(record) })

  function check(record: Record<string, unknown>, book: string, id?: string) {
    if (!text(record[name]).trim()) throw new Refusal(`${kind.title}名称不能为空`)
    refuseTwins(records, kind.unique, { ...record, hmxAccountBookId: book }, id)
  }

  function match({ data, book }: Call) {
    const wanted = kind.filters.filter((field) => data[field]).map((field) => [field, text(data[field])])
    const chosen = category && text(data[category.field])
    const inCategory =
      chosen && chosen !== '0' ? { [category.field]: withBelow(category.records, category.parent, chosen) } : {}
    const withStopped = text(data.status ?? data.showFlag) === '1'
    const inUse = withStopped ? {} : { [state.field]: state.on }
    return { hmxAccountBookId: book.id, ...Object.fromEntries(wanted), ...inCategory, ...inUse }
  }

  const add = needs(menu, 'enter', ({ data, book, user }) => {
    const given = withAmounts(written(data), kind.amounts)
    const record = { [state.field]: state.on, ...given, createBy: user.phone, createTime: now() }
    check(record, book.id)
    return new Said('保存成功', records.add({ ...record, hmxAccountBookId: book.id }).id)
  })

  const edit = needs(menu, 'edit', (call) => {
    const stored = inBook(records, call, call.data.id)
    refuseOutdated(stored, call.data)
    check(call.data, call.book.id, stored.id)
    records.change(stored.id, revised(stored, withAmounts(written(call.data), kind.amounts), call.data))
    return new Said('保存成功', stored.id)
  })

  const remove = needs(menu, 'delete', (call) => {
    const found = list(call.data.ids ?? call.data.id).map((id) => inBook(records, call, id))
    if (!found.length) throw new Refusal('请选择要删除的数据')
    for (const record of found) {
      const use = kind.usedIn?.(record)
      if (use) throw new Refusal(`“${text(record[name])}”${use}，不能删除`)
      records.remove({ id: record.id })
    }
    return new Said('删除成功')
  })

  const setState = needs(menu, 'edit', (call) => {
    const { data } = call
    const wanted = text(data.disabledStatus ?? data.status)
    if (wanted !== state.on && wanted !== state.off) throw new Refusal('状态不正确')
    const found = list(data.ids ?? data.id).map((id) => inBook(records, call, id))
    found.forEach((record) => records.change(record.id, revised(record, { [state.field]: wanted })))
    const message = wanted === state.on ? '启用成功' : '停用成功'
    return new Said(message, message)
  })

  return {
    [`GET ${path}/list`]: (call) => {
      const page = records.page({ match: match(call), search: text(call.data.queryParam).trim(), ...paging(call.data) })
      return { ...page, records: page.records.map(shown) }
    },
    [`GET ${path}/listNoPage`]: ({ book }) => records.find({ hmxAccountBookId: book.id }).map(shown),
    [`GET ${path}/queryById`]: (call) => shown(inBook(records, call, call.data.id)),
    [`POST ${path}/add`]: add,
    [`PUT ${path}/edit`]: edit,
    [`ANY ${path}/delete`]: remove,
    [`ANY ${path}/deleteBatch`]: remove,
    [`ANY ${path}/setState`]: setState,
  }
}

/** Moves records into another category. The wire names both in its own way for each kind. */
export const moveRoute = (
  { menu, records, category }: Pick<MasterKind, 'menu' | 'records' | 'category'>,
  idsField: string,
  categoryField: string,
) =>
  needs(menu, 'edit', (call) => {
    const target = text(call.data[categoryField])
    if (!Number(target)) throw new Refusal('请选择要移动到哪里')
    inBook(category!.records, call, target)
    list(call.data[idsField]).forEach((id) =>
      records.change(inBook(records, call, id).id, { [category!.field]: target }),
    )
    return new Said('移动成功')
  })

export interface CategoryKind {
  /** As the user knows it, where that is not 类别. */
  title?: string
  menu: string
  path: string
  records: Records
  parent: string
  name: string
  /** The records that may lie in a category, and their field for it. */
  holds: { records: { first(match: Match<Master>): unknown }; field: string }
}

export function categoryRoutes(kind: CategoryKind): Routes {
  const { title = '类别', menu, path, records, parent, name, holds } = kind
  const all = ({ book }: Call) => records.find({ hmxAccountBookId: book.id })

  function check(call: Call, id?: string) {
    const { data } = call
    if (!text(data[name]).trim()) throw new Refusal(`请输入${title}名称`)
    const above = text(data[parent])
    if (!above || above === '0') return
    inBook(records, call, above)
    if (id && withBelow(records, parent, id).includes(above)) throw new Refusal(`上级${title}不能是自己或自己的下级`)
  }

  return {
    [`GET ${path}/list`]: all,
    [`GET ${path}/queryById`]: (call) => inBook(records, call, call.data.id),
    [`POST ${path}/add`]: needs(menu, 'enter', (call) => {
      check(call)
      return new Said('保存成功', records.add({ ...written(call.data), hmxAccountBookId: call.book.id }).id)
    }),
    [`ANY ${path}/edit`]: needs(menu, 'edit', (call) => {
      const { id } = inBook(records, call, call.data.id)
      check(call, id)
      records.change(id, written(call.data))
      return new Said('保存成功')
    }),
    [`ANY ${path}/delete`]: needs(menu, 'delete', (call) => {
      const { id } = inBook(records, call, call.data.id)
      if (all(call).some((other) => text(other[parent]) === id))
        throw new Refusal(`此${title}下还有下级${title}，不允许删除！`, 412)
      if (holds.records.first({ hmxAccountBookId: call.book.id, [holds.field]: id }))
        throw new Refusal(`此${title}下有数据，不允许删除！`)
      records.remove({ id })
      return new Said('删除成功')
    }),
  }
}

/** The same answers under further names. */
export const alsoAs = (routes: Routes, names: Record<string, string>): Routes => ({
  ...routes,
  ...Object.fromEntries(Object.entries(names).map(([name, known]) => [name, routes[known]])),
})

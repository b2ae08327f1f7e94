import { hiddenFigure } from '@rules/exact'
import type { Menu } from '@rules/menus'
import type { ParameterCode } from '@rules/parameters'
import { inUse, type State } from '@rules/states'
import { isOn, may, type Member } from '../access/books'
import { noteOperation } from '../access/operations'
import { anyMember, needs, paging, Refusal, Success, text, type Call, type Route, type Routes } from '../core/api'
import type { Collection, Stored } from '../core/collection'
import { onceUntilDataChanges } from '../core/database'
import { field, read, readSent, type Description, type Read } from '../core/input'
import { memoize } from '../core/memo'
import { now } from '../core/time'
import { WrittenList } from '../core/writtenList'
import { categoryRoutes, inCategory, type CategoryKind } from './categories'

/** Shared by all master records, such as partners and warehouses: the requests that list, save and delete them. */

export interface Master {
  createBy?: string
  createTime?: string
  [field: string]: unknown
}

/** The type of a record with these fields, of which only the one with its name is required. */
export type RecordWith<D extends Description, Name extends keyof D> = Master & Partial<Read<D>> & Pick<Read<D>, Name>

/** For each field that holds a code or an id, the function that returns its display text. */
type Texts = Record<string, (value: string) => string | undefined>

/** A field that must be unique in the account book, unless the parameter `unless` is on. */
export interface Unique {
  field: string
  label: string
  unless: ParameterCode
}

/** The categories for the records of a kind. */
interface RecordCategories extends Pick<CategoryKind, 'path' | 'list' | 'records' | 'name' | 'sort' | 'fields'> {
  /** The field of a record that holds its category. */
  field: string
  /** The action that moves records into a category, and its fields for the record ids and the category. */
  move: [action: string, ids: string, category: string]
}

/** Fields that are only shown to some members. */
interface Secret {
  fields: string[]
  visibleTo(member: Member): boolean
}

export interface MasterKind<T extends Master> {
  /** The word for such a record in messages. */
  title: string
  menu: Menu
  path: string
  /** The action that lists the records by pages. The default is `list`. */
  list?: string
  records: Collection<T>
  fields: Description
  name: string
  unique?: Unique[]
  /** Fields by which a list can be filtered. */
  filters?: string[]
  category?: RecordCategories
  state: State
  /** The request that disables or enables records. */
  stateRequest: [method: 'GET' | 'POST', action: string]
  texts?: Texts
  /** Returns a function for the further fields of each record in a reply, which are not stored. */
  computedFields(ids: string[]): (record: T & Stored) => Record<string, unknown>
  /**
   * Every member can select records in bills, and so reads them. These fields are hidden from members who may not view
   * the menu, unless `visibleTo` returns true.
   */
  secrets?: Secret[]
  /** Refuses a member who may not change or remove this record, though he has the right in the menu. */
  guard?(record: T & Stored, call: Call): void
  /** Returns the reason why a record cannot be deleted, if there is one. */
  usedIn(id: string): string | undefined
  /** Runs after a record was saved. It may still refuse, which undoes the save. */
  afterSave?(record: T & Stored, before?: T & Stored): void
  /** Deletes the data that belongs to a deleted record. */
  afterRemove?(id: string): void
}

const uniqueUnless = (unless: ParameterCode) => (field: string, label: string) => ({ field, label, unless })
export const uniqueName = uniqueUnless('allow_company_express_storehouse_name_repeat')
export const uniqueNumber = uniqueUnless('allow_company_express_storehouse_number_repeat')

/** Describes text fields, given their labels by name. */
export const textFields = <Name extends string>(labels: Record<Name, string>) =>
  Object.fromEntries(Object.entries<string>(labels).map(([name, label]) => [name, field.text(label)])) as Record<
    Name,
    ReturnType<typeof field.text>
  >

const slots = [1, 2, 3, 4, 5] as const

/** The five extension fields (扩展属性), which each account book can name. */
export const extensionTexts = <Start extends string>(start: Start) =>
  textFields(
    Object.fromEntries(slots.map((slot) => [start + slot, `扩展属性${slot}`])) as Record<
      `${Start}${(typeof slots)[number]}`,
      string
    >,
  )

const version = { revision: field.optional(field.figure('版本')), draft: field.text('草稿') }

/** Adds the next revision to changes of a record, so that pages which read it before can no longer overwrite them. */
export const withNextRevision = <Changes extends object>(
  { revision }: Master | Version,
  changes: Changes,
  sent: Call['data'] = {},
) => ({
  ...changes,
  draft: version.draft(sent.draft),
  revision: Number(revision ?? 0) + 1,
})

/** The fields that note by whom and when a record was created. */
export const createdBy = ({ user }: Pick<Call, 'user'>) => ({ createBy: user.phone, createTime: now() })

export interface Version {
  revision?: unknown
  draft?: unknown
}

/**
 * Whether somebody else has changed a record since the page read it. Requests without a revision are always accepted. A
 * page that stays open can save again: it names itself by its `draft` key.
 */
export const isOutdated = (stored: Version, sent: Version): boolean =>
  sent.revision !== undefined &&
  Number(sent.revision) !== Number(stored.revision ?? 0) &&
  !(sent.draft && sent.draft === stored.draft)

export function refuseOutdated({ revision, draft }: Master | Version, sent: Call['data']): void {
  if (isOutdated({ revision, draft }, read(version, sent))) throw new Refusal('已被他人修改，请重新打开后再修改')
}

interface ShownText {
  name: string
  shownAs: string
  textOf: Texts[string]
}

const shownTexts = (texts: Texts = {}): ShownText[] =>
  Object.entries(texts).map(([name, textOf]) => ({ name, shownAs: `${name}_dictText`, textOf }))

/** Adds the display texts to a record, and hides what pages do not read. */
function addTexts(record: Master & Stored, texts: ShownText[]): Master & Stored {
  record.revision ??= 0
  record.draft = undefined
  for (const { name, shownAs, textOf } of texts) record[shownAs] = textOf(text(record[name])) ?? ''
  return record
}

/** A record with its display texts, as pages read it. */
export const withTexts = (record: Master & Stored, texts: Texts = {}) => addTexts({ ...record }, shownTexts(texts))

/** Refuses a record if another one has the same name or number. */
export function refuseDuplicates<T extends Master>(
  records: Collection<T>,
  unique: Unique[],
  record: Master,
  id?: string,
) {
  for (const { field: name, label, unless } of unique) {
    const value = text(record[name])
    if (!value || isOn(unless)) continue
    const duplicates = records.find({ [name as keyof T]: value } as T).filter((other) => other.id !== id)
    if (duplicates.length) throw new Refusal(`${label}“${value}”已存在`)
  }
}

type RecordKind<T extends Master> = Pick<MasterKind<T>, 'title' | 'menu' | 'records' | 'name' | 'guard'>

/**
 * Finds the records with these ids, each only once, checks that the member may change them, and notes their names in the
 * log.
 */
export function chosenRecords<T extends Master>(
  call: Call,
  { title, records, name, guard }: RecordKind<T>,
  ids: unknown,
) {
  const sent = field.required(field.list(title, field.found(title, records)), `请选择${title}`)(ids)
  const found = [...new Map(sent.map((record) => [record.id, record])).values()]
  found.forEach((record) => guard?.(record, call))
  noteOperation(call, { subject: found.map((record) => text(record[name])).join('、') })
  return found
}

function readingRoutes<T extends Master>(kind: MasterKind<T>): Routes {
  const { title, menu, path, list = 'list', records, filters = [], category, state, secrets = [] } = kind

  /** Writes records for this member. Hidden fields get the value `placeholder`. A list can have thousands. */
  function shownTo({ member }: Call, found: (T & Stored)[], placeholder?: string) {
    const hiddenFields = may(member, menu, 'view')
      ? []
      : secrets.flatMap(({ fields, visibleTo }) => (visibleTo(member) ? [] : fields))
    const replaced = Object.fromEntries(hiddenFields.map((name) => [name, placeholder]))
    const texts = shownTexts(kind.texts).map((one) => ({ ...one, textOf: memoize(one.textOf) }))
    const computedFields = kind.computedFields(found.map(({ id }) => id))
    // Copies of thousands of records would take long, and these have just been read.
    return found.map((record) => Object.assign(addTexts(record, texts), computedFields(record), replaced))
  }

  function match({ data }: Call) {
    const requested = filters.filter((name) => text(data[name])).map((name) => [name, text(data[name])])
    const includesDisabled = text(data.status ?? data.showFlag) === '1'
    return {
      ...Object.fromEntries(requested),
      ...(category && inCategory(category, data[category.field])),
      ...(!includesDisabled && inUse(state)),
    }
  }

  return {
    [`GET ${path}/${list}`]: anyMember((call) => {
      const page = records.page({ match: match(call), search: text(call.data.queryParam).trim(), ...paging(call.data) })
      return { ...page, records: shownTo(call, page.records) }
    }),
    [`GET ${path}/listNoPage`]: anyMember((call) =>
      onceUntilDataChanges(`${path} ${call.member.userRoleId}`, () => new WrittenList(shownTo(call, records.find()))),
    ),
    [`GET ${path}/queryById`]: anyMember((call) =>
      shownTo(call, [field.found(title, records)(call.data.id)], hiddenFigure).at(0),
    ),
  }
}

function savingRoutes<T extends Master>(kind: MasterKind<T>): Routes {
  const { title, menu, path, records, name, unique = [], state } = kind
  const fields = { ...kind.fields, [state.field]: field.oneOf('状态', [state.on, state.off], state.on) }

  function save(call: Call, before?: T & Stored) {
    const { data } = call
    // Unchanged fields are not checked: they may be hidden, or name a salesman or department that no longer exists.
    const changed = Object.entries(fields).filter(
      ([field]) => field === name || ![before?.[field], hiddenFigure].includes(data[field]),
    )
    const values = readSent(Object.fromEntries(changed), data) as T
    if (!values[name]) throw new Refusal(`${title}名称不能为空`)
    refuseDuplicates(records, unique, values, before?.id)
    const record = before
      ? records.change(before.id, withNextRevision(before, values, data))
      : records.add({ ...inUse(state), ...values, ...createdBy(call) })
    kind.afterSave?.(record, before)
    noteOperation(call, { subject: text(record[name]) })
    return new Success('保存成功', record.id)
  }

  return {
    [`POST ${path}/add`]: needs(menu, 'enter', (call) => save(call)),
    [`PUT ${path}/edit`]: needs(menu, 'edit', (call) => {
      const stored = field.found(title, records)(call.data.id)
      kind.guard?.(stored, call)
      refuseOutdated(stored, call.data)
      return save(call, stored)
    }),
  }
}

export function masterRoutes<T extends Master>(kind: MasterKind<T>): Routes {
  const remove = needs(kind.menu, 'delete', (call) => {
    for (const record of chosenRecords(call, kind, call.data.ids ?? call.data.id)) {
      const use = kind.usedIn(record.id)
      if (use) throw new Refusal(`“${text(record[kind.name])}”${use}，不能删除`)
      kind.records.remove({ id: record.id } as T & Stored)
      kind.afterRemove?.(record.id)
    }
    return new Success('删除成功')
  })
  const [method, action] = kind.stateRequest
  return {
    ...readingRoutes(kind),
    ...savingRoutes(kind),
    [`ANY ${kind.path}/delete`]: remove,
    [`ANY ${kind.path}/deleteBatch`]: remove,
    [`${method} ${kind.path}/${action}`]: stateRoute(kind),
    ...(kind.category && recordCategoryRoutes(kind, kind.category)),
  }
}

/** Disables or enables records. */
export const stateRoute = <T extends Master>(kind: RecordKind<T> & Pick<MasterKind<T>, 'state'>): Route =>
  needs(kind.menu, 'edit', (call) => {
    const { data } = call
    const { field: name, on, off } = kind.state
    const state = field.oneOf('状态', [on, off])(data.disabledStatus ?? data.status)
    for (const record of chosenRecords(call, kind, data.ids ?? data.id))
      kind.records.change(record.id, withNextRevision(record, { [name]: state } as T))
    const type = state === on ? '启用' : '停用'
    noteOperation(call, { type })
    return new Success(`${type}成功`, `${type}成功`)
  })

/** The requests for the categories, and for moving records into them. */
export function recordCategoryRoutes<T extends Master>(
  kind: RecordKind<T> & { path: string },
  categories: RecordCategories,
): Routes {
  const { menu, records } = kind
  const [action, ids, category] = categories.move
  const withCategory = (id: string) => ({ [categories.field]: id }) as T
  return {
    ...categoryRoutes({ ...categories, menu, parent: 'pid', holds: (id) => records.first(withCategory(id)) }),
    [`POST ${kind.path}/${action}`]: needs(menu, 'edit', (call) => {
      const target = field.required(field.id('类别', categories.records), '请选择要移动到哪里')(call.data[category])
      for (const record of chosenRecords(call, kind, call.data[ids]))
        records.change(record.id, withNextRevision(record, withCategory(target)))
      return new Success('移动成功')
    }),
  }
}

/** Adds further paths (`aliases`) for existing routes. */
export const withAliases = (routes: Routes, aliases: Record<string, string>): Routes => ({
  ...routes,
  ...Object.fromEntries(Object.entries(aliases).map(([alias, path]) => [alias, routes[path]])),
})

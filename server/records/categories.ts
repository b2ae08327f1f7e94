import type { Menu } from '@rules/menus'
import { noteOperation } from '../access/operations'
import { anyMember, needs, Refusal, Success, text, type Call, type Routes } from '../core/api'
import type { Collection } from '../core/collection'
import { field, onlyTyped, readSent, type Description } from '../core/input'

/** Category trees of goods, partners and other records. */

type Categories = Collection<Record<string, unknown>>

const { compare } = new Intl.Collator('zh', { numeric: true })

/** Sorts records by the sort code that the user entered in the field `code`; records without one come last. */
export const inOrder = <T>(records: T[], code: keyof T) =>
  records.sort((a, b) => Number(!a[code]) - Number(!b[code]) || compare(text(a[code]), text(b[code])))

/** The parent id of the categories at the top of a tree. */
const root = '0'

/** The ids of these categories and of all categories below them. `parent` is the field with the id of the parent. */
export function withSubcategories(records: Categories, parent: string, ...ids: string[]): string[] {
  const children = new Map<string, string[]>()
  for (const record of records.find()) {
    const above = text(record[parent])
    children.set(above, children.get(above) ?? [])
    children.get(above)!.push(record.id)
  }
  const found = new Set(ids)
  // This loop also reaches the ids that it adds.
  for (const id of found) children.get(id)?.forEach((child) => found.add(child))
  return [...found]
}

/** A filter for records in the requested category and those below it. Without a category it matches all records. */
export function inCategory({ field: name, records }: { field: string; records: Categories }, sent: unknown) {
  const id = text(sent)
  return id && id !== root ? { [name]: withSubcategories(records, 'pid', id) } : {}
}

export interface CategoryKind {
  /** The word for these categories in messages. The default is 类别. */
  title?: string
  menu: Menu
  path: string
  /** The action that lists all categories. The default is `list`. */
  list?: string
  records: Categories
  /** The field with the id of the parent category. */
  parent: string
  /** The field with the name. */
  name: string
  /** The field with the sort code. Without it, the oldest category comes first. */
  sort?: string
  /** Further fields, besides the name and the parent. */
  fields: Description
  /** Whether there are records in the category. */
  holds(id: string): unknown
}

export function categoryRoutes(kind: CategoryKind): Routes {
  const { title = '类别', menu, path, list = 'list', records, parent, name, sort } = kind
  const category = field.found(title, records)
  const parentId = (sent: unknown) => field.id(`上级${title}`, records)(sent) || root
  const fields = { ...kind.fields, [name]: field.text(`${title}名称`), [parent]: parentId }

  function readCategory(call: Call) {
    const values = readSent(fields, call.data)
    if (!values[name]) throw new Refusal(`请输入${title}名称`)
    noteOperation(call, { subject: `${title} ${values[name]}` })
    return values
  }

  return {
    [`GET ${path}/${list}`]: anyMember(() => (sort ? inOrder(records.find(), sort) : records.find())),
    [`GET ${path}/queryById`]: anyMember(({ data }) => category(data.id)),
    [`POST ${path}/add`]: needs(menu, 'enter', (call) => {
      return new Success('保存成功', records.add({ [parent]: root, ...readCategory(call) }).id)
    }),
    [`ANY ${path}/edit`]: needs(menu, 'edit', (call) => {
      const { id } = category(call.data.id)
      const changes = onlyTyped(readCategory(call), field.typed(call.data.typedFields))
      if (withSubcategories(records, parent, id).includes(text(changes[parent])))
        throw new Refusal(`上级${title}不能是自己或自己的下级`)
      records.change(id, changes)
      return new Success('保存成功')
    }),
    [`ANY ${path}/delete`]: needs(menu, 'delete', (call) => {
      const { id, [name]: categoryName } = category(call.data.id)
      if (withSubcategories(records, parent, id).length > 1)
        throw new Refusal(`此${title}下还有下级${title}，不允许删除！`, 412)
      if (kind.holds(id)) throw new Refusal(`此${title}下有数据，不允许删除！`)
      records.remove({ id })
      noteOperation(call, { subject: `${title} ${categoryName}` })
      return new Success('删除成功')
    }),
  }
}

import type { Menu } from '@rules/menus'
import type { Method } from '@/common/http/interface'

/** A tree of categories: how its server calls, fields and answers are named. */
export interface CategoryKind {
  title: string
  /** The menu whose rights count. */
  menu: Menu
  search: string
  path: string
  /** The action that lists all categories, and how the others are sent. */
  list: string
  edit: Method
  remove: Method
  fields: { parent: string; name: string; code: string; pinyin: string; sort: string }
  labels?: Partial<
    Record<
      | 'called'
      | 'below'
      | 'heading'
      | 'parent'
      | 'name'
      | 'code'
      | 'sort'
      | 'unselected'
      | 'unchosen'
      | 'asking'
      | 'question'
      | 'confirmText',
      string
    >
  >
  /** Where the form of a stored category calls its fields otherwise than that of a new one. */
  editLabels?: Record<'parent' | 'name' | 'code', string>
  /** A tap answers at once, and categories are changed only while they are managed. Else 确定 answers. */
  tapAnswers: boolean
  /** A search shows the categories above those that it finds. */
  findsWithAncestors?: boolean
  /** What "全部" answers; without it the user has to choose a category. */
  all?: { id: string; name: string }
  answer(from: string | undefined, id: string, name: string): { event: string; payload: object }
}

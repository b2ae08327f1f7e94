import type { Menu } from '@rules/menus'
import type { Method } from '@/common/http/interface'

/** Texts of the page that differ from the usual ones. */
interface CategoryLabels {
  /** What a category is called in messages. */
  messageName?: string
  /** What the categories below it are called in the message that forbids to delete it. */
  subcategories?: string
  /** The title of the dialog that edits a category. */
  dialogTitle?: string
  /** The labels of the fields in that dialog. */
  parent?: string
  name?: string
  code?: string
  sort?: string
  /** The message if the user edits or deletes before he has selected a category. */
  nothingSelected?: string
  /** The message if the user confirms before he has chosen a category. */
  nothingChosen?: string
  /** The title, the text and the button of the question before a category is deleted. */
  removeTitle?: string
  removeQuestion?: string
  removeButton?: string
}

/** What differs between the category trees of partners, goods, warehouses and others. `categoryTree` makes the page. */
export interface CategoryKind {
  title: string
  /** The permission menu whose rights apply. */
  menu: Menu
  /** The placeholder of the search box. */
  search: string
  /** The server's path, without the action. */
  path: string
  /** The action that lists all categories. */
  list: string
  /** The methods of the requests that change and delete a category. */
  edit: Method
  remove: Method
  /** The names of the fields in a category. */
  fields: { parent: string; name: string; code: string; pinyin: string; sort: string }
  labels?: CategoryLabels
  /** The labels of the fields when an existing category is edited, if they differ from those for a new one. */
  editLabels?: Record<'parent' | 'name' | 'code', string>
  /**
   * A tap on a category chooses it, and categories can be edited only after 管理. Otherwise a tap selects the category,
   * which can then be edited, or chosen with 确定.
   */
  tapAnswers: boolean
  /** A search also shows the categories above those that it finds. */
  findsWithAncestors?: boolean
  /** The answer if the user chooses "全部". Without it, he has to choose a category. */
  all?: { id: string; name: string }
  /**
   * The event that tells the page below which category was chosen. `from` is the parameter with which it opened this
   * page.
   */
  answer(from: string | undefined, id: string, name: string): { event: string; payload: object }
}

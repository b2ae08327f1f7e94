/*
 * Describes the lists of production templates and of their categories as data: texts, pages,
 * filters and the requests behind bulk changes. The two lists meet through the name of the opener.
 * A picker sends it out as `from`, the category list uses it to choose the event of its answer,
 * and the answer brings it back for `take` to compare.
 */
import { deleteAction, postAction } from '@/common/http/interface'
import type { CategoryKind } from '@/features/record/categoryKind'
import type { ListedKind, Picker } from '@/features/record/recordKind'
import { templateState } from '@rules/states'
import { templatePath as path } from './template'

/** The definitions of the lists of production templates and their categories. */

const folder = '/pages/productionManage/productionTemplate'
const { on: inUse, off: stopped } = templateState
/**
 * A move shares its event with the filter `templatelist`, so `from` is what tells the two answers
 * apart. This name also removes the entry for all categories.
 */
const moveList = 'templatelistByMove'

export interface ChosenCategory {
  from?: string
  categoryId: string
  categoryName: string
}

const answerEvents: Record<string, string> = {
  templatelist: 'selectTemplateType',
  [moveList]: 'selectTemplateType',
  templateadd: 'selectTemplateCategoryByAdd',
}

/**
 * An opener needs an entry in `answerEvents`: without one the picker has `answer: undefined`,
 * while the category list falls back to the opener's own name as event.
 */
export const categoryPicker = (from: string) =>
  ({
    page: `${folder}/productionTemplateType`,
    params: { from },
    answer: answerEvents[from],
    // An answer meant for another opener gives `undefined`. The entry for all categories answers
    // with an empty id, which `request` then sends as an empty `templateCategoryId`.
    take: (chosen: ChosenCategory) =>
      chosen.from === from
        ? { templateCategoryId: chosen.categoryId, templateCategoryId_dictText: chosen.categoryName }
        : undefined,
  }) satisfies Picker

/** The categories of templates. The entry for all categories is missing if a template is moved into one. */
export const templateCategories = (opener?: string): CategoryKind => ({
  title: '生产模板类别',
  menu: '生产模板',
  search: '请输入类别名称\\编码\\拼音码',
  path: '/hmxProductionTemplateCategory/hmxProductionTemplateCategory',
  list: 'list',
  edit: 'PUT',
  remove: 'DELETE',
  fields: { parent: 'pid', name: 'categoryName', code: 'categoryCode', pinyin: 'pinYinCode', sort: 'indexCode' },
  labels: { nothingChosen: '请选择要移动到的类别！', removeQuestion: '确定要删除此类别吗？' },
  tapAnswers: false,
  all: opener === moveList ? undefined : { id: '', name: '模板类别' },
  answer: (from = '', categoryId, categoryName) => ({
    event: answerEvents[from] ?? from,
    payload: { from, categoryId, categoryName },
  }),
})

export const templates: ListedKind = {
  title: '生产模板',
  menu: '生产模板',
  path,
  nameKey: 'templateName',
  state: templateState,
  savedEvent: 'addTemplate',
  pages: {
    editor: `${folder}/productionTemplateAdd`,
    view: `${folder}/productionTemplateDetail`,
    editorKey: 'templateId',
  },
  list: {
    action: 'list',
    pageSize: 20,
    messageName: '模板',
    search: '请输入模板名称\\商品名称\\物料名称',
    showStopped: 'status',
    showStoppedValues: ['', inUse],
    filters: [
      {
        key: 'status',
        label: '全部状态',
        options: [
          { value: stopped, text: '停用' },
          { value: inUse, text: '启用' },
        ],
      },
      { key: 'templateCategoryId', label: '模板类别', picker: categoryPicker('templatelist') },
    ],
    // Filters that are not set go out as empty strings. The category name comes from the second
    // field that `take` returns, not from a filter of its own.
    request: ({ status = '', queryParam, templateCategoryId = '', templateCategoryId_dictText = '' }) => ({
      type: 2,
      status,
      name: queryParam,
      templateCategoryId,
      categoryName: templateCategoryId_dictText,
    }),
    batch: {
      // Deletion takes the ids as one text, '4,9' for two templates, whereas the two posts below
      // send them as an array.
      remove: (ids) => deleteAction(`${path}/deleteBatch`, { ids: ids.join() }),
      setState: (ids, code) => postAction(`${path}/updateBatchStatus`, { ids, status: String(code) }),
      move: {
        ...categoryPicker(moveList),
        send: (ids, { categoryId }: ChosenCategory) =>
          postAction(`${path}/batchChangeTemplateCategory`, { ids, templateCategoryId: categoryId }),
      },
    },
  },
}

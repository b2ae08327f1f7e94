/*
 * Defines warehouses as master records and their categories as a tree, with the requests for both.
 * The two meet in the picker `type`: the category page answers with `wtId` and `wtName`, which
 * become fields of a warehouse or, in `move`, the new category of all selected ones. The event
 * name and these two keys must therefore agree between `type` and `warehouseTypes.answer`.
 */
import { deleteAction, getAction, postAction } from '@/common/http/interface'
import { warehouseState } from '@rules/states'
import type { CategoryKind } from './categoryKind'
import { extensionFields, type MasterRecord, type Picker, type RecordKind } from './recordKind'
import { categoryOptions } from './options'

const path = '/hmxStorehouse/hmxStorehouse'

interface ChosenType {
  wtId: string
  wtName: string
}

const type: Picker = {
  page: '/pages/warehouse/warehouse_type',
  answer: 'warehouse_type_select',
  // The display text must change together with the id, because `displayText` prefers it and would
  // go on showing the old category.
  take: ({ wtId, wtName }: ChosenType) => ({ storehouseTypeId: wtId, storehouseTypeId_dictText: wtName }),
}

export const warehouseTypes: CategoryKind = {
  title: '仓库类别',
  menu: '仓库信息',
  search: '请输入仓库名称\\编码\\拼音码',
  path: '/hmxStorehouseType/hmxStorehouseType',
  list: 'typeList',
  edit: 'PUT',
  remove: 'DELETE',
  fields: {
    parent: 'pid',
    name: 'storehouseTypeName',
    code: 'typeCode',
    pinyin: 'pinyinCode',
    sort: 'indexCode',
  },
  labels: { removeTitle: '删除确认', removeQuestion: '确定要删除此商品类别吗？', nothingSelected: '未选择编辑项' },
  editLabels: { parent: '上级仓库', name: '仓库名称', code: '仓库编码' },
  tapAnswers: false,
  findsWithAncestors: true,
  answer: (_from, wtId, wtName) => ({ event: 'warehouse_type_select', payload: { wtId, wtName } }),
}

/** Adds the name of the warehouse's category, which the server does not always send. */
async function withTypeName(warehouse: MasterRecord): Promise<MasterRecord> {
  const { storehouseTypeId: id, storehouseTypeId_dictText: name } = warehouse
  // Saves the second request if there is no category to look up or its name came with the
  // warehouse.
  if (!id || name) return warehouse
  const { result } = await getAction<MasterRecord | null>(`${warehouseTypes.path}/queryById`, { id })
  // Returns a copy. Without a result the name becomes an empty text, for which `displayText` shows
  // nothing, whereas a missing one would make it show the bare id.
  return { ...warehouse, storehouseTypeId_dictText: result?.storehouseTypeName ?? '' }
}

/**
 * The list begins with `status` 0, which means the warehouses in use, as no `showStoppedValues`
 * are given.
 */
export const warehouses: RecordKind = {
  title: '仓库',
  menu: '仓库信息',
  refusals: { XinZeng: '未拥有新增权限！', XiuGai: '未拥有编辑权限！', ShanChu: '未拥有删除权限！' },
  path,
  nameKey: 'storehouseName',
  pinyinKey: 'storehousePinyinCode',
  state: warehouseState,
  loadDetails: withTypeName,
  savedEvent: 'addWarehouse',
  blank: {
    storehouseName: '',
    storehouseCode: '',
    storehousePinyinCode: '',
    storehouseTypeId: '',
    storehouseTypeId_dictText: '',
    remark: '',
  },
  findFault({ id, storehouseName, storehousePinyinCode }) {
    // The name is checked first, so a record that lacks both name and initials is reported for its
    // name only.
    if (!storehouseName) return '请输入仓库名称！'
    // Only a new warehouse must have initials. A stored one can be saved without them.
    if (!id && !storehousePinyinCode) return '未获取到拼音码！'
  },
  pages: {
    editor: '/pages/warehouse/warehouse_edit',
    adder: '/pages/warehouse/warehouse_add',
    view: '/pages/warehouse/warehouse_infos',
  },
  save: { add: ['POST', 'add'], edit: ['PUT', 'edit'] },
  cards: [
    {
      title: '基本信息',
      fields: [
        { key: 'storehouseName', label: '仓库名称', required: true },
        { key: 'storehousePinyinCode', label: '拼音码' },
        { key: 'storehouseTypeId', label: '仓库类别', picker: type },
        { key: 'storehouseCode', label: '仓库编码' },
      ],
    },
    {
      title: '扩展属性',
      fields: [
        ...extensionFields('storehouseExtendField'),
        { key: 'remark', label: '备注', messageName: '备注信息', control: 'area' },
      ],
    },
  ],
  list: {
    action: 'listByPole',
    search: '请输入仓库名称\\编码\\拼音码',
    initialFilters: { status: 0, storehouseTypeId: '' },
    showStopped: 'status',
    filters: [{ key: 'storehouseTypeId', label: '类别', options: categoryOptions(warehouseTypes) }],
    batch: {
      stateFault: (ids) => (ids.length < 2 ? '请选择两个及以上商品!' : undefined),
      // Several ids go to `deleteBatch` as one text, such as `4,7`. A single one goes to `delete`
      // under the key `id`.
      remove: (ids) =>
        ids.length > 1
          ? deleteAction(`${path}/deleteBatch`, { ids: ids.join() })
          : deleteAction(`${path}/delete`, { id: ids[0] }),
      // The ids are joined with commas here too, but the key stays `id`. The code is passed on as
      // it comes, as a number or as text.
      setState: (ids, disabledStatus) =>
        postAction(`${path}/updateStorehouseStatus`, { id: ids.join(), disabledStatus }),
      move: {
        ...type,
        // Takes the category from the raw answer of the picker, not from `take`. The ids are
        // passed on as an array, not joined as in `remove` and `setState`.
        send: (storehouseIds, { wtId }: ChosenType) =>
          postAction(`${path}/batchEditStorehouseType`, { storehouseIds, storehouseTypeId: wtId }),
      },
    },
    // Ignores the parameter `from`: every page that opens the list gets the same event.
    answer: ({ id, storehouseName }) => ({
      event: 'WarehouseInformation',
      payload: { storehouseId: id, storehouseName },
    }),
  },
}

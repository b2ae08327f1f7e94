import { deleteAction, postAction } from '@/common/http/interface'
import type { CategoryKind } from './categoryKind'
import type { Field, Picker, RecordKind } from './kind'
import { categoryOptions } from './options'

const path = '/hmxStorehouse/hmxStorehouse'

interface ChosenType {
  wtId: string
  wtName: string
}

const type: Picker = {
  page: '/pages/warehouse/warehouse_type',
  answer: 'warehouse_type_select',
  take: ({ wtId, wtName }: ChosenType) => ({ storehouseTypeId: wtId, storehouseTypeId_dictText: wtName }),
}

const extensions: Field[] = ['一', '二', '三', '四', '五'].map((number, index) => ({
  key: `storehouseExtendField${index + 1}`,
  label: `扩展属性${number}`,
}))

export const warehouseTypes: CategoryKind = {
  title: '仓库类别',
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
  tapAnswers: false,
  findsWithAncestors: true,
  answer: (_from, wtId, wtName) => ({ event: 'warehouse_type_select', payload: { wtId, wtName } }),
}

export const warehouses: RecordKind = {
  title: '仓库',
  menu: '仓库信息',
  path,
  name: 'storehouseName',
  pinyin: 'storehousePinyinCode',
  isStopped: ({ disableStatus }) => disableStatus !== '1',
  saved: 'addWarehouse',
  pages: { editor: '/pages/warehouse/warehouse_add', view: '/pages/warehouse/warehouse_infos' },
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
    { title: '扩展属性', fields: [...extensions, { key: 'remark', label: '备注', control: 'area' }] },
  ],
  list: {
    action: 'listByPole',
    search: '请输入仓库名称\\编码\\拼音码',
    showStopped: 'status',
    filters: [{ key: 'storehouseTypeId', label: '类别', options: categoryOptions(warehouseTypes) }],
    batch: {
      remove: (ids) => deleteAction(`${path}/deleteBatch`, { ids: ids.join() }),
      setStopped: (ids, stopped) =>
        postAction(`${path}/updateStorehouseStatus`, { id: ids.join(), disabledStatus: stopped ? 2 : 1 }),
      move: {
        ...type,
        send: (storehouseIds, { wtId }: ChosenType) =>
          postAction(`${path}/batchEditStorehouseType`, { storehouseIds, storehouseTypeId: wtId }),
      },
    },
    answer: ({ id, storehouseName }) => ({
      event: 'WarehouseInformation',
      payload: { storehouseId: id, storehouseName },
    }),
  },
}

/*
 * Describes the records of logistics companies as data: the form with its fields, the searchable
 * list, the bulk requests and the answer given to a page that asks for a company. A copied record
 * starts with its opening and accumulated amounts at '0', so it does not take over the balances of
 * its original. The accumulated amounts are read-only in the form.
 */
import { getAction } from '@/common/http/interface'
import { carrierState } from '@rules/states'
import type { RecordKind } from './recordKind'

const path = '/hmxExpress/hmxExpress'

/** Logistics companies. */
export const carriers: RecordKind = {
  title: '快递物流',
  menu: '物流信息',
  path,
  nameKey: 'expressName',
  pinyinKey: 'pinyinCode',
  phoneKey: 'expressPhone',
  state: carrierState,
  savedEvent: 'addExpress',
  resetInCopy: { startCollectPrice: '0', startPayPrice: '0', allCollectPrice: '0', allPayPrice: '0' },
  pages: { editor: '/pages/express/express_info_add', view: '/pages/express/express_infos' },
  save: { add: ['POST', 'add'], edit: ['PUT', 'edit'] },
  cards: [
    {
      title: '基本信息',
      fields: [
        { key: 'expressName', label: '公司名称', messageName: '账户名称', required: true },
        { key: 'expressAbbreviation', label: '公司简称' },
        { key: 'pinyinCode', label: '拼音编码' },
        { key: 'expressAddress', label: '地址', control: 'area' },
        { key: 'userName', label: '联系人' },
        { key: 'expressLandline', label: '联系电话', control: 'numeric' },
        { key: 'expressPhone', label: '手机', control: 'digits', maxLength: 11 },
        { key: 'bankName', label: '开户银行' },
        { key: 'bankNumber', label: '账号', control: 'numeric' },
        { key: 'startCollectPrice', label: '期初应收款', control: 'decimal' },
        { key: 'allCollectPrice', label: '累计应收款', readOnly: true },
        { key: 'startPayPrice', label: '期初应付款', control: 'decimal' },
        { key: 'allPayPrice', label: '累计应付款', readOnly: true },
        { key: 'remark', label: '备注', messageName: '备注信息', control: 'area' },
      ],
    },
  ],
  list: {
    action: 'list',
    search: '请输入公司名称\\简称\\拼音码\\地址\\联系人',
    manageTitle: '管理快递物流',
    showStopped: 'showFlag',
    filters: [],
    batch: {
      // Both bulk changes are GET requests, so the ids travel as one text: 4 and 9 become '4,9'.
      remove: (ids) => getAction(`${path}/deleteBatch`, { ids: ids.join() }),
      setState: (ids, status) => getAction(`${path}/enableOrDisableBatch`, { ids: ids.join(), status }),
    },
    // The record's `id` and `expressName` are renamed here; a page listening for
    // `selectLogisticsCompany` must read `companyId` and `companyName`.
    answer: ({ id, expressName }) => ({
      event: 'selectLogisticsCompany',
      payload: { companyId: id, companyName: expressName },
    }),
  },
}

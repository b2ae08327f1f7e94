/*
 * Describes partners and their categories for the generic pages, and keeps a stored list of
 * partners under `WLDW`. `loadPartners` replaces that list as a whole, while each page of records
 * that a list loads is merged into it by `storePartners`. The category page serves the form, the
 * filter and the move of partners: each opens it with its own `from`, `partnerCategories.answer`
 * turns that into an event, and `take` drops answers meant for another. A picked partner is
 * answered under the event that the asking page expects.
 */
import { deleteAction, getAction, postAction } from '@/common/http/interface'
import { getDictItemsByCode } from '@/common/utils/dictionaries'
import { sysConfig } from '@/common/utils/session'
import type { Option } from '@/components/option'
import { openPages } from '@/platform/stack'
import { storage } from '@/platform/storage'
import { inUse, partnerState } from '@rules/states'
import type { CategoryKind } from './categoryKind'
import { extensionFields, type MasterRecord, type Picker, type RecordKind } from './recordKind'
import { partnerEvent } from './partnerEvent'

const path = '/hmxCompany/hmxCompany'

/**
 * The form and the list's filter share these options, so a changed value affects both what is
 * stored and what is searched for.
 */
const natures: Option[] = [
  { value: '2', text: '客户' },
  { value: '1', text: '供应商' },
  { value: '3', text: '客户/供应商' },
]

/** Bills ask for the terms of a partner only if they track prices or discounts. */
const unlessOn = (parameter: 'enable_price_tracking' | 'enable_discount_tracking', name: string) => () =>
  sysConfig()[parameter] ? undefined : `启用${name}后生效`

/**
 * Has to match the payload that `partnerCategories.answer` builds, as both the pickers and the
 * move read it.
 */
interface ChosenCategory {
  from?: string
  companyTypeId: string
  companyTypeName: string
}

const categoryPage = '/pages/wanglai_company/wanglai_company_type'

/**
 * Picks a category. The category page returns `from` in its answer, so that a list knows whether the user has filtered
 * by a category or moved partners into one.
 */
const category = (answer: string, from: string): Picker => ({
  page: categoryPage,
  params: { from },
  answer,
  // Filter and move both listen to `selectType`. If the answer bears 'companylistByMove', the
  // filter's picker, made with 'companylist', returns undefined and stays as it was. An answer
  // without `from` is accepted by either.
  take: (chosen: ChosenCategory) =>
    chosen.from && chosen.from !== from
      ? undefined
      : { hmxCompanyTypeId: chosen.companyTypeId, hmxCompanyTypeId_dictText: chosen.companyTypeName },
})

const salesman: Picker = {
  page: '/pages/staff/staff_select',
  params: { from: 'companyadd' },
  answer: 'companyadd-user',
  // The salesman's department is only a default: if the record already has one, it stays. The
  // `_dictText` fields are set along with the codes because `shownText` prefers them, and would
  // otherwise go on showing the previous name.
  take: (user: { userId: string; userName: string; deptId: string; deptName: string }, { accountBookDeptId }) => ({
    sysUserId: user.userId,
    sysUserId_dictText: user.userName,
    ...(accountBookDeptId ? {} : { accountBookDeptId: user.deptId, accountBookDeptId_dictText: user.deptName }),
  }),
}

const department: Picker = {
  page: '/pages/staff/department_select',
  params: { from: 'companyadd' },
  answer: 'companyadd-dept',
  // Replaces the department unconditionally, unlike the choice of a salesman, which only fills an
  // empty one.
  take: ({ deptId, deptName }: { deptId: string; deptName: string }) => ({
    accountBookDeptId: deptId,
    accountBookDeptId_dictText: deptName,
  }),
}

/**
 * Returns a function instead of the options, so the dictionary is read when a page needs it and
 * not while this module loads.
 */
const dictionary = (code: string) => () => getDictItemsByCode(code)

/**
 * Adds loaded partners to the stored list, by which bills know whether a partner is in use. Otherwise a partner that
 * was added after that list was read would be missing in it, and could not be used.
 */
function storePartners(loaded: MasterRecord[]) {
  // The loaded partners must come last, since a Map keeps the last value for a key. With 1 and 2
  // stored and 2 and 3 loaded, the result is 1, 2, 3, where 2 is the newly loaded record.
  const partners = [...(storage.get<MasterRecord[]>('WLDW') ?? []), ...loaded]
  // Partners absent from the loaded page stay in the list, because a page holds only some of them.
  storage.set('WLDW', [...new Map(partners.map((partner) => [partner.id, partner])).values()])
}

/** No debts, and in use. */
const withoutDebts = {
  beginReceivable: '0',
  beginPayable: '0',
  totalReceivable: '0',
  totalPayable: '0',
  ...inUse(partnerState),
}

/** Customers and suppliers. */
export const partners: RecordKind = {
  title: '往来单位',
  menu: '往来单位',
  path,
  nameKey: 'companyName',
  pinyinKey: 'companyPinyinCode',
  phoneKey: 'companyPhone',
  state: partnerState,
  savedEvent: 'addCompany',
  blank: { ...withoutDebts, companyInvoiceStatus: false, companyRAndPStatus: false, address: '' },
  resetInCopy: withoutDebts,
  pages: {
    editor: '/pages/wanglai_company/wanglai_company_info_add',
    view: '/pages/wanglai_company/wanglai_company_infos',
    editorKey: 'companyId',
  },
  save: { add: ['POST', 'appAdd'], edit: ['PUT', 'edit'] },
  cards: [
    {
      title: '基本信息',
      fields: [
        { key: 'companyName', label: '单位名称', required: true },
        { key: 'hmxCompanyNatureId', label: '单位性质', options: natures },
        { key: 'companyPinyinCode', label: '拼音编码' },
        { key: 'hmxCompanyTypeId', label: '单位类别', picker: category('selectCompanyTypeByAdd', 'companyadd') },
        { key: 'companyNumber', label: '单位编码' },
        { key: 'countyCode', label: '行政区划', control: 'region' },
        { key: 'address', label: '详细地址', control: 'area' },
        { key: 'companyUserName', label: '联系人' },
        { key: 'companyLandline', label: '联系电话' },
        { key: 'companyPhone', label: '手机', control: 'digits', maxLength: 11 },
        { key: 'sysUserId', label: '所属业务', picker: salesman },
        { key: 'accountBookDeptId', label: '所属部门', picker: department },
        {
          key: 'setPrice',
          label: '预设售价',
          note: unlessOn('enable_price_tracking', '价格跟踪'),
          options: dictionary('preset_selling_price'),
        },
        {
          key: 'setDiscountPrice',
          label: '预设折扣',
          note: unlessOn('enable_discount_tracking', '折扣追踪'),
          options: dictionary('preset_discount'),
        },
      ],
    },
    {
      title: '开票信息',
      switch: 'companyInvoiceStatus',
      fields: [
        { key: 'depositBank', label: '开户银行' },
        { key: 'bankCard', label: '银行账号', control: 'numeric' },
        { key: 'bankName', label: '银行账户' },
        { key: 'taxNumber', label: '企业税号' },
        { key: 'invoiceAddress', label: '开票地址' },
        { key: 'bankPhone', label: '电话', control: 'numeric' },
      ],
    },
    {
      title: '应收应付',
      note: '期初开单后不可修改，后期可以通过调整单修改',
      switch: 'companyRAndPStatus',
      fields: [
        { key: 'beginReceivable', label: '期初应收款', control: 'decimal' },
        { key: 'totalReceivable', label: '累计应收款', readOnly: true },
        { key: 'receivableQuota', label: '应收信用额', control: 'decimal' },
        { key: 'receivableTime', label: '收款期限（天)', control: 'digits', maxLength: 10 },
        { key: 'beginPayable', label: '期初应付款', control: 'decimal' },
        { key: 'totalPayable', label: '累计应付款', readOnly: true },
        { key: 'payableQuota', label: '应付信用额', control: 'decimal' },
        { key: 'payableTime', label: '付款期限（天)', control: 'digits', maxLength: 10 },
      ],
    },
    {
      title: '扩展属性',
      fields: [
        ...extensionFields('companyExtendField'),
        { key: 'companyRemark', label: '备注', messageName: '备注信息', control: 'area' },
      ],
    },
  ],
  list: {
    action: 'list',
    search: '请输入单位名称\\联系人\\电话\\地址',
    pageSize: 20,
    initialFilters: { hmxCompanyNatureId: '', hmxCompanyTypeId: '' },
    // Only the keys named here reach the server, so a new filter has to be added here too. The
    // text of the chosen category is sent along as `companyTypeName`.
    request: ({ queryParam, status, hmxCompanyNatureId, hmxCompanyTypeId, hmxCompanyTypeId_dictText }) => ({
      queryParam,
      status,
      hmxCompanyNatureId,
      hmxCompanyTypeId,
      companyTypeName: hmxCompanyTypeId_dictText,
    }),
    showStopped: 'status',
    filters: [
      { key: 'hmxCompanyNatureId', label: '单位性质', options: natures },
      { key: 'hmxCompanyTypeId', label: '单位类别', picker: category('selectType', 'companylist') },
    ],
    batch: {
      // The ids go as one text joined by commas, such as `3,8`.
      remove: (ids) => deleteAction(`${path}/deleteBatch`, { ids: ids.join() }),
      // The joined ids are sent under `id`, not `ids` as in the deletion above.
      setState: (ids, status) => postAction(`${path}/updateCompanyStatus`, { id: ids.join(), status }),
      move: {
        ...category('selectType', 'companylistByMove'),
        // The ids are sent as an array here, and only the category's id is taken from the answer,
        // not its name.
        send: (companyIds, { companyTypeId }: ChosenCategory) =>
          postAction(`${path}/batchEditCompanyType`, { companyIds, companyTypeId }),
      },
    },
    onLoaded: storePartners,
    // A given `from` is itself the name of the event, and the partner's number is then left out.
    // Otherwise the event depends on the page second from the top of the stack, the one below this
    // list: a path with `salesOrder` gives `selectCompany-xsdd`. If there is no page below,
    // `partnerEvent` falls back to the plain `selectCompany`.
    answer: ({ id: companyId, companyName, companyNumber }, from) =>
      from
        ? { event: from, payload: { companyId, companyName } }
        : { event: partnerEvent(openPages.value.at(-2)?.path), payload: { companyId, companyName, companyNumber } },
  },
}

export const partnerCategories: CategoryKind = {
  title: '往来单位类别',
  menu: '往来单位',
  search: '请输入类别名称\\编码\\拼音码',
  path: '/hmxCompanyType/hmxCompanyType',
  list: 'childList',
  edit: 'PUT',
  remove: 'DELETE',
  fields: {
    parent: 'pid',
    name: 'companyTypeName',
    code: 'companyCode',
    pinyin: 'companyPinyinCode',
    sort: 'companyIndexCode',
  },
  tapAnswers: false,
  all: { id: '0', name: '单位类别' },
  // Two values of `from` share one event, so the payload repeats `from` for `take` to tell them
  // apart.
  answer(from = '', companyTypeId, companyTypeName) {
    const events: Record<string, string> = {
      companylist: 'selectType',
      companylistByMove: 'selectType',
      companyadd: 'selectCompanyTypeByAdd',
    }
    // A `from` that is not in the table serves as the event name itself, so another page can
    // choose its own event without an entry here.
    return { event: events[from] ?? from, payload: { from, companyTypeId, companyTypeName } }
  },
}

/** Reads all partners and stores them on the phone. By this list, bills know whether a partner is in use. */
export async function loadPartners(): Promise<void> {
  // A failed request leaves the stored list as it was, and no message is shown. A successful one
  // without a result stores an empty list.
  const { success, result } = await getAction<MasterRecord[] | null>(`${path}/listNoPage`, {})
  if (success) storage.set('WLDW', result ?? [])
}

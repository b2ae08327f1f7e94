import { getAction, type Page } from '@/common/http/interface'
import { showText } from '@/common/utils/toast'
import { warehouseList } from '@/common/utils/warehouses'
import { nameInList } from '@/features/goods/names'
import { storage } from '@/platform/storage'
import type { Option, Picker, Query } from './filter'

/** The options of filters, which are read from the server, and the pages on which records can be chosen. */

interface ListedRecord {
  id: string
  [field: string]: unknown
}

export interface ReadOptions {
  query?: Query
  /** Shows the server's message if the list cannot be read. */
  showsError?: boolean
}

/** Reads a list of records. Returns undefined if the request fails. */
async function read(path: string, how: ReadOptions = {}): Promise<ListedRecord[] | undefined> {
  const reply = await getAction<ListedRecord[] | Page<ListedRecord> | null>(path, how.query ?? {})
  const { success, code, message, result } = reply
  if (success || code === 200) return Array.isArray(result) ? result : (result?.records ?? [])
  if (how.showsError) showText(message)
}

const nameOf = (record: Record<string, unknown>, field: string) =>
  field === 'goodsName' ? nameInList({ ...record, goodsName: String(record[field]) }) : String(record[field] ?? '')

const toOptions = (records: ListedRecord[] = [], nameField: string): Option[] =>
  records.map((record) => ({ value: String(record.id), text: nameOf(record, nameField) }))

/** Returns a function that reads the options from the server. */
const optionsFrom = (path: string, nameField: string, query?: Query) => async (how?: ReadOptions) =>
  toOptions(await read(path, { query, ...how }), nameField)

/** The staff of the account book in `query`, or of the current one. */
export const handlersOf = (query?: Query) => optionsFrom('/dept/hmxAccountBookDept/getAllDeptUsers', 'realname', query)
export const handlers = handlersOf()
export const departments = optionsFrom('/dept/hmxAccountBookDept/getDeptByAbId', 'deptName')
export const moneyAccounts = optionsFrom('/hmxBank/hmxBank/listNoPage', 'bankName')
export const carriers = optionsFrom('/hmxExpress/hmxExpress/listNoPage', 'expressName')
export const goodsCategories = optionsFrom('/hmxGoodsType/hmxGoodsType/typeList', 'goodsTypeName')

/** The first 20 goods. `restriction` are parameters that restrict the list. All others are found on `pickGoods`. */
export const firstGoods = (restriction?: object) =>
  optionsFrom('/hmxGoods/hmxGoods/listYouHua', 'goodsName', { pageNo: 1, pageSize: 20, ...restriction })

export const firstMaterials = optionsFrom('/hmxGoods/hmxGoods/list', 'goodsName', { pageNo: 1, pageSize: 20 })

/** The types of other inbound (1) or outbound (2) bills. */
export const otherTypes = (type: 1 | 2) =>
  optionsFrom('/hmxotherordertype/hmxOtherOrderType/list', 'description', { type })

export async function warehouses(how?: ReadOptions) {
  const all = await read(warehouseList, how)
  return toOptions(
    all?.filter(({ status }) => status),
    'storehouseName',
  )
}

/** All partners. They are also stored on the phone, for `partnersNamed`. */
export async function partners(how?: ReadOptions) {
  const all = await read('/hmxCompany/hmxCompany/listNoPage', how)
  if (all) storage.set('WLDW', all)
  return toOptions(all, 'companyName')
}

/** The ids of the stored partners whose name contains a text, separated by commas. Undefined if there are none. */
export function partnersNamed(text: string): string | undefined {
  const stored = text ? toOptions(storage.get<ListedRecord[]>('WLDW'), 'companyName') : []
  return stored.flatMap((partner) => (partner.text.includes(text) ? partner.value : [])).join() || undefined
}

const partnerTree = '/hmxCompanyType/hmxCompanyType/childList'
export const partnerCategories = optionsFrom(partnerTree, 'companyTypeName')

/** The partner categories. The value of an option has the id of the category and those of all categories below it. */
export async function partnerBranches(): Promise<Option[]> {
  const all = (await read(partnerTree)) ?? []
  const branch = (id: string): string[] => [
    id,
    ...all.filter(({ pid }) => String(pid) === id).flatMap((child) => branch(String(child.id))),
  ]
  return toOptions(all, 'companyTypeName').map(({ value, text }) => ({ value: branch(value).join(), text }))
}

const event = 'filter'

/** Opens a page on which a record is chosen. If its answer has no id, the user has chosen all records. */
const picker =
  (path: string, [idField, nameField]: string[], params = {}): Picker =>
  async (page) => {
    const [answer] =
      (await page.openForResult<[Record<string, unknown>]>(path, { ...params, from: event }, event)) ?? []
    if (!answer) return
    const value = String(answer[idField] ?? '')
    return value && value !== '0' ? { value, text: nameOf(answer, nameField) } : { value: '', text: '全部' }
  }

export const pickPartner = picker('/pages/wanglai_company/wanglai_company', ['companyId', 'companyName'], {
  isSelect: 'true',
})
export const pickPartnerCategory = picker('/pages/wanglai_company/wanglai_company_type', [
  'companyTypeId',
  'companyTypeName',
])
export const pickGoodsCategory = picker('/pages/goods_info/goods_type', ['goodsTypeId', 'goodsTypeName'])

export const pickGoods = (restriction?: object) =>
  picker('/pages/goods_info/goods_list_select', ['id', 'goodsName'], { isSelect: 'true', ...restriction })

export const pickPartnerBranch: Picker = async (page) => {
  const picked = await pickPartnerCategory(page)
  if (!picked?.value) return picked
  return (await partnerBranches()).find(({ value }) => value.split(',')[0] === picked.value) ?? picked
}

/** Chooses a type of other inbound or outbound bills. The answer has different field names for the two directions. */
export const pickOtherType =
  (kind: number): Picker =>
  async (page) => {
    const [answer] =
      (await page.openForResult<[Record<string, string>]>(
        '/pages/stockManage/otherInType',
        { buyType: String(kind), from: event },
        event,
      )) ?? []
    const text = answer?.rkTypeName ?? answer?.ckTypeName
    if (text) return { value: String(answer!.rkTypeId ?? answer!.ckTypeId), text }
  }

import { getAction, type Page } from '@/common/http/interface'
import { showText } from '@/common/utils/toast'
import { warehouseList } from '@/common/utils/warehouses'
import { storage } from '@/platform/storage'
import type { Option, Picker, Query } from './filter'

/** The options of filters, which are read from the server, and the pages on which records can be chosen. */

interface Listed {
  id: string
  [field: string]: unknown
}

export interface Reading {
  query?: Query
  /** Shows the server's message if the list cannot be read. */
  tells?: boolean
}

async function read(path: string, { query = {}, tells }: Reading = {}): Promise<Listed[] | undefined> {
  const { success, code, message, result } = await getAction<Listed[] | Page<Listed> | null>(path, query)
  if (success || code === 200) return Array.isArray(result) ? result : (result?.records ?? [])
  if (tells) showText(message)
}

const named = (records: Listed[] = [], name: string): Option[] =>
  records.map((record) => ({ value: String(record.id), text: String(record[name] ?? '') }))

const listed = (path: string, name: string, query?: Query) => async (how?: Reading) =>
  named(await read(path, { query, ...how }), name)

export const handlers = listed('/dept/hmxAccountBookDept/getAllDeptUsers', 'realname')
export const departments = listed('/dept/hmxAccountBookDept/getDeptByAbId', 'deptName')
export const moneyAccounts = listed('/hmxBank/hmxBank/listNoPage', 'bankName')
export const carriers = listed('/hmxExpress/hmxExpress/listNoPage', 'expressName')
export const goodsCategories = listed('/hmxGoodsType/hmxGoodsType/typeList', 'goodsTypeName')

export const firstGoods = (only?: object) =>
  listed('/hmxGoods/hmxGoods/listYouHua', 'goodsName', { pageNo: 1, pageSize: 20, ...only })

export const firstMaterials = listed('/hmxGoods/hmxGoods/list', 'goodsName', { pageNo: 1, pageSize: 20 })

export const otherTypes = (type: 1 | 2) => listed('/hmxotherordertype/hmxOtherOrderType/list', 'description', { type })

export async function warehouses(how?: Reading) {
  const all = await read(warehouseList, how)
  return named(
    all?.filter(({ status }) => status),
    'storehouseName',
  )
}

export async function partners(how?: Reading) {
  const all = await read('/hmxCompany/hmxCompany/listNoPage', how)
  if (all) storage.set('WLDW', all)
  return named(all, 'companyName')
}

/** The ids of partners whose name contains a text, as far as they are stored on the phone. Undefined for none. */
export function partnersNamed(text: string): string | undefined {
  const known = text ? named(storage.get<Listed[]>('WLDW'), 'companyName') : []
  return known.flatMap((partner) => (partner.text.includes(text) ? partner.value : [])).join() || undefined
}

const partnerTree = '/hmxCompanyType/hmxCompanyType/childList'
export const partnerCategories = listed(partnerTree, 'companyTypeName')

/** The partner categories. The value of each has its own id and those of all categories below it. */
export async function partnerBranches(): Promise<Option[]> {
  const all = (await read(partnerTree)) ?? []
  const branch = (id: string): string[] => [
    id,
    ...all.filter(({ pid }) => String(pid) === id).flatMap((child) => branch(String(child.id))),
  ]
  return named(all, 'companyTypeName').map(({ value, text }) => ({ value: branch(value).join(), text }))
}

const event = 'filter'

/** Opens a page on which a record is chosen. An answer without an id means all records. */
const picker =
  (path: string, [id, name]: string[], params = {}): Picker =>
  async (page) => {
    const [answer] = (await page.ask<[Record<string, unknown>]>(path, { ...params, from: event }, event)) ?? []
    if (!answer) return
    const value = String(answer[id] ?? '')
    return value && value !== '0' ? { value, text: String(answer[name]) } : { value: '', text: '全部' }
  }

export const pickPartner = picker('/pages/wanglai_company/wanglai_company', ['companyId', 'companyName'], {
  isSelect: 'true',
})
export const pickPartnerCategory = picker('/pages/wanglai_company/wanglai_company_type', [
  'companyTypeId',
  'companyTypeName',
])
export const pickGoodsCategory = picker('/pages/goods_info/goods_type', ['goodsTypeId', 'goodsTypeName'])

export const pickGoods = (only?: object) =>
  picker('/pages/goods_info/goods_list_select', ['id', 'goodsName'], { isSelect: 'true', ...only })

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
      (await page.ask<[Record<string, string>]>(
        '/pages/stockManage/otherInType',
        { buyType: String(kind), from: event },
        event,
      )) ?? []
    const text = answer?.rkTypeName ?? answer?.ckTypeName
    if (text) return { value: String(answer!.rkTypeId ?? answer!.ckTypeId), text }
  }

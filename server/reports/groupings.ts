import { members, staff } from '../access/books'
import { departments } from '../access/departments'
import { text } from '../core/api'
import { sql } from '../core/database'
import { goods, goodsCategories, units, type StoredGoods } from '../records/goods'
import { moneyAccounts } from '../records/moneyAccounts'
import { partnerCategories, partners } from '../records/partners'
import { warehouses } from '../records/warehouses'
import { exactFilter, type Filters, type ReportQuery } from './query'

/**
 * The records by which reports group their rows. The functions `about…` return the fields that describe a record. Pages
 * use different fields for one value, so it is in all of them.
 */

/** The fields of a row that describe its record. */
type About = Record<string, unknown>

type Subject = Exclude<keyof Filters, 'kind' | 'status' | 'execution'>

export interface Grouping<Of extends Subject = Subject> {
  /** The filter for these records. Their ids are in the column of the same name, unless `key` has the SQL for them. */
  subject?: Of
  key?: string
  about(id: string): About
  /** The ids of all records that could have a row. */
  all?(): string[]
  /** Groups these records by category. */
  categories?(ids: string[]): Group[]
}

/** A row with the ids of the records whose figures it sums: a single one, or those of a category. */
export interface Group {
  id?: string
  members: string[]
  about(): About
}

/** The rows for these records: one for each or, if the request asks for it, one for each category. */
export const groupsBy = (by: Grouping, ids: string[], { byCategory }: ReportQuery): Group[] =>
  byCategory && by.categories ? by.categories(ids) : ids.map((id) => ({ id, members: [id], about: () => by.about(id) }))

const slots = [1, 2, 3, 4, 5]

/** The extension fields (扩展属性) of a record. */
export const extensions = (record: object | undefined, name: string) =>
  Object.fromEntries(slots.map((slot) => [name + slot, (record as About | undefined)?.[name + slot] ?? '']))

export function aboutGoods(id: string) {
  const record = goods.get(id) as StoredGoods | undefined
  const [base] = record?.goodsManyNorms ?? []
  const unit = text(units.get(record?.baseUnit)?.unitName) || base?.unit
  const extendFields = extensions(record, 'extendField')
  return {
    goodsId: id,
    goodsName: record?.goodsName,
    goodsId_dictText: record?.goodsName,
    goodsNumber: record?.goodsNumber,
    specs: base?.specs,
    norms: base?.specs,
    barCode: base?.barCode,
    goodsCode: base?.barCode,
    // Reports count in the basic unit.
    unit,
    defaultUnit: unit,
    baseUnit_dictText: unit,
    hmxGoodsTypeId: record?.hmxGoodsTypeId,
    hmxGoodsTypeId_dictText: goodsCategories.get(record?.hmxGoodsTypeId)?.goodsTypeName,
    goodsExtendFields: slots.map((sort) => ({ sort, fieldValue: extendFields[`extendField${sort}`] })),
  }
}

export function aboutPartner(id: string) {
  const record: About = partners.get(id) ?? {}
  const { companyName, companyNumber, companyUserName, companyPhone, companyLandline, hmxCompanyTypeId } = record
  return {
    companyId: id,
    hmxCompanyId: id,
    companyName,
    companyNumber,
    companyId_dictText: companyName,
    hmxCompanyId_dictText: companyName,
    companyUserName,
    realname: companyUserName,
    companyPhone,
    phone: companyPhone,
    companyLandline,
    hmxCompanyTypeId,
    hmxCompanyTypeId_dictText: partnerCategories.get(hmxCompanyTypeId)?.companyTypeName,
    ...extensions(record, 'companyExtendField'),
  }
}

/** Members have no staff number, so the pages show the telephone number. */
export function aboutHandler(id: string) {
  const { realname: name, phone, userDeptId } = staff.get(id) ?? {}
  return {
    userId: id,
    sysUserId: id,
    personName: name,
    userId_dictText: name,
    sysUserId_dictText: name,
    personNo: phone,
    deptId_dictText: departments.get(userDeptId)?.deptName,
  }
}

export function aboutWarehouse(id: string) {
  const record = warehouses.get(id)
  const name = record?.storehouseName
  return {
    storehouseId: id,
    storehouseCode: record?.storehouseCode,
    storehouseName: name,
    storehouseId_dictText: name,
    hmxStorehouseId_dictText: name,
    hmxOutStorehouseId_dictText: name,
    ...extensions(record, 'storehouseExtendField'),
  }
}

const withoutCategory = '未分类'

/** Groups records by category. `column` has the category of each record in the table. */
function categoriesOf(
  [table, column]: [table: string, column: string],
  categories: { id: string; about: About }[],
  ids: string[],
  noCategory: About,
) {
  const rows = sql(`SELECT ${column} AS category, json_group_array(id) AS ids FROM ${table} GROUP BY category`).all()
  const idsIn = new Map((rows as { category: string; ids: string }[]).map((row) => [row.category, row.ids]))
  const remaining = new Set(ids)
  const groups = categories.map(({ id, about }) => ({
    about,
    members: (JSON.parse(idsIn.get(id) ?? '[]') as number[]).map(String).filter((member) => remaining.delete(member)),
  }))
  return [...groups, { about: noCategory, members: [...remaining] }]
    .filter(({ members }) => members.length)
    .map(({ about, members }) => ({ members, about: () => about }))
}

const goodsCategory = (id: string, name: unknown) => ({ hmxGoodsTypeId: id, goodsName: name, goodsName_dictText: name })

export const byGoods: Grouping<'goods'> = {
  subject: 'goods',
  about: aboutGoods,
  all: () => goods.ids({}),
  categories: (ids) =>
    categoriesOf(
      ['goods', 'hmxGoodsTypeId'],
      goodsCategories.find().map(({ id, goodsTypeName }) => ({ id, about: goodsCategory(id, goodsTypeName) })),
      ids,
      goodsCategory('', withoutCategory),
    ),
}

export const byPartner: Grouping<'partner'> = {
  subject: 'partner',
  about: aboutPartner,
  all: () => partners.ids({}),
  categories: (ids) =>
    categoriesOf(
      ['partner', 'hmxCompanyTypeId'],
      partnerCategories
        .find()
        .map(({ id, companyTypeName }) => ({ id, about: { hmxCompanyTypeId: id, companyName: companyTypeName } })),
      ids,
      { hmxCompanyTypeId: '', companyName: withoutCategory },
    ),
}

/** Groups by partner. Partners of this nature have no empty rows, such as mere suppliers in a sales report. */
const byPartnerExcept = (hmxCompanyNatureId: string): Grouping<'partner'> => ({
  ...byPartner,
  all() {
    const excluded = new Set(partners.ids({ match: { hmxCompanyNatureId } }))
    return partners.ids({}).filter((id) => !excluded.has(id))
  },
})
const partnerNature = { supplier: '1', customer: '2' }
export const byCustomer = byPartnerExcept(partnerNature.supplier)
export const bySupplier = byPartnerExcept(partnerNature.customer)

/** The row for bills without a handler. */
const withoutHandler = { personName: '未指定', userId_dictText: '未指定', sysUserId_dictText: '未指定' }

export const byHandler: Grouping<'handler'> = {
  subject: 'handler',
  about: (id) => (id ? aboutHandler(id) : withoutHandler),
  all: () => members.find().map(({ userId }) => userId),
}

export const byWarehouse: Grouping = { subject: 'storehouse', about: aboutWarehouse, all: () => warehouses.ids({}) }

export const byAccount: Grouping = {
  subject: 'account',
  about: (id) => ({ id, id_dictText: moneyAccounts.get(id)?.bankName }),
  all: () => moneyAccounts.ids({}),
}

/** Groups by department. The id in a row matches only this department, since those below it have their own rows. */
export const byDepartment: Grouping = {
  subject: 'department',
  about: (id) => ({ deptId: exactFilter(id), deptId_dictText: departments.get(id)?.deptName }),
  all: () => departments.ids({}),
}

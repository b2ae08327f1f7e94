/*
 * Keeps customers and suppliers in one collection and their categories in another, and derives the
 * routes of both from two descriptions. A partner points to its category through hmxCompanyTypeId,
 * and a category to its parent through pid. The export merges both sets of routes and adds further
 * paths that share existing handlers.
 */
import { collection } from '../collection'
import { dictionaryText } from '../dictionaries'
import {
  alsoAs,
  categoryRoutes,
  masterRoutes,
  moveRoute,
  type CategoryKind,
  type Master,
  type MasterKind,
} from '../masters'

/** Customers and suppliers with their categories. */

export const partnerCategories = collection<Master>('partner_category', ['hmxAccountBookId'])

export const partners = collection<Master>(
  'partner',
  [
    'hmxAccountBookId,status',
    'hmxAccountBookId,companyName',
    'hmxAccountBookId,companyNumber',
    'hmxCompanyNatureId',
    'hmxCompanyTypeId',
  ],
  [
    'companyName',
    'companyPinyinCode',
    'companyNumber',
    'companyUserName',
    'companyPhone',
    'companyLandline',
    'address',
  ],
)

/**
 * Name and number each have their own setting that lifts the uniqueness check.
 */
const kind: MasterKind = {
  title: '单位',
  menu: '往来单位',
  path: '/hmxCompany/hmxCompany',
  records: partners,
  name: 'companyName',
  unique: [
    { field: 'companyName', label: '单位名称', unless: 'allow_company_express_storehouse_name_repeat' },
    { field: 'companyNumber', label: '单位编码', unless: 'allow_company_express_storehouse_number_repeat' },
  ],
  filters: ['hmxCompanyNatureId'],
  category: { field: 'hmxCompanyTypeId', records: partnerCategories, parent: 'pid' },
  state: { field: 'status', on: '0', off: '1' },
  texts: {
    hmxCompanyNatureId: dictionaryText('company_nature'),
    // Read from the category at the time of the call, so a renamed category shows its new name. An
    // unknown id gives undefined despite the cast.
    hmxCompanyTypeId: (id) => partnerCategories.get(id)?.companyTypeName as string,
    setPrice: dictionaryText('preset_selling_price'),
    setDiscountPrice: dictionaryText('preset_discount'),
  },
  // Only a missing opening figure becomes '0'; an empty text stays as it is.
  figures: ({ beginReceivable, beginPayable }) => ({
    totalReceivable: beginReceivable ?? '0',
    totalPayable: beginPayable ?? '0',
  }),
}

/**
 * The field in holds must be the one that kind.category names, as both describe the same link from
 * partner to category.
 */
const categories: CategoryKind = {
  menu: '往来单位',
  path: '/hmxCompanyType/hmxCompanyType',
  records: partnerCategories,
  parent: 'pid',
  name: 'companyTypeName',
  holds: { records: partners, field: 'hmxCompanyTypeId' },
}

const { path } = kind

/**
 * In a spread a later key replaces an equal earlier one, so a route added below the first spread
 * would win over it.
 */
export default {
  ...alsoAs(masterRoutes(kind), {
    [`POST ${path}/appAdd`]: `POST ${path}/add`,
    [`POST ${path}/appAddQiChu`]: `POST ${path}/add`,
    [`PUT ${path}/editQiChu`]: `PUT ${path}/edit`,
    [`POST ${path}/updateCompanyStatus`]: `ANY ${path}/setState`,
  }),
  [`POST ${path}/batchEditCompanyType`]: moveRoute(kind, 'companyIds', 'companyTypeId'),
  ...alsoAs(categoryRoutes(categories), { [`GET ${categories.path}/childList`]: `GET ${categories.path}/list` }),
}

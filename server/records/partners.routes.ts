import { partnerState } from '@rules/states'
import { may, mayInSomeBill, staff } from '../access/books'
import { departmentName } from '../access/staff'
import { dictionaryText } from '../core/dictionaries'
import { fromUnits } from '../ledger/figures'
import { balance, hasEntries } from '../ledger/entries'
import { categoryRoutes, type CategoryKind } from './categories'
import {
  alsoAs,
  masterRoutes,
  moveRoute,
  namesMayRepeat,
  numbersMayRepeat,
  stateRoute,
  textFields,
  type MasterKind,
} from './masters'
import { partnerCodes } from './partnerCodes'
import { keepOpening } from './openings'
import {
  ledgers,
  openingDebts,
  partnerCategories,
  partnerFields,
  partnerOpening,
  partners,
  type Partner,
} from './partners'
import { isInUse } from './uses'

const kind: MasterKind<Partner> = {
  title: '单位',
  menu: '往来单位',
  path: '/hmxCompany/hmxCompany',
  records: partners,
  fields: partnerFields,
  name: 'companyName',
  unique: [
    { field: 'companyName', label: '单位名称', unless: namesMayRepeat },
    { field: 'companyNumber', label: '单位编码', unless: numbersMayRepeat },
  ],
  filters: ['hmxCompanyNatureId'],
  category: { field: 'hmxCompanyTypeId', records: partnerCategories },
  state: partnerState,
  texts: {
    hmxCompanyNatureId: dictionaryText('company_nature'),
    hmxCompanyTypeId: (id) => partnerCategories.get(id)?.companyTypeName,
    sysUserId: (id) => staff.get(id)?.realname,
    accountBookDeptId: departmentName,
    setPrice: dictionaryText('preset_selling_price'),
    setDiscountPrice: dictionaryText('preset_discount'),
  },
  removed: (companyId) => partnerCodes.remove({ companyId }),
  figures({ id, companyInvoiceStatus = false, companyRAndPStatus = false }) {
    const [totalReceivable, totalPayable] = ledgers.map((ledger) => fromUnits(balance(ledger, id)))
    const switches = {
      companyInvoiceStatus: String(companyInvoiceStatus),
      companyRAndPStatus: String(companyRAndPStatus),
    }
    return { totalReceivable, totalPayable, ...switches }
  },
  confidential: {
    fields: [...Object.keys(partnerOpening), 'totalReceivable', 'totalPayable', 'bankCard', 'bankName', 'taxNumber'],
    toldTo: (member) => mayInSomeBill(member, 'view') || may(member, '期初应收应付', 'view'),
  },
  usedIn: (id) =>
    ledgers.some((ledger) => hasEntries(ledger, id)) || isInUse('partner', id) ? '已有往来记录' : undefined,
  saved: (partner, before) => keepOpening(openingDebts(partner), before && openingDebts(before)),
}

const categories: CategoryKind = {
  menu: kind.menu,
  path: '/hmxCompanyType/hmxCompanyType',
  records: partnerCategories,
  parent: 'pid',
  name: 'companyTypeName',
  fields: textFields({ companyCode: '类别编码', companyPinyinCode: '拼音码', companyIndexCode: '排序码' }),
  holds: (hmxCompanyTypeId) => partners.first({ hmxCompanyTypeId }),
}

const { path } = kind

export default {
  ...alsoAs(masterRoutes(kind), {
    [`POST ${path}/appAdd`]: `POST ${path}/add`,
    [`POST ${path}/appAddQiChu`]: `POST ${path}/add`,
    [`PUT ${path}/editQiChu`]: `PUT ${path}/edit`,
  }),
  [`POST ${path}/updateCompanyStatus`]: stateRoute(kind),
  [`POST ${path}/batchEditCompanyType`]: moveRoute(kind, 'companyIds', 'companyTypeId'),
  ...alsoAs(categoryRoutes(categories), { [`GET ${categories.path}/childList`]: `GET ${categories.path}/list` }),
}

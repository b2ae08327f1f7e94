import { partnerState } from '@rules/states'
import { isOn, may, mayInSomeBill, staff, type Member } from '../access/books'
import { departmentName } from '../access/staff'
import { dictionaryText } from '../core/dictionaries'
import { fromUnits } from '../ledger/figures'
import { balance, hasEntries } from '../ledger/entries'
import { withAliases, masterRoutes, textFields, uniqueName, uniqueNumber, type MasterKind } from './masters'
import { partnerCodes } from './partnerCodes'
import { saveOpeningBalances } from './openings'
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

const worksWithBills = (member: Member) => mayInSomeBill(member, 'view')
const seesDebts = (member: Member) => may(member, '期初应收应付', 'view') || may(member, '应收应付汇总表', 'view')

const kind: MasterKind<Partner> = {
  title: '单位',
  menu: '往来单位',
  path: '/hmxCompany/hmxCompany',
  records: partners,
  fields: partnerFields,
  name: 'companyName',
  unique: [uniqueName('companyName', '单位名称'), uniqueNumber('companyNumber', '单位编码')],
  filters: ['hmxCompanyNatureId'],
  category: {
    field: 'hmxCompanyTypeId',
    path: '/hmxCompanyType/hmxCompanyType',
    list: 'childList',
    records: partnerCategories,
    name: 'companyTypeName',
    fields: textFields({ companyCode: '类别编码', companyPinyinCode: '拼音码', companyIndexCode: '排序码' }),
    move: ['batchEditCompanyType', 'companyIds', 'companyTypeId'],
  },
  state: partnerState,
  switching: ['POST', 'updateCompanyStatus'],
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
  secrets: [
    { fields: ['bankCard', 'bankName', 'taxNumber'], toldTo: worksWithBills },
    { fields: Object.keys(partnerOpening), toldTo: seesDebts },
    {
      fields: ['totalReceivable', 'totalPayable'],
      toldTo: (member) => seesDebts(member) || (isOn('option_company_running_account') && worksWithBills(member)),
    },
  ],
  usedIn: (id) =>
    ledgers.some((ledger) => hasEntries(ledger, id)) || isInUse('partner', id) ? '已有往来记录' : undefined,
  saved: (partner, before) => saveOpeningBalances(openingDebts(partner), before && openingDebts(before)),
}

const { path } = kind

export default withAliases(masterRoutes(kind), {
  [`POST ${path}/appAdd`]: `POST ${path}/add`,
  [`POST ${path}/appAddQiChu`]: `POST ${path}/add`,
  [`PUT ${path}/editQiChu`]: `PUT ${path}/edit`,
})

/*
 * Describes partners to the shared master data routes, which build the requests from this
 * description. What is special to partners hangs on its hooks: balances computed from the ledgers,
 * fields hidden by permission, the test for use, and the steps after saving and removing. Opening
 * debts pass from a saved partner through `openingDebts` to the opening balances, which post or
 * refuse them if the book is open. A few further addresses are mapped to the same add and edit
 * requests.
 */
import { partnerState } from '@rules/states'
import { isOn, may, mayInSomeBill, staff, type Member } from '../access/books'
import { departmentName } from '../access/departments'
import { dictionaryText } from '../core/dictionaries'
import { fromUnits } from '../ledger/units'
import { hasEntries } from '../ledger/entries'
import { balancesOf } from '../ledger/items'
import { withAliases, masterRoutes, textFields, uniqueName, uniqueNumber, type MasterKind } from './masters'
import { partnerCodes } from './partnerCodes'
import { saveOpeningBalances } from './openings'
import {
  partnerLedgers,
  openingDebts,
  partnerCategories,
  partnerFields,
  partnerOpening,
  partners,
  type Partner,
} from './partners'
import { isInUse } from './recordsInUse'

/** Whether a member may view some kind of bill. */
const seesBills = (member: Member) => mayInSomeBill(member, 'view')
/**
 * Either right is enough, so a member who sees only the summary also sees the opening figures and
 * credit limits.
 */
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
    sort: 'companyIndexCode',
    fields: textFields({ companyCode: '类别编码', companyPinyinCode: '拼音码', companyIndexCode: '排序码' }),
    move: ['batchEditCompanyType', 'companyIds', 'companyTypeId'],
  },
  state: partnerState,
  stateRequest: ['POST', 'updateCompanyStatus'],
  texts: {
    hmxCompanyNatureId: dictionaryText('company_nature'),
    // A category that no longer exists gives undefined instead of failing.
    hmxCompanyTypeId: (id) => partnerCategories.get(id)?.companyTypeName,
    sysUserId: (id) => staff.get(id)?.realname,
    accountBookDeptId: departmentName,
    setPrice: dictionaryText('preset_selling_price'),
    setDiscountPrice: dictionaryText('preset_discount'),
  },
  // Without this step, codes would keep the id of a missing partner, and showing them would fail.
  afterRemove: (companyId) => partnerCodes.remove({ companyId }),
  computedFields(ids) {
    // The balances are requested once per ledger for all ids, not once per partner. The order of
    // `partnerLedgers` decides which result is the receivable one.
    const [receivable, payable] = partnerLedgers.map((ledger) => balancesOf(ledger, ids))
    // The two flags are sent as the texts 'true' and 'false'. A partner without a stored flag gets
    // 'false'.
    return ({ id, companyInvoiceStatus = false, companyRAndPStatus = false }) => ({
      totalReceivable: fromUnits(receivable(id)),
      totalPayable: fromUnits(payable(id)),
      companyInvoiceStatus: String(companyInvoiceStatus),
      companyRAndPStatus: String(companyRAndPStatus),
    })
  },
  secrets: [
    { fields: ['bankCard', 'bankName', 'taxNumber'], visibleTo: seesBills },
    { fields: Object.keys(partnerOpening), visibleTo: seesDebts },
    {
      fields: ['totalReceivable', 'totalPayable'],
      // Members with a right to debts see the totals regardless of the option. For others the
      // option must be on, and they must be able to view some kind of bill.
      visibleTo: (member) => seesDebts(member) || (isOn('option_company_running_account') && seesBills(member)),
    },
  ],
  // An entry in either ledger is enough to count as used, even if the balance has returned to 0.
  // Undefined means that the partner is not in use.
  usedIn: (id) =>
    partnerLedgers.some((ledger) => hasEntries(ledger, id)) || isInUse('partner', id) ? '已有往来记录' : undefined,
  // A new partner has no `before`, so in an open book his debts are posted. For an existing one
  // both lists have the same order and are compared by position: changing the opening receivable
  // from 100 to 120 is refused.
  afterSave: (partner, before) => saveOpeningBalances(openingDebts(partner), before && openingDebts(before)),
}

const { path } = kind

/**
 * The aliases lead to the same handlers, so permissions and checks are the same for them.
 */
export default withAliases(masterRoutes(kind), {
  [`POST ${path}/appAdd`]: `POST ${path}/add`,
  [`POST ${path}/appAddQiChu`]: `POST ${path}/add`,
  [`PUT ${path}/editQiChu`]: `PUT ${path}/edit`,
})

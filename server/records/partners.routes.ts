import { Refusal, type Call, type Route, type Said } from '../core/api'
import { isNamed } from '../bills/store'
import { members } from '../access/books'
import { dictionaryText } from '../core/dictionaries'
import { fromUnits } from '../ledger/figures'
import { balance, hasEntries } from '../ledger/entries'
import { postOpening } from '../ledger/postings'
import { alsoAs, categoryRoutes, masterRoutes, moveRoute, type CategoryKind, type MasterKind } from './masters'
import { departments } from '../access/staff'
import { ledgers, openingDebts, partnerCategories, partners } from './partners'
import { today } from '../core/time'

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
  amounts: {
    beginReceivable: '期初应收款',
    beginPayable: '期初应付款',
    receivableQuota: '应收信用额',
    payableQuota: '应付信用额',
  },
  texts: {
    hmxCompanyNatureId: dictionaryText('company_nature'),
    hmxCompanyTypeId: (id) => partnerCategories.get(id)?.companyTypeName as string,
    sysUserId: (userId, { hmxAccountBookId }) => members.first({ hmxAccountBookId, userId })?.realname,
    accountBookDeptId: (id) => departments.get(id)?.deptName as string,
    setPrice: dictionaryText('preset_selling_price'),
    setDiscountPrice: dictionaryText('preset_discount'),
  },
  figures({ id }) {
    const [totalReceivable, totalPayable] = ledgers.map((ledger) => fromUnits(balance(ledger, id)))
    return { totalReceivable, totalPayable }
  },
  usedIn: ({ id }) =>
    ledgers.some((ledger) => hasEntries(ledger, id)) || isNamed('partner', id) ? '已有往来记录' : undefined,
}

const categories: CategoryKind = {
  menu: '往来单位',
  path: '/hmxCompanyType/hmxCompanyType',
  records: partnerCategories,
  parent: 'pid',
  name: 'companyTypeName',
  holds: { records: partners, field: 'hmxCompanyTypeId' },
}

const { path } = kind
const routes = masterRoutes(kind)
const [add, edit] = [`POST ${path}/add`, `PUT ${path}/edit`].map((name) => routes[name] as Route)

/** Who joins an account book that is open already brings his old debts along. */
function addPartner(call: Call) {
  const saved = add.answer(call) as Said
  const entries = openingDebts(partners.get(saved.result)!)
  if (call.book.opened && entries.some(({ amount }) => amount)) postOpening(today(), { entries })
  return saved
}

function editPartner(call: Call) {
  const before = partners.get(call.data.id)
  const saved = edit.answer(call)
  const debts = openingDebts(partners.get(call.data.id)!)
  if (call.book.opened && openingDebts(before!).some(({ amount }, index) => amount !== debts[index].amount))
    throw new Refusal('期初开单后不可修改，后期可以通过调整单修改')
  return saved
}

const saving = {
  ...routes,
  [`POST ${path}/add`]: { ...add, answer: addPartner },
  [`PUT ${path}/edit`]: { ...edit, answer: editPartner },
}

export default {
  ...alsoAs(saving, {
    [`POST ${path}/appAdd`]: `POST ${path}/add`,
    [`POST ${path}/appAddQiChu`]: `POST ${path}/add`,
    [`PUT ${path}/editQiChu`]: `PUT ${path}/edit`,
    [`POST ${path}/updateCompanyStatus`]: `ANY ${path}/setState`,
  }),
  [`POST ${path}/batchEditCompanyType`]: moveRoute(kind, 'companyIds', 'companyTypeId'),
  ...alsoAs(categoryRoutes(categories), { [`GET ${categories.path}/childList`]: `GET ${categories.path}/list` }),
}

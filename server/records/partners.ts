/*
 * Defines what a partner record contains, how each field is read from a request, and which fields
 * the keyword search covers. The record type is derived from the field table, so both change
 * together. The opening figures form a table of their own, because their names also serve as the
 * list of fields to hide from some members. On loading, the module registers partners as users of
 * staff and departments, and it turns opening figures into ledger entries.
 */
import { staff } from '../access/books'
import { departments } from '../access/departments'
import { text } from '../core/api'
import { collection, type Stored } from '../core/collection'
import { dictionaryField } from '../core/dictionaries'
import { field } from '../core/input'
import { toUnits } from '../ledger/units'
import type { Entry, Ledger } from '../ledger/entries'
import { registerUse } from './recordsInUse'
import { extensionTexts, textFields, type RecordWith, type Master } from './masters'

/** Customers and suppliers with their categories. */

export const partnerCategories = collection<Master & { companyTypeName: string }>('partner_category')

/**
 * A limit may be left out and has at most two decimal places.
 */
const creditLimit = (label: string) => field.optional(field.figure(label, { places: 2 }))
/**
 * Periods are whole days, may be left out and have an upper bound of 1e10.
 */
const days = (label: string) => field.optional(field.figure(label, { places: 0, most: 1e10 }))

/** The opening receivable and payable of a partner, and his credit limits. */
export const partnerOpening = {
  beginReceivable: field.money('期初应收款'),
  beginPayable: field.money('期初应付款'),
  receivableQuota: creditLimit('应收信用额'),
  payableQuota: creditLimit('应付信用额'),
}

/**
 * Contact, address, bank and tax data are plain texts. Category, staff member and department are
 * read as ids of records in their collections, and the nature and price presets as entries of a
 * dictionary.
 */
export const partnerFields = {
  ...textFields({ companyName: '单位名称', companyPinyinCode: '拼音编码', companyNumber: '单位编码' }),
  ...textFields({ companyUserName: '联系人', companyLandline: '联系电话', companyPhone: '手机' }),
  ...textFields({ provinceCode: '省', cityCode: '市', countyCode: '县区', address: '详细地址' }),
  ...textFields({ provinceName: '省', cityName: '市', countyName: '县区' }),
  ...textFields({ depositBank: '开户银行', bankCard: '银行账号', bankName: '银行账户', bankPhone: '电话' }),
  ...textFields({ taxNumber: '企业税号', invoiceAddress: '开票地址', companyRemark: '备注' }),
  ...extensionTexts('companyExtendField'),
  ...partnerOpening,
  hmxCompanyNatureId: dictionaryField('单位性质', 'company_nature'),
  hmxCompanyTypeId: field.id('单位类别', partnerCategories),
  sysUserId: field.id('所属业务', staff),
  accountBookDeptId: field.id('所属部门', departments),
  setPrice: dictionaryField('预设售价', 'preset_selling_price'),
  setDiscountPrice: dictionaryField('预设折扣', 'preset_discount'),
  companyInvoiceStatus: field.flag('开票信息'),
  companyRAndPStatus: field.flag('应收应付'),
  receivableTime: days('收款期限'),
  payableTime: days('付款期限'),
}

/**
 * The name is singled out as a key of its own; the other fields take their types from the table.
 */
export type Partner = RecordWith<typeof partnerFields, 'companyName'>

/**
 * The first list holds the fields for exact matches, such as the duplicate check of names and the
 * filter by nature. The second holds those searched by keyword, so a partner is also found by
 * phone number or pinyin code.
 */
export const partners = collection<Partner>(
  'partner',
  ['status', 'companyName', 'companyNumber', 'hmxCompanyNatureId', 'hmxCompanyTypeId'],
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

// The staff member is not among the collection's listed match fields, so the check goes through
// all partners. It runs when it is called, not on registration, and thus sees the present records.
registerUse('handler', '往来单位', (id) => partners.find().some(({ sysUserId }) => sysUserId === id))
registerUse('department', '往来单位', (id) => partners.find().some((partner) => partner.accountBookDeptId === id))

/**
 * The order is fixed: `openingDebts` pairs the ledgers with its amounts by position. With a
 * receivable of 100 and no payable, it gives 100 for the first ledger and 0 for the second.
 * Swapping the names would post debts on the wrong side.
 */
export const partnerLedgers: Ledger[] = ['receivable', 'payable']

/** The ledger entries for the opening receivable and payable of a partner. */
export const openingDebts = ({ id, beginReceivable = 0, beginPayable = 0 }: Partner & Stored): Entry[] =>
  [beginReceivable, beginPayable].map((amount, index) => ({
    ledger: partnerLedgers[index],
    subject: id,
    reason: 'bill',
    amount: toUnits(amount),
  }))

/**
 * Accepts an id that is missing or unknown. The lookup then gives undefined, which `text` turns
 * into a text.
 */
export const partnerName = (id: unknown) => text(partners.get(id)?.companyName)

/*
 * Builds the two partner settlements from one shared base, and each definition adds its own kind,
 * type dictionary and wording. The base decides when open bills are requested and which texts name
 * them. The payment definition also adds a hook that sets a field of the saved head, which the
 * collection definition leaves out.
 */
import { billKinds } from '@rules/bill/kinds'
import { billGroups, billTypes } from '@rules/bill/numbers'
import { isPrepayment, moneyOf } from '@rules/bill/settlement'
import { messages, sectionWords, type SettlementDefinition, type Way } from './definition'

/** The settlements with customers and with suppliers. */

const kindTexts = {
  xsckd: '销售应收款',
  xshhd: '销售退换货款',
  xsthd: '销售退货款',
  cgrkd: '采购应付款',
  cghhd: '采购退换货款',
  cgthd: '采购退货款',
  // An order or a plan has an open item only for its deposit.
  xsdd: '预收定金',
  cgdd: '预付定金',
  scjhd: '预收定金',
  fkjsd: '采购预付款',
  skjsd: '客户预付款',
  yskzj: '调账(应收款增加)',
  yskjs: '调账(应收款减少)',
  yfkzj: '调账(应付款增加)',
  yfkjs: '调账(应付款减少)',
}

export interface PartnerDefinition extends SettlementDefinition {
  way: Way
  /** The dictionary with its settlement types. */
  types: string
}

const withPartner = (way: Way, title: string, viewed: number[]) =>
  ({
    way,
    party: { title, companyType: 2, nameField: 'hmxCompanyId_dictText' },
    openBills: {
      request({ settlementTypeId, hmxCompanyId, sysUserId }) {
        // Returns no request until a partner is chosen. A prepayment gets none either, as it
        // settles no open bills.
        if (!hmxCompanyId || isPrepayment({ settlementTypeId })) return
        return ['querySettlementOrderInfo', { settlementTypeId, companyType: '2', hmxCompanyId, sysUserId }]
      },
      kindTexts,
      viewed,
    },
    prepaidHead: { hmxSettlementOrderInfoList: [] },
  }) satisfies Partial<PartnerDefinition>

export const collection: PartnerDefinition = {
  ...withPartner('收', '客户', billGroups.sales),
  kind: billKinds[billTypes.collection],
  types: 'collection_type',
  words: { ...sectionWords('收'), ...messages('收'), accounts: '帐户收款明细' },
}

export const payment: PartnerDefinition = {
  ...withPartner('付', '供应商', billGroups.purchases),
  kind: billKinds[billTypes.payment],
  types: 'payment_type',
  // A payment's head carries its money as a negative price: 400 paid is sent as -400. It replaces
  // the price that came with the loaded record.
  head: (bill) => ({ price: -moneyOf(bill) }),
  words: { ...sectionWords('付'), ...messages('付'), addButton: '添加账户', dialogAccount: '账户名称' },
}

/*
 * Builds the field tables of settlements, fees, transfers between accounts and invoices. Small
 * label maps are spread together into the head and foot, and `settlement`, `fees` and `invoice`
 * add the fields that their kinds of bill share. Where a bill has lines, `numbered` turns two
 * lists of columns into one record with running positions. The order in which labels are spread is
 * the order of printing, and a repeated field name keeps its first place but takes the last label.
 */
import { byProps, column, handler, keyed, notes, type ColumnEntry, type FieldTable, type Labels } from './fieldTable'

/** Numbers columns for a column layout. The user cannot change the `locked` ones there. */
const numbered = (free: ColumnEntry[], locked: ColumnEntry[]) =>
  byProps(
    [...free, ...locked].map((entry, index) => ({
      id: String(index + 1),
      ...entry,
      zidingyiName: '',
      zidingyiState: true,
      morenSort: index + 1,
      zidingyiSort: index + 1,
      noModify: index >= free.length,
    })),
  )

/**
 * Columns that are not printed by default; `morenState` is false, but the entries are still in the
 * table and can be chosen.
 */
const hidden = (labels: Labels) => Object.entries(labels).map(([props, name]) => column(props, name, false))

const partner = { hmxCompanyId_dictText: '往来单位' }
const carrier = { hmxExpressId_dictText: '物流公司' }
const charge = { serviceCharge: '手续费' }

/**
 * `way` only changes the wording, while the field names stay the same for both directions. Five
 * columns are free, so `thisPrice` at index 5 gets id '6' and is the one with `noModify` set.
 * `foot` goes between the discount and the notes, which is where the logistics bills put their
 * service charge.
 */
const settlement = (way: '收' | '付', date: string, head: Labels, foot: Labels = {}): FieldTable => ({
  billHead: keyed({ collectionTime: date, orderNumber: '单据编号', ...head, ...handler }),
  billBody: numbered(
    [
      column('type', '单据类型'),
      column('settlementOrderNumber', '单据编号'),
      column('allPrice', `应${way}金额`),
      ...hidden({ offPrice: '当前已结销', surplusPrice: '当前剩余金额' }),
    ],
    hidden({ thisPrice: `本次${way}款金额` }),
  ),
  billFoot: keyed({ discountPrice: '整单优惠', ...foot, ...notes }),
})

/**
 * These bills have no table of lines, hence the empty body. `payPrice` is the label of the field
 * of that name, since the wording differs between the two bills.
 */
const fees = (way: '收' | '付', payPrice: string): FieldTable => ({
  billHead: keyed({ payTime: `${way}款日期`, orderNumber: '单据编号', ...partner, ...handler }),
  billBody: {},
  billFoot: keyed({
    allPrice: '合计金额',
    payPrice,
    rebatePrice: '优惠金额',
    bankId_dictText: `${way}款账户`,
    ...notes,
  }),
})

/**
 * The caller passes the finished body, because the three kinds of invoice differ mainly there;
 * `{}` leaves the invoice without lines.
 */
const invoice = (head: Labels, billBody: FieldTable['billBody']): FieldTable => ({
  billHead: keyed({
    invoiceTime: '开票日期',
    invoiceNumber: '发票号码',
    ...head,
    invoiceType_dictText: '发票类型',
    invoiceWay_dictText: '开票方式',
  }),
  billBody,
  billFoot: keyed({ price: '不含税金额', taxAmount: '税额', priceTaxTotal: '价税合计' }),
})

const people = { hmxCompanyId_dictText: '供应商', ...handler }
/**
 * The same fields as in the invoice by goods, which puts the amount after `people` instead. Only
 * the position in print differs.
 */
const amountFirst = { invoicePrice: '开票金额', ...people }
const source = { orderTime: '单据日期', orderNumber: '单据编号' }
/**
 * Both users pass these at the end of the locked list. In the invoice by bill, two free columns
 * and `discountAfterPrice` come before them, so they get the ids '4' to '7'.
 */
const invoiced = [
  column('invoicedAmount', '已开票金额'),
  column('invoicableAmount', '可开票金额'),
  column('nowInvoiceAmount', '本次开票金额'),
  column('remark', '备注', false),
]

/**
 * The keys have to equal the names in `settlementTypes`, `moneyTypes` and `invoiceTypes`. They are
 * plain strings here, so the compiler does not notice a mismatch.
 */
export const moneyFields: Record<string, FieldTable> = {
  收款结算单: settlement('收', '收款日期', { ...partner, settlementTypeId_dictText: '收款类型' }),
  付款结算单: settlement('付', '付款日期', { ...partner, settlementTypeId_dictText: '付款类型' }),
  物流代收结算单: settlement('收', '结算日期', carrier, charge),
  物流代付结算单: settlement('付', '结算日期', carrier, charge),
  物流运费结算单: settlement('付', '结算日期', { ...carrier, settlementTypeId_dictText: '付款类型' }, charge),
  一般费用单: fees('付', '付出金额'),
  其他收入单: fees('收', '收入金额'),
  转账单: {
    billHead: keyed({ transferDate: '转账日期', orderNumber: '单据编号', outBankId_dictText: '转出账户', ...handler }),
    billBody: {},
    billFoot: keyed({ allPrice: '合计金额', outPrice: '转出金额', commissionPrice: '手续费', ...notes }),
  },
  发票信息按商品: invoice(
    { ...people, invoicePrice: '开票金额' },
    numbered(
      hidden({ ...source, goodsNumber: '商品编码', goodsName: '商品名称', goodsCode: '商品条码', goodsNorms: '规格' }),
      [
        ...hidden({ goodsUnit: '单位', numberShow: '数量', discountedUnitPrice: '折扣单价' }),
        ...hidden({ discountAmount: '折扣金额', taxRate: '税率%', taxAmount: '税额' }),
        ...invoiced,
      ],
    ),
  ),
  发票信息按单据: invoice(
    amountFirst,
    numbered(hidden(source), [column('discountAfterPrice', '折后金额', false), ...invoiced]),
  ),
  发票信息不标记明细: invoice(amountFirst, {}),
}

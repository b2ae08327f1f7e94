import type { Fields } from '@rules/print/cloudTemplate'
import * as names from '@rules/print/types'

/**
 * The data of a bill for printing, as its editor provides it. Fields have the names of the server, because templates
 * refer to those. Figures are plain numbers; the print code formats, sums and hides them. Further fields of the server
 * may be included, because a cloud template can refer to any field.
 */
interface Printed<Types extends readonly string[], Head, Line> {
  billId: string
  /** The name under which its print template is stored. */
  billType: Types[number]
  head: Head & { remark: string; postscript?: string; createName: string; createOrderDate: string } & Fields
  lines: (Line & { remark?: string } & Fields)[]
}

type Texts<Name extends string> = Record<Name, string>
type Figures<Name extends string> = Record<Name, number>
/** Fields that only some of the bill types in a group have. */
type Some<Of> = Partial<Of>

type Numbered = Texts<'orderNumber' | 'sysUserId_dictText'>

interface Goods extends Texts<'goodsName' | 'goodsNumber' | 'goodsCode' | 'norms' | 'unit'> {
  number: number
  /** For bills with two lists. 'out' marks the goods given in an exchange, used up in a disassembly, or picked. */
  side?: 'in' | 'out' | 'none'
}

type TradeLine = Goods &
  Figures<'salePrice' | 'discountRate' | 'discountUnitPrice' | 'taxRate' | 'taxUnitPrice' | 'allPrice'> & {
    isGive: boolean
  }

type TradeHead = Numbered &
  Texts<'hmxCompanyId' | 'hmxCompanyId_dictText' | 'bankName'> &
  Figures<'allPrice' | 'receivablePrice'> &
  Some<Texts<'orderTime' | 'outTime' | 'putTime' | 'hmxStorehouseId_dictText' | 'hmxOutStorehouseId_dictText'>> &
  Some<Figures<'purchaseOrderPrice' | 'depositPrice'>>

export type SalesBill = Printed<
  typeof names.salesTypes,
  TradeHead & Some<Figures<'orderDiscountPrice' | 'collectionPrice'>>,
  TradeLine
>

export type PurchaseBill = Printed<
  typeof names.purchaseTypes,
  TradeHead & Some<Figures<'rebatePrice' | 'payPrice'>>,
  TradeLine
>

/** `rules/print/fields` lists the head fields of each type. A stock count has its bill number in `serialNumber`. */
export type StockBill = Printed<
  [...typeof names.stockTypes, '拆装单'],
  Texts<'sysUserId_dictText'> & Some<Texts<'orderNumber' | 'serialNumber' | 'commitTime' | 'checkTime'>>,
  Goods & Some<Figures<'costPrice' | 'price' | 'goodsPrice' | 'salePrice' | 'allPrice'>>
>

export type CostAdjustmentBill = Printed<
  ['成本调整单'],
  Numbered & Texts<'commitTime' | 'hmxStorehouseId_dictText'> & Figures<'allPrice'>,
  Omit<Goods, 'number'> & Figures<'updateNumber' | 'newPrice' | 'trimPrice'>
>

export type BalanceBill = Printed<
  typeof names.balanceTypes,
  Texts<'billNumber' | 'commitTime' | 'sysUserId_dictText'> &
    Figures<'totalMoney'> &
    (Texts<'accountId_dictText'> | Texts<'companyId_dictText'>),
  (Texts<'changeTypeName'> & Figures<'changeMoney'>) | (Texts<'feeTypeName'> & Figures<'feeMoney'>)
>

/** The lines are the settled bills, `type` is the name of their kind. */
export type SettlementBill = Printed<
  typeof names.settlementTypes,
  Numbered &
    Texts<'collectionTime'> &
    Figures<'discountPrice'> &
    Some<Texts<'hmxCompanyId_dictText' | 'hmxExpressId_dictText' | 'settlementTypeId_dictText'>> &
    Some<Figures<'serviceCharge'>>,
  Texts<'type' | 'settlementOrderNumber'> & Figures<'allPrice' | 'offPrice' | 'surplusPrice' | 'thisPrice'>
> & { accounts: { bankName: string; price: number; remark?: string }[] }

export type FeeBill = Printed<
  ['一般费用单', '其他收入单'],
  Numbered &
    Texts<'payTime' | 'hmxCompanyId_dictText' | 'bankId_dictText'> &
    Figures<'allPrice' | 'payPrice' | 'rebatePrice'>,
  Texts<'costName'> & Figures<'price'>
>

export type TransferBill = Printed<
  ['转账单'],
  Numbered & Texts<'transferDate' | 'outBankId_dictText'> & Figures<'allPrice' | 'outPrice' | 'commissionPrice'>,
  Texts<'inBankId_dictText'> & Figures<'inPrice'>
>

/** `rules/print/fields` lists the columns of its lines. */
export type InvoiceBill = Printed<
  typeof names.invoiceTypes,
  Texts<'invoiceTime' | 'invoiceNumber' | 'invoiceType_dictText' | 'invoiceWay_dictText'> &
    Texts<'hmxCompanyId' | 'hmxCompanyId_dictText' | 'sysUserId_dictText'> &
    Figures<'invoicePrice' | 'price' | 'taxAmount' | 'priceTaxTotal'>,
  Figures<'invoicedAmount' | 'invoicableAmount' | 'nowInvoiceAmount'>
>

/** `rules/print/fields` lists the head fields of each type. */
export type PrintedProductionBill = Printed<
  typeof names.productionTypes,
  Texts<'orderNumber'>,
  Goods & Figures<'salePrice' | 'allPrice'>
>

export type PrintedBill =
  | SalesBill
  | PurchaseBill
  | StockBill
  | CostAdjustmentBill
  | BalanceBill
  | SettlementBill
  | FeeBill
  | TransferBill
  | InvoiceBill
  | PrintedProductionBill

/** Any printed bill, for code that reads fields by name. A value is a number, a text or the hidden figure (***). */
export interface PrintData {
  billId: string
  billType: string
  head: Fields
  lines: Fields[]
  accounts?: Fields[]
}

export const hasTwoLists = ({ billType }: PrintData) => names.among(names.twoListTypes, billType)

/** One of the two lists of a bill. Lines that are not marked as 'out' belong to 'in'. */
export const linesOf = ({ lines }: PrintData, side: 'in' | 'out') =>
  lines.filter((line) => (line.side === 'out') === (side === 'out'))

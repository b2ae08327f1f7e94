import type { Fields } from '@rules/print/cloudTemplate'
import * as names from '@rules/print/types'

/**
 * A bill as it is printed: all that an editor hands over. Templates name what they show by the server's names, so
 * these are the names here. Figures are plain numbers; printing formats, sums and hides them. A cloud template may
 * name any further field, so whatever else the server sent can come along.
 */
interface Printed<Types extends readonly string[], Head, Line> {
  billId: string
  /** The type of its template. */
  billType: Types[number]
  head: Head & { remark: string; postscript?: string; createName: string; createOrderDate: string } & Fields
  lines: (Line & { remark?: string } & Fields)[]
}

type Texts<Name extends string> = Record<Name, string>
type Figures<Name extends string> = Record<Name, number>
/** Those of a family that the kind of bill has. */
type Some<Of> = Partial<Of>

type Numbered = Texts<'orderNumber' | 'sysUserId_dictText'>

interface Goods extends Texts<'goodsName' | 'goodsNumber' | 'goodsCode' | 'norms' | 'unit'> {
  number: number
  /** Parts two lists: what an exchange takes and gives, a disassembly yields and uses, a picking makes and picks. */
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

/** The head fields of each kind stand in its field table; a count has its number as `serialNumber`. */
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

/** Its lines are the bills that it settles, `type` being the name of their kind. */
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

/** Its lines have the columns of its field table. */
export type InvoiceBill = Printed<
  typeof names.invoiceTypes,
  Texts<'invoiceTime' | 'invoiceNumber' | 'invoiceType_dictText' | 'invoiceWay_dictText'> &
    Texts<'hmxCompanyId' | 'hmxCompanyId_dictText' | 'sysUserId_dictText'> &
    Figures<'invoicePrice' | 'price' | 'taxAmount' | 'priceTaxTotal'>,
  Figures<'invoicedAmount' | 'invoicableAmount' | 'nowInvoiceAmount'>
>

/** The head fields of each kind stand in its field table. */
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

/** Any of them as receipts and documents read it: field by field, each a number, a text or hidden. */
export interface PrintData {
  billId: string
  billType: string
  head: Fields
  lines: Fields[]
  accounts?: Fields[]
}

export const hasTwoLists = ({ billType }: PrintData) => names.among(names.twoListTypes, billType)

/** Of two lists, the one that goes out or the other. */
export const linesOf = ({ lines }: PrintData, side: 'in' | 'out') =>
  lines.filter((line) => (line.side === 'out') === (side === 'out'))

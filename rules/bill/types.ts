import type { Formula, GoodsUnit, SerialNumber } from '../goods/types'
import type { ColorSizeRow } from '../goods/goodsLine'
import type { RebateLeft } from './rebates'

/**
 * The bill model that pages and server share, composed of parts such as `WithPartner` and `WithGoods`. Requests and
 * replies have other field names; phone and server each convert them.
 */

/**
 * Of these, the server stores 0, 5, 10 and 20. `fresh` is a bill on the phone that was never saved; `terminated` and
 * `completed` are shown for an audited order that has ended.
 */
export const billStatus = { fresh: 66, saved: 0, audited: 5, voided: 10, reversed: 20, terminated: 25, completed: 30 }

/** The status of a stocktaking bill that is locked for changes but not confirmed yet. */
export const preAudited = 1

/** Whether the goods of a line come into stock, go out of it, or are only ordered. */
export type Side = 'in' | 'out' | 'none'

/** Fields of a reply that the phone does not know. They are sent back when the bill is saved, but never copied. */
export interface Passthrough {
  passthrough?: Record<string, unknown>
}

/** The name, number, specification and unit that the partner uses for the goods. */
export interface PartnerGoods {
  outerGoodsName?: string
  outerGoodsNumber?: string
  outerGoodsSpecs?: string
  outerGoodsUnit?: string
}

/** How much of an order line is fulfilled, in the unit of the line. Computed by the server. */
export interface Progress {
  /** The quantity in audited bills that fulfil the line. */
  executed?: number
  /** The quantity that was still open when the order was terminated. */
  terminated?: number
}

export interface BillLine extends PartnerGoods, Progress, Passthrough {
  id: string
  side: Side
  goodsId: string
  goodsName: string
  goodsNumber: string
  goodsCode: string
  /** The nature of the goods: 1 goods, 2 service, 3 goods without cost. */
  goodsNatureId: string
  norms: string
  /** The quantity, in the unit of the line. */
  number: number
  unit: string
  unit_id: string
  /** The conversion factor of `unit`: how many basic units make one. */
  unitScale: number
  goodsManyNorms: GoodsUnit[]
  hmxStorehouseId: string
  /** The available stock in that warehouse, in basic units, when it was last loaded. */
  useNumber?: number
  baseUnit?: string
  baseUnit_dictText?: string
  /** The cost of one basic unit when the goods was added to the bill. */
  costPrice?: number

  salePrice: number
  discountRate: number
  discountUnitPrice: number
  taxRate: number
  taxUnitPrice: number
  taxPrice: number
  allPrice: number
  isGive: boolean
  remark: string
  /** The delivery date of an order line. */
  dueDate?: string

  /** Contains 1 if the goods has colours and sizes, 2 if it has serial numbers. */
  specialFunctionType: string
  attributeOrderInfoRequest: ColorSizeRow[]
  serialNumberList: SerialNumber[]
  /** Whether the serial numbers must still be entered. The server sets it on lines that it generated from an order. */
  awaitsSerials?: boolean

  formulaId: string
  formulaName: string
  /** The formula as readable text. */
  formula?: string
  /** The formulas that can be chosen for the goods. */
  formulaList?: Formula[]
  /** The id of the line in the source bill, such as an order, that this line fulfils. */
  callDocumentId: string
  callDocumentType: string
  /** What others have left of the rebate of that bill. Missing if it has none, or if this bill only copies it. */
  calledRebate?: RebateLeft
  /** By kind, the number of a bill that already has the called-in line. Only until the user has been asked. */
  calledIn?: Record<string, string | undefined>
  /** The number of the bill that has the line `callDocumentId`. */
  callDocumentId_dictText?: string
  /** The id of the line that was copied. The server takes the price from it if the user may not see prices. */
  copiedId?: string
  /** The id of the suggestion to buy from which the line was made. The server takes the price from it in the same way. */
  suggestionId?: string
  /** Whether a user has entered the price, on this line or on the last receipt from which it was proposed. */
  isPriceTyped?: boolean
  /** The production template from which the line was made. */
  templateId?: string
  /** Names a product for the materials that a template has added for it. */
  productKey?: string
  /**
   * On a material from a template: how much one piece of each product needs, in basic units. The material follows these
   * products until its own quantity is changed.
   */
  neededFor?: { productKey: string; pieces: number }[]
  /** Whether the user has confirmed a price below cost. */
  compulsory?: boolean
  /** On a stock count: since when the quantity has been counted. */
  countedTime?: string

  [extension: `extendField${number}`]: string | undefined
  [extension: `orderInfoExtendField${number}`]: string | undefined
  [result: `extendValue${number}`]: string | number | undefined
}

/** The part of a payment that goes through one account. */
export interface AccountShare extends Passthrough {
  bankId: string
  bankName: string
  price: number
}

export interface Logistics extends Passthrough {
  hmxExpressId: string
  expressNumber: string
  /** The freight, whether it is paid, and from which accounts. */
  expressPrice: number
  expressPayStatus: boolean
  accounts: AccountShare[]
  /** The amount that the carrier collects or pays on behalf of the business. */
  expressPayPrice: number
}

export interface ExtensionField {
  id?: string
  fieldName: string
  /** The input control: select, selectMultiple, input or datePicker. */
  fieldType: string
  /** The entered value; several choices are separated by commas. */
  fieldValue: string
  visibility?: boolean
  fieldOptionsFacade?: { option: string }[]
  fieldOptions?: string
  sort?: number
}

/** The fields that all bills have. */
export interface Bill extends Passthrough {
  id: string
  /** A unique key that the phone gives to a new bill, so that a request sent twice creates only one bill. */
  draft: string
  /** Counts the saves of a bill, so that nobody overwrites a newer version than the one that he has loaded. */
  revision: number
  orderNumber: string
  status: number
  date: string
  /** Whether the bill is entered later, with a date that the user chooses. */
  isSupplement: boolean
  sysUserId: string
  sysUserName: string
  extendFields: ExtensionField[]
  remark: string
  postscript: string
  attachments: string[]
  createName: string
  createOrderDate: string
}

export interface WithPartner {
  hmxCompanyId: string
  hmxCompanyName: string
}

export interface WithGoods<Line = BillLine> {
  /** The warehouse that the goods come into or go out of. */
  hmxStorehouseId: string
  /** The warehouse that goods leave, in a bill with which others come in. */
  hmxOutStorehouseId: string
  lines: Line[]
  /** The type of the bill from which lines were last taken over. */
  callType?: string
}

interface WithMoney {
  /** The amount paid with the bill; in an order, the deposit. Negative only in an exchange that pays money back. */
  paid: number
  /** The accounts that `paid` goes through. Their amounts add up to it, and have its sign. */
  accounts: AccountShare[]
}

export const execution = { open: 0, completed: 1, terminated: 2 }

/** Fields of orders and production plans, which other bills fulfil. */
export interface WithExecution {
  execution: number
  /** The delivery date. */
  dueDate: string
}

/** A purchase or sales bill, or an order. */
export interface TradeBill extends Bill, WithPartner, WithGoods, WithMoney, WithExecution {
  /** The discount in per cent for all lines. */
  discountRate: number
  rebate: number
  logistics: Logistics | null
}

/** Warnings that the user has confirmed, such as short stock or a price below cost. They hold for one command only. */
export interface Consent {
  compulsory?: boolean
  compulsoryCredit?: boolean
  negativeInventory?: boolean
  allowZeroCost?: boolean
  /** The client can ask its user. Questions beyond the common ones are only sent to such a client. */
  canAsk?: boolean
}

import type { Formula, GoodsUnit, SerialNumber } from '../goods/types'
import type { ColorSizeRow } from '../goods/goodsLine'

/** A bill as the pages and the server hold it, put together from what it has. Each side maps it to the wire on its own. */

export const billStatus = { fresh: 66, saved: 0, audited: 5, voided: 10, reversed: 20, terminated: 25, completed: 30 }

/** The status of a count that can no longer be changed, and is not yet confirmed. */
export const preAudited = 1

/** Goods come in, go out, or are only ordered. */
export type Side = 'in' | 'out' | 'none'

/** What a reply brought and the phone does not know. It goes back with the next save, and into no other bill. */
export interface Passthrough {
  passthrough?: Record<string, unknown>
}

/** What the partner calls the goods. */
export interface PartnerGoods {
  outerGoodsName?: string
  outerGoodsNumber?: string
  outerGoodsSpecs?: string
  outerGoodsUnit?: string
}

/** How far a line of an order has come, in the line's unit. The server works it out. */
export interface Progress {
  /** By the audited bills that call the line. */
  executed?: number
  /** What was open when the order was terminated. */
  terminated?: number
}

export interface BillLine extends PartnerGoods, Progress, Passthrough {
  id: string
  side: Side
  goodsId: string
  goodsName: string
  goodsNumber: string
  goodsCode: string
  /** 1 goods, 2 service, 3 goods without cost. */
  goodsNatureId: string
  norms: string
  /** In the line's unit. */
  number: number
  unit: string
  unit_id: string
  /** How many basic units the line's unit holds. */
  unitScale: number
  goodsManyNorms: GoodsUnit[]
  hmxStorehouseId: string
  /** The usable stock there in basic units, as last read. */
  useNumber?: number
  baseUnit?: string
  baseUnit_dictText?: string
  /** What one basic unit cost when the goods was taken into the bill. */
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
  /** When an ordered line is to be delivered. */
  dueDate?: string

  /** Holds 1 for colours and sizes, 2 for serial numbers. */
  specialFunctionType: string
  attributeOrderInfoRequest: ColorSizeRow[]
  serialNumberList: SerialNumber[]
  /** The server has written it from an order, and cannot know the numbers. No request can say so. */
  awaitsSerials?: boolean

  formulaId: string
  formulaName: string
  /** As the user reads it. */
  formula?: string
  /** The formulas of the goods. */
  formulaList?: Formula[]
  /** The line of another bill that this one carries out. */
  callDocumentId: string
  callDocumentType: string
  /** The line of which it is a copy. Who may not see the price leaves it to the server to take it from there. */
  copiedId?: string
  /** The user accepts a price below cost. */
  compulsory?: boolean

  [extension: `extendField${number}`]: string | undefined
  [extension: `orderInfoExtendField${number}`]: string | undefined
  [result: `extendValue${number}`]: string | number | undefined
}

/** A part of the money and the account that it goes through. */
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
  /** What the carrier collects or pays for the business. */
  expressPayPrice: number
}

export interface ExtensionField {
  id?: string
  fieldName: string
  /** select, selectMultiple, input or datePicker. */
  fieldType: string
  /** Several choices are joined by commas. */
  fieldValue: string
  visibility?: boolean
  fieldOptionsFacade?: { option: string }[]
  fieldOptions?: string
  sort?: number
}

/** What every bill has. */
export interface Bill extends Passthrough {
  id: string
  /** Given to a new bill on the phone: however often it is sent, it is written once. */
  draft: string
  /** Counts how often the bill was saved; who has read an older one may not overwrite it. */
  revision: number
  orderNumber: string
  status: number
  date: string
  /** Written afterwards, with a date of its own. */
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
  /** Where the goods come in, or go out from. */
  hmxStorehouseId: string
  /** Where goods go out from when others come in with the same bill. */
  hmxOutStorehouseId: string
  lines: Line[]
  /** The kind of the bill that was called in last. */
  callType?: string
}

interface WithMoney {
  /** Paid or collected with the bill; of an order, the deposit. Below 0 only where an exchange owes the other way. */
  paid: number
  /** They add up to what is paid, and have its sign. */
  accounts: AccountShare[]
}

export const execution = { open: 0, completed: 1, terminated: 2 }

/** An order or a plan, which other bills carry out. */
export interface WithExecution {
  execution: number
  /** When it is to be delivered. */
  dueDate: string
}

/** A bill that buys or sells goods, or orders them. */
export interface TradeBill extends Bill, WithPartner, WithGoods, WithMoney, WithExecution {
  /** In per cent, for every line. */
  discountRate: number
  rebate: number
  logistics: Logistics | null
}

/** What the user accepts for one command of one bill. */
export interface Consent {
  compulsory?: boolean
  compulsoryCredit?: boolean
  negativeInventory?: boolean
  allowZeroCost?: boolean
}

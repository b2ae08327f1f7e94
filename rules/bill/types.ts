import type { Formula, GoodsUnit, SerialNumber } from '../goods/types'
import type { ColorSizeRow } from '../goods/goodsLine'

/** A bill as the pages and the server hold it; `wire.ts` knows how each kind of bill names all this on its way. */

export const billStatus = { fresh: 66, saved: 0, audited: 5, voided: 10, reversed: 20, terminated: 25, completed: 30 }

/** Goods come in, go out, or are only ordered. */
export type Side = 'in' | 'out' | 'none'

/** What the partner calls the goods. */
export interface PartnerGoods {
  outerGoodsName?: string
  outerGoodsNumber?: string
  outerGoodsSpecs?: string
  outerGoodsUnit?: string
}

export interface BillLine extends PartnerGoods {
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
  useNumber: number
  baseUnit_dictText?: string

  salePrice: number
  discountRate: number
  discountUnitPrice: number
  taxRate: number
  taxUnitPrice: number
  taxPrice: number
  allPrice: number
  isGive: boolean
  remark: string

  /** Holds 1 for colours and sizes, 2 for serial numbers. */
  specialFunctionType: string
  attributeOrderInfoRequest: ColorSizeRow[]
  serialNumberList: SerialNumber[]

  formulaId: string
  formulaName: string
  /** As the user reads it. */
  formula?: string
  /** The formulas of the goods. */
  formulaList?: Formula[]
  /** The line of another bill that this one carries out. */
  callDocumentId: string
  callDocumentType: string
  /** The user accepts a price below cost. */
  compulsory?: boolean

  [extension: `extendField${number}`]: string | undefined
  [extension: `orderInfoExtendField${number}`]: string | undefined
  [result: `extendValue${number}`]: string | number | undefined
}

/** A part of the money and the account that it goes through. */
export interface AccountShare {
  bankId: string
  bankName: string
  price: number
}

export interface Logistics {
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

export interface Bill {
  id: string
  /** Given to a new bill on the phone: however often it is sent, it is written once. */
  draft: string
  /** Counts how often the bill was saved; who has read an older one may not overwrite it. */
  revision: number
  orderNumber: string
  status: number
  /** 1 carried out, 2 given up; for orders. */
  execution: number
  date: string
  /** When an order is to be delivered. */
  dueDate: string
  isSupplement: boolean
  hmxCompanyId: string
  hmxCompanyName: string
  /** Where the goods come in, or go out from. */
  hmxStorehouseId: string
  /** Where goods go out from when others come in with the same bill. */
  hmxOutStorehouseId: string
  sysUserId: string
  sysUserName: string
  /** In per cent, for every line. */
  discountRate: number
  rebate: number
  /** Paid or collected with the bill. */
  paid: number
  accounts: AccountShare[]
  logistics: Logistics | null
  lines: BillLine[]
  extendFields: ExtensionField[]
  remark: string
  postscript: string
  attachments: string[]
  createName: string
  createOrderDate: string
}

/** What the user accepts for one command of one bill. */
export interface Consent {
  compulsory?: boolean
  compulsoryCredit?: boolean
  negativeInventory?: boolean
  allowZeroCost?: boolean
}

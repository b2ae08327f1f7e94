import type { ColorSizeRow, UnitRow } from './goodsLine'

/** Types of goods, as pages and server exchange them. */

/** A number as the server sends it or as the user typed it. Costs hidden from the user are "******". */
export type Figure = number | string

export const unitPrices = ['retailPrice', 'presetPriceOne', 'presetPriceTwo', 'presetBidPrice'] as const
export type UnitPrice = (typeof unitPrices)[number]

/** A unit of a goods with its prices. The first one is the basic unit, with scale 1, in which stock is counted. */
export interface GoodsUnit extends UnitRow, Partial<Record<UnitPrice, Figure>> {
  goodsId?: string
  unitType: '基本单位' | '辅助单位'
  isDefault: '0' | '1'
  barCode?: string
  specs?: string
  /** Two discount rates, in per cent of the price. */
  discountRatioOne?: Figure
  discountRatioTwo?: Figure
}

/** Minimum and maximum stock of a goods. The first row is for all warehouses together, the others for one each. */
export interface StockWarning {
  id?: string
  hmxGoodsId?: string
  hmxStorehouseId: string
  hmxStorehouseName: string
  miniStock: Figure
  highStock: Figure
}

/** The opening stock of a goods in one warehouse, from before the first bill. */
export interface OpeningStock {
  id?: string
  goodsId?: string
  storehouseId: string
  storehouseId_dictText: string
  number: Figure
  unit?: string
  scale?: Figure
  /** The quantity in basic units. */
  zsNumber?: Figure
  costPrice: Figure
  stockPrice: Figure
}

interface StockFigures {
  /** The physical stock. */
  number: number
  /** The available stock: without the quantities that open bills reserve. */
  useNumber: number
  costPrice: Figure
}

/** Switches for the sections of the goods editor: prices, stock limits, opening stock. The server sends text. */
type Switch =
  | 'priceStatus'
  | 'multiPriceStatus'
  | 'stockWarningStatus'
  | 'multiStockWarningStatus'
  | 'stockStatus'
  | 'multiStockStatus'

export interface Goods extends Partial<StockFigures>, Partial<Record<Switch, boolean | 'true' | 'false'>> {
  /** Empty for a new goods that is not saved yet. */
  id: string
  goodsName: string
  goodsNumber?: string
  pinyinCode?: string
  productionAddress?: string
  /** The nature of the goods: 1 goods, 2 service or labour, 3 goods without cost. */
  goodsNatureId?: string
  hmxGoodsTypeId?: string
  costCalculation?: string
  /** 1 in use, 2 disabled. */
  disabledStatus?: string
  /** The addresses of the pictures, separated by commas. */
  goodsImg?: string
  /** The id of the basic unit; its name stands in `baseUnit_dictText`. */
  baseUnit?: string
  /** The name of the unit that a new bill line starts with. */
  defaultUnit?: string
  barCode?: string
  specs?: string
  retailPrice?: Figure
  goodsRemark?: string
  goodsManyNorms: GoodsUnit[]
  goodsWarnings?: StockWarning[]
  initialInventoryInfos?: OpeningStock[]
  /** The stock in the requested warehouse, or in all warehouses together. */
  goodsInventoryVos?: StockFigures[]

  /** Contains 1 if the goods has colours and sizes, 2 if it has serial numbers. */
  specialFunctionType?: string
  specialFunctionTypeColorSize?: boolean
  specialFunctionSerialNumber?: boolean
  /** 1 if the goods has colours and sizes, else 0. */
  specialFunction?: string
  specialFunctionColorId?: string
  specialFunctionColorStr?: string
  specialFunctionSizeId?: string
  specialFunctionSizeStr?: string
  colorSizeBrand?: string
  colorSizeMaterial?: string
  colorSizeWaveRange?: string
  colorSizeStandard?: string
  colorSizeSafety?: string
  colorSizeRank?: string
  colorSizeSeason?: string
  colorSizeStyle?: string
  colorSizeLaunchDate?: string
  /** 1 if the goods occurs in a bill. */
  doOrder?: string
  /** The id of the goods that was copied. The server takes purchase prices from it that the user may not see. */
  copiedId?: string

  [extension: `extendField${number}`]: string | undefined
  /** The label of the field whose name stands before `_dictText`. */
  [text: `${string}_dictText`]: string | undefined
}

/** A goods in the goods editor, where switches are real booleans and no list is missing. */
export type EditedGoods = Goods &
  Record<Switch, boolean> & { goodsWarnings: StockWarning[]; initialInventoryInfos: OpeningStock[] }

/** A goods with quantity and prices, as the goods picker returns it to a bill. */
export interface GoodsLine extends Goods {
  /** The quantity, in the unit of the line. */
  selectNumber: number
  hmxStorehouseId: string
  unit: string
  unit_id: string
  unitScale: Figure
  norms: string
  goodsCode: string
  salePrice: number
  /** The share of the price that remains, in per cent: 100 without a discount. */
  discountRate: number
  /** The tax rate in per cent. */
  taxRate: number
  discountUnitPrice: number
  taxUnitPrice: number
  taxPrice: number
  /** The amount of the line, tax included. */
  allPrice: number
  /** Whether the quantity is entered by colour and size. */
  specialColorSize: boolean
  attributeOrderInfoRequest?: ColorSizeRow[]
  serialNumberList?: SerialNumber[]
  /** Whether it costs the customer nothing. */
  isGive?: boolean
  /** Whether a user has entered the price, on this line or on the last receipt from which it was proposed. */
  isPriceTyped?: boolean
}

export interface SerialNumber {
  /** Missing on a serial number that is not in stock yet. */
  id?: string
  hmxSerialNumber1?: string
  hmxSerialNumber2?: string
  hmxSerialNumberRemark?: string
  goodsId?: string
  hmxStorehouseId?: string
  hmxAccountBookId?: string
  /** The number of the saved bill that reserves this serial number. */
  orderNumber?: string
}

/** A formula that computes an extension column of the bill lines of a goods. */
export interface Formula {
  id: number | string
  name?: string
  /** The formula as a JSON array of the keys that the user pressed. */
  formulaJson?: string
}

import { nameInList } from '@/features/goods/names'
import { asPrice, asUnitPrice } from '@/features/goods/pickedLine'
import type { Figure, GoodsLine, GoodsUnit, SerialNumber } from '@rules/goods/types'
import { getAttributeOrderInfoRequest, type ColorSizeRow, getBasicUnitId } from '@rules/goods/goodsLine'
import { accAdd, accAddMoreParam, accMul, delcommafy, formatFour, formatNumber } from '@/common/utils/numbers'
import { getUserInfoName } from '@/common/utils/session'
import { getTodayDate, formatHMS } from '@/common/utils/dateFormatter'
import { fixed, hiddenFigure, round } from '@rules/exact'
import { hasColorSize } from '@rules/goods/record'
import { priceInUnit } from '@rules/goods/units'

/** The opening stock bill (期初库存单): the stock of one warehouse when the account book is opened. */

export interface OpeningLine {
  id?: string
  goodsId: string
  goodsName: string
  goodsNumber: string
  goodsCode: string
  norms: string
  goodsTypeId?: string
  specialFunctionType: string
  goodsManyNorms: GoodsUnit[]
  basicUnit: string
  unitId: string
  unit: string
  /** How many basic units the line's unit holds. */
  scale: number
  number: number
  /** The quantity in basic units. */
  zsNumber: number
  /** The cost of one of the line's unit, and the amount. Asterisks if they are hidden from the user. */
  costPrice: Figure
  stockPrice: Figure
  assistUnit?: string
  assistScale?: number
  assistNumber?: number
  remark: string
  attributeOrderInfoRequest: ColorSizeRow[]
  serialNumberList: SerialNumber[]
}

export interface OpeningBill {
  id: string
  /** Changes with every save, also by others. */
  revision?: number
  orderNumber: string
  /** -1 until the bill is saved, then the status as in any other bill. */
  status: number
  putTime: string
  /** The bill is back-dated (补单). */
  isSupplement: boolean
  hmxStorehouseId: string
  hmxStorehouseId_dictText: string
  sysUserId: string
  remark: string
  postscript: string
  createName: string
  lines: OpeningLine[]
}

const inAssistUnit = ({ zsNumber, assistScale }: OpeningLine) =>
  assistScale ? round(zsNumber / assistScale, 2) : undefined

const isHidden = ({ costPrice }: Pick<OpeningLine, 'costPrice'>) => costPrice === hiddenFigure

/** Assigns changes and recomputes what follows from quantity, unit and cost. */
export function recount(line: OpeningLine, changes: Partial<OpeningLine> = {}): void {
  Object.assign(line, changes)
  line.stockPrice = isHidden(line) ? hiddenFigure : asPrice(accMul(line.costPrice, line.number))
  line.zsNumber = accMul(line.number, line.scale)
  line.assistNumber = inAssistUnit(line)
}

export const enterCost = (line: OpeningLine, typed: unknown) => recount(line, { costPrice: asUnitPrice(typed) })

/** The cost before rounding: if the amount was typed, computed from the amount. */
const exactCost = ({ costPrice, stockPrice, number }: OpeningLine) =>
  number && stockPrice !== asPrice(accMul(costPrice, number)) ? Number(stockPrice) / number : Number(costPrice)

/** Applies a typed amount and computes the cost from it. Without a quantity, the amount is ignored. */
export function enterAmount(line: OpeningLine, typed: unknown): void {
  if (!line.number) return recount(line)
  const stockPrice = asPrice(typed)
  Object.assign(line, { stockPrice, costPrice: asUnitPrice(stockPrice / line.number) })
}

const unitOf = (line: OpeningLine, id: string) => line.goodsManyNorms.find((row) => row.id === id)

/** Changes the unit. The number stays, and the cost is converted. */
export function changeUnit(line: OpeningLine, unitId: string): void {
  const row = unitOf(line, unitId)
  if (!row) return
  const scale = Number(row.scale)
  const costPrice = isHidden(line) ? hiddenFigure : priceInUnit(exactCost(line), line.scale, scale)
  recount(line, { unitId, unit: row.unit, scale, costPrice, norms: row.specs ?? '', goodsCode: row.barCode ?? '' })
}

/** Adds one of the scanned unit. If the line's unit does not divide it, the line changes to basic units. */
export function countScanned(line: OpeningLine, scanned?: GoodsUnit): void {
  const scannedScale = scanned ? Number(scanned.scale) : line.scale
  const zsNumber = accAdd(line.zsNumber, scannedScale)
  if (scannedScale % line.scale) changeUnit(line, getBasicUnitId(line.goodsManyNorms))
  recount(line, { number: round(zsNumber / line.scale, 4) })
}

export function changeAssistUnit(line: OpeningLine, assistUnit: string): void {
  const row = unitOf(line, assistUnit)
  Object.assign(line, { assistUnit, assistScale: row && Number(row.scale) })
  line.assistNumber = inAssistUnit(line)
}

export const setRemark = (line: OpeningLine, remark: string) => void (line.remark = remark)

/** Unless somebody has typed a cost, the server proposes one to users who may not see purchase prices. */
const isProposedByServer = ({ isPriceTyped, goodsManyNorms }: GoodsLine) =>
  !isPriceTyped && goodsManyNorms.some(({ presetBidPrice }) => presetBidPrice === hiddenFigure)

/** Creates a line from picked or scanned goods. */
export function openingLine(goods: GoodsLine): OpeningLine {
  const line = {
    goodsId: goods.id,
    goodsName: goods.goodsName,
    goodsNumber: goods.goodsNumber ?? '',
    goodsCode: goods.goodsCode,
    norms: goods.norms,
    goodsTypeId: goods.hmxGoodsTypeId,
    specialFunctionType: goods.specialFunctionType ?? '',
    goodsManyNorms: goods.goodsManyNorms,
    basicUnit: getBasicUnitId(goods.goodsManyNorms),
    unitId: goods.unit_id,
    unit: goods.unit,
    scale: Number(goods.unitScale) || 1,
    number: goods.selectNumber,
    arrivalNumber: 0,
    notArrivalNumber: formatFour(goods.selectNumber),
    zsNumber: 0,
    costPrice: isProposedByServer(goods) ? hiddenFigure : goods.salePrice,
    stockPrice: 0,
    remark: goods.goodsRemark ?? '',
    attributeOrderInfoRequest: goods.attributeOrderInfoRequest ?? [],
    serialNumberList: goods.serialNumberList ?? [],
  }
  recount(line)
  return line
}

export const newOpeningBill = (): OpeningBill => ({
  id: '',
  orderNumber: '',
  status: -1,
  putTime: getTodayDate(),
  isSupplement: false,
  hmxStorehouseId: '',
  hmxStorehouseId_dictText: '',
  sysUserId: '',
  remark: '',
  postscript: '',
  createName: getUserInfoName(),
  lines: [],
})

export const openingTotal = ({ lines }: OpeningBill): Figure =>
  lines.some(isHidden) ? hiddenFigure : accAddMoreParam(lines.map(({ stockPrice }) => stockPrice))

/** Returns a message if the bill cannot be saved. */
export function openingFault({ hmxStorehouseId, lines }: OpeningBill): string | undefined {
  if (!hmxStorehouseId) return '仓库不能为空，请选择！'
  const invalid = lines.find(({ number }) => !(number > 0))
  if (invalid) return `[${nameInList(invalid)}]数量不能为${invalid.number < 0 ? '负' : '0'}，请输入！`
  if (!lines.length) return '商品不能为空，请选择商品！'
}

type SentLine = Omit<OpeningLine, 'attributeOrderInfoRequest'> & {
  attributeGoodsResponse?: Parameters<typeof getAttributeOrderInfoRequest>[0]
}
export type SentBill = Omit<OpeningBill, 'lines' | 'isSupplement'> & {
  isReplacementOrder: number | string
  infoList?: SentLine[] | null
}

function readLine(line: SentLine): OpeningLine {
  const number = delcommafy(line.number)
  // If the reply lacks the scale of the unit, it is computed from the quantities.
  const scale = Number(line.scale) || delcommafy(line.zsNumber) / number || 1
  return {
    ...line,
    goodsManyNorms: line.goodsManyNorms ?? [],
    scale,
    number,
    zsNumber: accMul(number, scale),
    attributeOrderInfoRequest: getAttributeOrderInfoRequest(line.attributeGoodsResponse),
  }
}

/** Sets the units of the goods in a line that was loaded without them. */
export function takeUnits(line: OpeningLine, goodsManyNorms: GoodsUnit[]): void {
  const lineUnit = goodsManyNorms.find(({ unit }) => unit === line.unit)
  Object.assign(line, { goodsManyNorms }, lineUnit && { unitId: lineUnit.id, scale: Number(lineUnit.scale) })
}

export const readOpeningBill = ({ infoList, isReplacementOrder, ...head }: SentBill): OpeningBill => ({
  ...newOpeningBill(),
  ...head,
  isSupplement: Number(isReplacementOrder) === 0,
  lines: (infoList ?? []).map(readLine),
})

/**
 * Joins the lines that the user has typed with those that others have saved since the page has `read` the bill. What both
 * have changed stays as typed; `shared` names these goods with the quantities of the others.
 */
export function joinLines(read: OpeningLine[], typed: OpeningLine[], present: OpeningLine[]) {
  const before = new Map(read.map((line) => [line.id, JSON.stringify(line)]))
  const isAsRead = (line: OpeningLine) => JSON.stringify(line) === before.get(line.id)
  const now = new Map(present.map((line) => [line.id, line]))
  const added = present.filter(({ id }) => !before.has(id))

  const kept = typed.flatMap((line) => {
    // Others may have entered the same goods, also by deleting the line and choosing the goods again.
    const place = now.has(line.id) ? -1 : added.findIndex(({ goodsId }) => goodsId === line.goodsId)
    const theirs = place < 0 ? now.get(line.id) : added.splice(place, 1)[0]
    return isAsRead(line) ? (theirs ?? []) : { ...line, id: theirs?.id }
  })
  const lines = [...kept, ...added]
  const overruled = present.filter((line) => !isAsRead(line) && !lines.includes(line))
  return {
    lines,
    shared: overruled.map(({ goodsName, number, unit }) => `${goodsName} ${formatNumber(number)}${unit}`),
  }
}

/** A hidden cost is sent back as received, so that the server does not take it for 0. */
const writtenCost = (cost: unknown) => (cost === hiddenFigure ? cost : delcommafy(cost))

export function writtenOpeningBill(bill: OpeningBill, accountBookId: string) {
  const { lines, status, ...head } = bill
  const { id: mainId, hmxStorehouseId } = head
  return {
    ...head,
    putTime: mainId ? head.putTime : `${head.putTime} ${formatHMS()}`,
    createName: getUserInfoName(),
    billOrderStatus: String(status),
    isReplacementOrder: Number(!head.isSupplement),
    allPrice: fixed(openingTotal(bill), 2),
    summary: lines.map(({ goodsName, number, unit }) => `[${goodsName},${formatNumber(number)}${unit}]`).join(';'),
    // The server knows the units of the goods, and there can be a line for every goods of a shop.
    hmxInitialInventoryInfoList: lines.map((line) => ({
      ...line,
      goodsManyNorms: undefined,
      hmxStorehouseId,
      costPrice: writtenCost(line.costPrice),
      stockPrice: writtenCost(line.stockPrice),
      assistNumber: delcommafy(line.assistNumber),
      specialColorSize: hasColorSize(line),
      attributeOrderInfoRequest: line.attributeOrderInfoRequest.map((cell) => ({
        ...cell,
        orderType: '-1',
        mainId,
        price: delcommafy(line.costPrice),
        accountBookId,
        inStoreId: hmxStorehouseId,
        inNumber: cell.number,
      })),
    })),
  }
}

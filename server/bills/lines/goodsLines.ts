import type { BillLine, Side } from '@rules/bill/types'
import { accAddMoreParam, accMul } from '@rules/exact'
import { hasColorSize, hasSerialNumbers } from '@rules/goods/record'
import type { SerialNumber } from '@rules/goods/types'
import { seesCosts } from '../../access/books'
import { list, Refusal, text, type Call } from '../../core/api'
import { field, largestFigure, read, type Field } from '../../core/input'
import { memoize } from '../../core/memo'
import { usableCells } from '../../ledger/cells'
import { fromUnits } from '../../ledger/units'
import { findSerialInStock, serialWithId } from '../../ledger/serials'
import { costOf, usableStock } from '../../ledger/stock'
import { attributeName } from '../../records/attributes'
import { refuseChangedUnit } from '../../records/enteredUnits'
import { goods, goodsOfLine, units, type StoredGoods } from '../../records/goods'
import { isOwnWarehouse, warehouseName, warehouses } from '../../records/warehouses'
import { withDictText, masking, nestedRecord, type RequestRecord } from '../bill/head'
import type { MovingLine } from './moves'
import { bills, lineRowWithId, type LineColumns } from '../bill/store'

/** The fields that all goods lines share, apart from prices: reads, completes and converts them for replies. */

export type GoodsLine = MovingLine &
  Pick<
    BillLine,
    | 'goodsName'
    | 'goodsNumber'
    | 'goodsCode'
    | 'norms'
    | 'unit'
    | 'unit_id'
    | 'remark'
    | 'specialFunctionType'
    | 'callDocumentId'
    | 'callDocumentType'
    | 'awaitsSerials'
  > & {
    /** In a request: the pieces per unit when the user entered the line. */
    enteredScale?: number
  }

/** Five numbered optional fields, such as `extendField1` to `extendField5`. */
export const fiveFields = <T>(name: string, type: Field<T>) =>
  Object.fromEntries([1, 2, 3, 4, 5].map((number) => [name + number, field.optional(type)]))

const cellFields = { colorId: field.text('颜色'), sizeId: field.text('尺码'), number: field.figure('颜色尺码数量') }

const serialFields = {
  id: field.optional(field.text('序列号')),
  hmxSerialNumber1: field.text('序列号'),
  hmxSerialNumber2: field.text('序列号'),
  hmxSerialNumberRemark: field.text('序列号备注'),
}

const lineFields = {
  id: field.text('商品行'),
  goodsId: field.text('商品'),
  number: field.figure('数量', { places: 6 }),
  unit: field.text('单位'),
  hmxStorehouseId: field.id('仓库', warehouses),
  remark: field.text('商品备注'),
  callDocumentId: field.text('调用的单据'),
  callDocumentType: field.text('调用的单据类型'),
  ...fiveFields('extendField', field.text('商品扩展属性')),
  ...fiveFields('orderInfoExtendField', field.text('明细扩展属性')),
}

/** Reads the serial numbers of a line. Incoming ones are sent as text, outgoing ones as ids. */
function readSerials({ serialNumberList, serialNumberId }: RequestRecord, side: Side): SerialNumber[] {
  const entered = field.list('序列号', field.record('序列号', serialFields))(serialNumberList)
  if (side !== 'out') return entered.map((serial) => ({ ...serial, id: undefined }))
  const ids = field.list('序列号', field.text('序列号'))(serialNumberId)
  const withId = (id: string) => serialWithId(id) ?? entered.find((serial) => serial.id === id) ?? {}
  return ids.length ? ids.map((id) => read(serialFields, withId(id))) : entered
}

/** How many colour and size cells and serial numbers a bill may have. */
const maxDetails = 20_000

const countOf = (sent: unknown) => (Array.isArray(sent) ? sent : text(sent).split(',')).filter(Boolean).length
/** How many colour and size cells and serial numbers these lines have. */
export const countDetails = (lines: RequestRecord[]) =>
  lines.reduce(
    (sum, { attributeOrderInfoRequest, serialNumberList, serialNumberId }) =>
      sum + countOf(attributeOrderInfoRequest) + Math.max(countOf(serialNumberList), countOf(serialNumberId)),
    0,
  )

/**
 * Pages of trade send the ids of the chosen serial numbers, others the numbers. What they send besides can be of the numbers
 * that were chosen before, so for other pages the ids are left out here.
 */
export const withListedSerials = (sent: RequestRecord): RequestRecord =>
  countOf(sent.serialNumberList) ? { ...sent, serialNumberId: '' } : sent

export function refuseManyDetails(count: number, place = '一张单据'): void {
  if (count > maxDetails) throw new Refusal(`${place}的颜色尺码和序列号不能超过${maxDetails}项，请分成几张单据`)
}

/** A field with the goods lines of a bill, each of which `readLine` reads. */
export const linesField =
  <Line>(readLine: (sent: RequestRecord) => Line): Field<Line[]> =>
  (sent) => {
    const lines = field.list('商品', nestedRecord)(sent)
    refuseManyDetails(countDetails(lines))
    return lines.map(readLine)
  }

/** Reads a line. `withGoodsData` then fills in what belongs to its goods. */
export function readGoodsLine(sent: RequestRecord, side: Side): GoodsLine {
  const line = read(lineFields, sent)
  const cells = field.list('颜色尺码', field.record('颜色尺码', cellFields))(sent.attributeOrderInfoRequest)
  return {
    ...line,
    goodsName: field.text('商品')(sent.goodsName),
    goodsNumber: '',
    goodsCode: '',
    norms: '',
    goodsNatureId: '',
    specialFunctionType: '',
    side,
    unit_id: field.text('单位')(sent.unit_id || sent.unitId),
    unitScale: 1,
    enteredScale: field.figure('单位换算')(sent.unitScale ?? sent.scale) || undefined,
    attributeOrderInfoRequest: cells.map((cell) => ({ ...cell, goodsId: line.goodsId })),
    serialNumberList: readSerials(sent, side),
  }
}

function unitOf({ goodsName, goodsManyNorms }: StoredGoods, { unit_id, unit }: GoodsLine) {
  const found = goodsManyNorms.find(({ id }) => id === unit_id) ?? goodsManyNorms.find((row) => row.unit === unit)
  if (!found) throw new Refusal(`${goodsName}没有单位“${unit}”`)
  return found
}

function cellsOf(record: StoredGoods, { number, attributeOrderInfoRequest }: GoodsLine) {
  if (!hasColorSize(record)) return []
  const cells = attributeOrderInfoRequest.filter((cell) => Number(cell.number))
  const [colors, sizes] = [list(record.specialFunctionColorId), list(record.specialFunctionSizeId)]
  if (cells.some(({ colorId, sizeId }) => !colors.includes(colorId) || !sizes.includes(sizeId)))
    throw new Refusal(`${record.goodsName}没有所选的颜色或尺码`)
  // As on lines from an order text or from replenishment, which know only a quantity.
  if (number && !cells.length) throw new Refusal(`请点击${record.goodsName}的数量，选择颜色尺码`)
  if (accAddMoreParam(cells.map((cell) => cell.number)) !== number)
    throw new Refusal(`${record.goodsName}的颜色尺码数量与数量不一致`)
  return cells.map((cell) => ({ ...cell, goodsId: record.id }))
}

function serialsOf(record: StoredGoods, line: GoodsLine, pieces: number) {
  const { side, serialNumberList, awaitsSerials, number } = line
  if (side === 'none' || awaitsSerials) return []
  const serials = serialNumberList.filter(({ hmxSerialNumber1 }) => text(hmxSerialNumber1).trim())
  const isNumbered = hasSerialNumbers(record)
  if (serials.length !== (isNumbered ? pieces : 0)) {
    // The phone takes the count of the numbers as the quantity, whatever the unit.
    const advice = isNumbered && serials.length === number ? `，请将单位改为“${record.goodsManyNorms[0].unit}”` : ''
    throw new Refusal(`${record.goodsName}的序列号个数与数量不一致${advice}`)
  }
  return serials
}

/**
 * Fills in the names and the unit of the goods. `former` is the stored version of the line. If it has the same goods
 * and unit, the line keeps its number of pieces per unit, whatever the goods record says now.
 */
export function withGoodsData<Line extends GoodsLine>(line: Line, former?: GoodsLine): Line {
  const record = goodsOfLine(line)
  const unit = unitOf(record, line)
  const storedScale = former?.goodsId === record.id && former.unit_id === unit.id ? former.unitScale : undefined
  refuseChangedUnit(record, unit, { unit: line.unit, scale: line.enteredScale }, storedScale)
  const unitScale = storedScale ?? Number(unit.scale)
  const pieces = accMul(line.number, unitScale)
  if (pieces > largestFigure) throw new Refusal(`${record.goodsName}的数量过大！`)
  return {
    ...line,
    goodsId: record.id,
    goodsName: record.goodsName,
    goodsNumber: text(record.goodsNumber),
    goodsNatureId: text(record.goodsNatureId),
    specialFunctionType: text(record.specialFunctionType),
    unit_id: unit.id,
    unit: unit.unit,
    unitScale,
    enteredScale: undefined,
    goodsCode: text(unit.barCode),
    norms: text(unit.specs),
    attributeOrderInfoRequest: cellsOf(record, line),
    serialNumberList: serialsOf(record, line, pieces),
  }
}

/** Returns a function that finds the stored version of a line by its id. */
export function formerLines<Line extends { id: string }>(stored?: { lines: Line[] }) {
  const lines = new Map(stored?.lines.map((line) => [line.id, line]))
  return ({ id }: { id: string }) => lines.get(id)
}

export function checkGoodsLines(lines: GoodsLine[]): void {
  if (!lines.length) throw new Refusal('商品不能为空，请选择商品！')
  const empty = lines.findIndex(({ number }) => !(number > 0))
  if (empty >= 0) throw new Refusal(`第${empty + 1}个商品数量不能为0！`)
  if (lines.some((line) => !line.hmxStorehouseId)) throw new Refusal('请选择仓库！')
}

export const summaryOf = (lines: GoodsLine[]) =>
  lines.map((line) => `[${line.goodsName},${line.number}${line.unit}]`).join(';')

export const goodsLineColumns = (line: GoodsLine): LineColumns => ({
  id: line.id,
  side: line.side,
  goods: line.goodsId,
  storehouse: line.hmxStorehouseId,
  unit: line.unit_id,
  number: accMul(line.number, line.unitScale),
  source: line.callDocumentId,
})

/** The colours and sizes of a line with their usable stock, in the two formats that pages read. */
function cellsToReply(
  { id: line, goodsId, hmxStorehouseId, attributeOrderInfoRequest }: GoodsLine,
  usable: (...cell: Parameters<ReturnType<typeof usableCells>>) => number | undefined,
  nameOf: (id: string) => string,
) {
  const cells = attributeOrderInfoRequest.map(({ colorId, sizeId, number, openNumber }) => ({
    id: `${line}-${colorId}-${sizeId}`,
    goodsId,
    colorId,
    sizeId,
    sizeName: nameOf(sizeId),
    number,
    openNumber,
    useNumber: usable(goodsId, hmxStorehouseId, colorId, sizeId),
  }))
  const attributeList = [...new Set(cells.map(({ colorId }) => colorId))].map((colorId) => ({
    colorId,
    colorName: nameOf(colorId),
    sizeList: cells.filter((cell) => cell.colorId === colorId),
  }))
  return {
    attributeOrderInfoRequest: cells,
    attributeGoodsResponse: cells.length ? [{ id: goodsId, attributeList }] : [],
  }
}

/**
 * A serial number gets another id when it comes in again, such as by a receipt that is corrected and audited again. The
 * phone ticks the chosen numbers by their ids.
 */
function withPresentId(serial: SerialNumber, { goodsId, hmxStorehouseId }: GoodsLine): SerialNumber {
  if (!serial.id) return serial
  const present = findSerialInStock(goodsId, text(serial.hmxSerialNumber1))
  return present?.storehouse === hmxStorehouseId ? { ...serial, id: present.id } : serial
}

/**
 * Returns a function that converts a line for a reply, with the current names and units of its goods. The usable stock
 * includes what the bill itself has reserved. Stock and cost in a warehouse that the member may not use are left out:
 * he may view a bill that also concerns one of his own.
 */
export function goodsLineConverter(bill: string, { member }: Call) {
  const isOwn = isOwnWarehouse({ member })
  const isSeen = memoize((id) => !id || isOwn(id))
  const usable = memoize(usableStock(bill))
  const usableCell = memoize(usableCells(bill))
  const seenCells: Parameters<typeof cellsToReply>[1] = (...cell) =>
    isSeen(cell[1]) ? fromUnits(usableCell(...cell)) : undefined
  const nameOfAttribute = memoize((id) => attributeName(id))
  const nameOfWarehouse = memoize((id) => warehouseName(id))
  const nameOfUnit = memoize((id) => text(units.get(id)?.unitName))
  const recordOf = memoize((id) => goods.get(id) as StoredGoods)
  const orderNumberOf = memoize((id) => bills.head(id)?.orderNumber)
  const cost = masking(!seesCosts(member))
  return (line: GoodsLine) => {
    const { goodsId, hmxStorehouseId, serialNumberList } = line
    const { goodsName, goodsNumber, goodsImg, goodsManyNorms, defaultUnit, baseUnit = '' } = recordOf(goodsId)
    const unit = goodsManyNorms.find(({ id }) => id === line.unit_id)?.unit ?? line.unit
    const source = line.callDocumentId ? lineRowWithId(line.callDocumentId) : undefined
    const serials = serialNumberList.map((serial) => withPresentId(serial, line))
    const serialIds = serials.flatMap(({ id }) => id ?? [])
    return {
      ...line,
      serialNumberList: serials,
      side: undefined,
      goodsName,
      goodsNumber,
      goodsImg,
      goodsManyNorms,
      defaultUnit,
      unit,
      ...withDictText('goodsId', goodsId, goodsName),
      ...withDictText('baseUnit', baseUnit, nameOfUnit(baseUnit)),
      ...withDictText('hmxStorehouseId', hmxStorehouseId, nameOfWarehouse(hmxStorehouseId)),
      callDocumentId_dictText: source && orderNumberOf(source.bill),
      ...cellsToReply(line, seenCells, nameOfAttribute),
      serialNumberId: serialIds.length === serials.length ? serialIds.join() : '',
      useNumber: isSeen(hmxStorehouseId) ? fromUnits(usable(goodsId, hmxStorehouseId)) : undefined,
      costPrice: cost(isSeen(hmxStorehouseId) ? costOf(goodsId, hmxStorehouseId) : 0),
    }
  }
}

import { isDeepStrictEqual } from 'node:util'
import { nature } from '@rules/goods/choices'
import { refusalCodes } from '@rules/bill/numbers'
import { accAddMoreParam, accMul, round } from '@rules/exact'
import { hasColorSize, hasSerialNumbers } from '@rules/goods/record'
import type { GoodsUnit, SerialNumber } from '@rules/goods/types'
import { priceOfUnit } from '@rules/goods/units'
import { seesCosts, type Member } from '../access/books'
import { list, Refusal } from '../core/api'
import { collection, type Stored } from '../core/collection'
import { field, largestFigure, type Read } from '../core/input'
import { refuseChangedUnit } from './enteredUnits'
import type { StoredGoods } from './goods'
import { withNextRevision, type Master } from './masters'
import { toUnits } from '../ledger/units'
import type { Posting } from '../ledger/postings'
import { now } from '../core/time'
import { registerUnits } from './recordsInUse'
import { isOwnWarehouse, refuseForeignWarehouse } from './warehouses'

/**
 * The opening stock of an account book. Its lines are entered in one bill for each warehouse, or on the page of each
 * goods, which shows the same lines.
 */

interface OpeningBill extends Master {
  hmxStorehouseId: string
  putTime: string
  /** 0 for a back-dated bill. */
  isReplacementOrder: number
  remark: string
  postscript: string
}

/** The quantity of one colour and size. */
interface Cell {
  colorId: string
  sizeId: string
  number: number
}

export interface OpeningLine {
  hmxStorehouseId: string
  goodsId: string
  /** The quantity in the unit of the line. */
  number: number
  unitId: string
  unit: string
  scale: number
  costPrice: number
  stockPrice: number
  assistUnit: string
  remark: string
  cells: Cell[]
  serials: Required<Pick<SerialNumber, 'hmxSerialNumber1' | 'hmxSerialNumber2' | 'hmxSerialNumberRemark'>>[]
}

type Line = OpeningLine & Partial<Stored>

export const openingBills = collection<OpeningBill>('opening_bill', ['hmxStorehouseId'])
export const openingLines = collection<OpeningLine>('opening_line', ['hmxStorehouseId', 'goodsId'])

registerUnits('期初库存', (goodsId) => openingLines.find({ goodsId }).map(({ unitId }) => unitId))

/** The fields of a line that both the bill and the goods page send. */
export const openingFigures = {
  id: field.text('期初库存'),
  unit: field.text('单位'),
  number: field.figure('期初数量'),
  costPrice: field.figure('成本价'),
  stockPrice: field.figure('期初金额', { places: 2 }),
}

/** The ids are compared with those of the goods (`checkLine`), and not looked up: a bill can have very many cells. */
const cell = {
  colorId: field.text('颜色'),
  sizeId: field.text('尺码'),
  number: field.figure('数量'),
}
const serial = {
  hmxSerialNumber1: field.text('序列号1'),
  hmxSerialNumber2: field.text('序列号2'),
  hmxSerialNumberRemark: field.text('序列号备注'),
}

export const openingLineFields = {
  ...openingFigures,
  unitId: field.text('单位'),
  scale: field.optional(field.figure('换算比例')),
  assistUnit: field.text('辅助单位'),
  remark: field.text('备注'),
  attributeOrderInfoRequest: field.list('颜色尺码', field.record('颜色尺码', cell)),
  serialNumberList: field.list('序列号', field.record('序列号', serial)),
}

type Sent = Read<typeof openingLineFields>

/** The cost and the amount of a line. If they do not agree, the amount counts and the cost is computed from it. */
function costAndAmount({ number, costPrice, stockPrice }: Sent) {
  const fromCost = round(accMul(number, costPrice), 2)
  const amount = stockPrice || fromCost
  return { costPrice: amount === fromCost ? costPrice : round(amount / number, 4), stockPrice: amount }
}

/** The cost and the amount of a line whose sender may not see costs: the stored cost of a basic unit stays the same. */
function atStoredCost(stored: OpeningLine, number: number, scale: number) {
  const stockPrice = round((stored.stockPrice * number * scale) / (stored.number * stored.scale), 2)
  return { costPrice: round((stored.costPrice * scale) / stored.scale, 4), stockPrice }
}

function checkLine(goods: StoredGoods, { number, scale, stockPrice, cells, serials }: OpeningLine): void {
  const sumOfCells = accAddMoreParam(cells.map((cell) => cell.number))
  const [colors, sizes] = [goods.specialFunctionColorId, goods.specialFunctionSizeId].map(list)
  const checks: [wrong: boolean, message: string][] = [
    [goods.goodsNatureId === nature.service, '是服务，没有库存'],
    [!number, '数量不能为0，请输入！'],
    [number * scale > largestFigure || stockPrice > largestFigure, '的期初数量或金额过大'],
    [cells.some(({ colorId, sizeId }) => !colors.includes(colorId) || !sizes.includes(sizeId)), '没有这个颜色或尺码'],
    [hasColorSize(goods) && sumOfCells !== number, '的期初数量请在期初库存中按颜色尺码录入'],
    [hasSerialNumbers(goods) && serials.length !== number, '的期初数量请在期初库存中按序列号录入'],
  ]
  const fault = checks.find(([wrong]) => wrong)
  if (fault) throw new Refusal(`[${goods.goodsName}]${fault[1]}`)
}

/**
 * The cost that the page proposes, for a sender who may not see it: the preset purchase price. Without one it is missing, which is
 * asked about when the account book is opened.
 */
const proposedCost = ({ goodsManyNorms }: StoredGoods, unit: GoodsUnit): number =>
  priceOfUnit(goodsManyNorms, unit, 'presetBidPrice')

/** Reads a line that the page of a bill or of a goods has sent. `setsCosts` says whether the member may see costs. */
function readLine(goods: StoredGoods, hmxStorehouseId: string, sent: Sent, setsCosts: boolean): Line {
  const { goodsName, goodsManyNorms: units } = goods
  const unit =
    units.find(({ id }) => id === sent.unitId) ?? units.find((row) => row.unit === (sent.unit || units[0].unit))
  if (!unit) throw new Refusal(`[${goodsName}]没有单位“${sent.unit}”`)
  const { id, number, remark } = sent
  const scale = Number(unit.scale)
  const stored = openingLines.get(id)
  const storedScale = stored?.goodsId === goods.id && stored.unitId === unit.id ? stored.scale : undefined
  refuseChangedUnit(goods, unit, sent, storedScale)
  const proposed = setsCosts || sent.costPrice ? {} : { costPrice: proposedCost(goods, unit), stockPrice: 0 }
  const line = {
    id,
    hmxStorehouseId,
    goodsId: goods.id,
    number,
    unitId: unit.id,
    unit: unit.unit,
    scale,
    remark,
    ...(!setsCosts && stored?.goodsId === goods.id
      ? atStoredCost(stored, number, scale)
      : costAndAmount({ ...sent, ...proposed })),
    assistUnit: units.find((row) => row.id === sent.assistUnit)?.id ?? '',
    cells: hasColorSize(goods) ? sent.attributeOrderInfoRequest.filter((cell) => cell.number) : [],
    serials: hasSerialNumbers(goods) ? sent.serialNumberList.filter((serial) => serial.hmxSerialNumber1) : [],
  }
  checkLine(goods, line)
  return line
}

/** Refuses pieces that occur twice in the opening stock of a goods, by either number, all warehouses together. */
function refuseRepeatedSerials(goods: StoredGoods): void {
  const pieces = openingLines.find({ goodsId: goods.id }).flatMap(({ serials }) => serials)
  const secondNumbers = pieces.map(
    ({ hmxSerialNumber1: first, hmxSerialNumber2: second }) => second !== first && second,
  )
  const seen = new Set<string | false>(secondNumbers)
  const repeated = pieces
    .map((piece) => piece.hmxSerialNumber1)
    .filter((number) => seen.has(number) || !seen.add(number))
  if (!repeated.length) return
  const errors = repeated.map((number) => ({
    errorMessage: `商品[${goods.goodsName}]序列号1[${number}]在期初库存中重复`,
  }))
  throw new Refusal(JSON.stringify(errors), refusalCodes.serialsRepeated)
}

/** Replaces stored lines. Lines that remain keep their ids, and thus their order. */
function replace(before: (OpeningLine & Stored)[], after: Line[]): void {
  const [storedIds, remainingIds] = [before, after].map((lines) => new Set(lines.map(({ id }) => id)))
  for (const { id } of before) if (!remainingIds.has(id)) openingLines.remove({ id })
  for (const { id, ...line } of after) {
    if (id && storedIds.delete(id)) openingLines.change(id, line)
    else openingLines.add(line)
  }
}

/** Saves the opening stock bill of a warehouse with all its lines. */
export function saveOpeningBill(
  head: OpeningBill,
  lines: (Sent & { goods: StoredGoods })[],
  setsCosts: boolean,
  id?: string,
): string {
  const { hmxStorehouseId } = head
  if (!lines.length) throw new Refusal('商品不能为空，请选择商品！')
  if (openingBills.first({ hmxStorehouseId })?.id !== id) throw new Refusal('一个仓库只能有一个期初库存单')
  replace(
    openingLines.find({ hmxStorehouseId }),
    lines.map((line) => readLine(line.goods, hmxStorehouseId, line, setsCosts)),
  )
  const withSerials = lines.map(({ goods }) => goods).filter(hasSerialNumbers)
  new Map(withSerials.map((goods) => [goods.id, goods])).forEach(refuseRepeatedSerials)
  return (id ? openingBills.change(id, head) : openingBills.add(head)).id
}

/** The opening stock of a goods in the warehouses of a member. */
export function openingLinesOf(goodsId: string, member: Member) {
  const isOwn = isOwnWarehouse({ member })
  return openingLines.find({ goodsId }).filter(({ hmxStorehouseId }) => isOwn(hmxStorehouseId))
}

/** Saves the opening stock of a goods in a member's warehouses, and adds or deletes their bills as needed. */
export function saveOpeningOfGoods(
  goods: StoredGoods,
  rows: (Read<typeof openingFigures> & { storehouseId: string })[],
  member: Member,
): void {
  const before = openingLinesOf(goods.id, member)
  const after = rows.map((row) => {
    refuseForeignWarehouse({ member }, row.storehouseId)
    const stored = before.find(({ id }) => id === row.id)
    const { cells = [], serials = [], assistUnit = '', remark = '' } = stored ?? {}
    // The same request may have renamed the unit.
    const unitId = stored?.unit === row.unit ? stored.unitId : ''
    const details = { assistUnit, remark, attributeOrderInfoRequest: cells, serialNumberList: serials }
    const sent = { ...row, ...details, unitId, scale: undefined }
    return readLine(goods, row.storehouseId, sent, seesCosts(member))
  })
  replace(before, after)
  const head = { putTime: now(), isReplacementOrder: 1, remark: '', postscript: '' }
  for (const hmxStorehouseId of new Set([...before, ...after].map((line) => line.hmxStorehouseId))) {
    const bill = openingBills.first({ hmxStorehouseId })
    const hasLines = openingLines.first({ hmxStorehouseId })
    const [linesBefore, linesAfter] = [before, after].map((lines: Line[]) =>
      lines.filter((line) => line.hmxStorehouseId === hmxStorehouseId),
    )
    if (bill && !isDeepStrictEqual(linesBefore, linesAfter)) openingBills.change(bill.id, withNextRevision(bill, {}))
    if (hasLines && !bill) openingBills.add({ ...head, hmxStorehouseId })
    if (!hasLines && bill) openingBills.remove({ id: bill.id })
  }
}

/** The goods whose opening stock has no cost. */
export const openedWithoutCost = (): string[] => [
  ...new Set(openingLines.find().flatMap(({ goodsId, stockPrice }) => (stockPrice ? [] : goodsId))),
]

export const hasOpeningStock = (goodsId: string) => Boolean(openingLines.first({ goodsId }))
/** Whether a warehouse has an opening stock bill. */
export const holdsOpeningStock = (hmxStorehouseId: string) => Boolean(openingBills.first({ hmxStorehouseId }))

/** The opening stock in the form in which it is posted. */
export function openingStockFigures(): Pick<Posting, 'moves' | 'cells' | 'serials'> {
  const lines = openingLines.find()
  const goodsAndWarehouse = ({ goodsId, hmxStorehouseId }: OpeningLine) => ({
    goods: goodsId,
    storehouse: hmxStorehouseId,
  })
  return {
    moves: lines.map((line) => ({
      ...goodsAndWarehouse(line),
      line: line.id,
      number: toUnits(accMul(line.number, line.scale)),
      value: toUnits(line.stockPrice),
    })),
    cells: lines.flatMap((line) =>
      line.cells.map(({ colorId, sizeId, number }) => ({
        ...goodsAndWarehouse(line),
        line: line.id,
        color: colorId,
        size: sizeId,
        number: toUnits(accMul(number, line.scale)),
      })),
    ),
    serials: lines.flatMap((line) =>
      line.serials.map((serial) => ({
        ...goodsAndWarehouse(line),
        leaves: false,
        first: serial.hmxSerialNumber1,
        second: serial.hmxSerialNumber2,
        remark: serial.hmxSerialNumberRemark,
      })),
    ),
  }
}

export function discardOpeningStock(): void {
  openingLines.find().forEach(({ id }) => openingLines.remove({ id }))
  openingBills.find().forEach(({ id }) => openingBills.remove({ id }))
}

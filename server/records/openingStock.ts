import { accAdd, accAddMoreParam, accMul, round } from '@rules/exact'
import { hasColorSize, hasSerialNumbers } from '@rules/goods/record'
import type { SerialNumber } from '@rules/goods/types'
import { Refusal, text } from '../core/api'
import { collection, type Stored } from '../core/collection'
import type { KeptGoods } from './goods'
import { toUnits } from '../ledger/figures'
import type { Posting } from '../ledger/postings'
import { now } from '../core/time'

/**
 * What lies in the warehouses when an account book is opened. Each warehouse has a bill with its goods,
 * and each goods shows the same lines with its warehouses.
 */

export interface OpeningBill {
  hmxAccountBookId: string
  hmxStorehouseId: string
  putTime: string
  /** 0 for a back-dated bill. */
  isReplacementOrder: number
  remark: string
  postscript: string
}

interface Cell {
  colorId: string
  sizeId: string
  number: number
}

export interface OpeningLine {
  hmxStorehouseId: string
  goodsId: string
  /** In the line's unit. */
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

type Sent = Record<string, unknown>
type Line = OpeningLine & Partial<Stored>

export const openingBills = collection<OpeningBill>('opening_bill', ['hmxAccountBookId', 'hmxStorehouseId'])
export const openingLines = collection<OpeningLine>('opening_line', ['hmxStorehouseId', 'goodsId'])

const records = (value: unknown) => (Array.isArray(value) ? value : []) as Sent[]

function readCells(sent: unknown): Cell[] {
  const cells = records(sent).map((cell) => ({
    colorId: text(cell.colorId),
    sizeId: text(cell.sizeId),
    number: accAdd(cell.number, 0),
  }))
  return cells.filter(({ number }) => number > 0)
}

function readSerials(sent: unknown): OpeningLine['serials'] {
  const serials = records(sent).map((serial) => ({
    hmxSerialNumber1: text(serial.hmxSerialNumber1).trim(),
    hmxSerialNumber2: text(serial.hmxSerialNumber2).trim(),
    hmxSerialNumberRemark: text(serial.hmxSerialNumberRemark),
  }))
  return serials.filter(({ hmxSerialNumber1 }) => hmxSerialNumber1)
}

/** The amount is what the stock is worth; a cost that does not lead to it gives way. */
function worth(number: number, { costPrice, stockPrice }: Sent) {
  const cost = accAdd(costPrice, 0)
  const fromCost = round(accMul(number, cost), 2)
  const amount = round(stockPrice, 2) || fromCost
  return { costPrice: amount === fromCost ? cost : round(amount / number, 4), stockPrice: amount }
}

/** Reads a line of a bill or of a goods. */
function readLine(goods: KeptGoods, hmxStorehouseId: string, sent: Sent): Line {
  const { goodsName, goodsManyNorms: units } = goods
  const unit =
    units.find(({ id }) => id === sent.unitId) ?? units.find((row) => row.unit === (sent.unit || units[0].unit))
  if (!unit) throw new Refusal(`[${goodsName}]没有单位“${text(sent.unit)}”`)
  const number = accAdd(sent.number, 0)
  const line = {
    id: text(sent.id),
    hmxStorehouseId,
    goodsId: goods.id,
    number,
    unitId: unit.id,
    unit: unit.unit,
    scale: Number(unit.scale),
    ...worth(number, sent),
    assistUnit: text(sent.assistUnit),
    remark: text(sent.remark),
    cells: hasColorSize(goods) ? readCells(sent.attributeOrderInfoRequest) : [],
    serials: hasSerialNumbers(goods) ? readSerials(sent.serialNumberList) : [],
  }
  const counted = accAddMoreParam(line.cells.map((cell) => cell.number))
  const checks: [wrong: boolean, message: string][] = [
    [goods.goodsNatureId === '2', '是服务，没有库存'],
    [!(number > 0), '数量不能为0，请输入！'],
    [line.costPrice < 0, '成本价不能为负，请输入！'],
    [hasColorSize(goods) && counted !== number, '的期初数量请在期初库存中按颜色尺码录入'],
    [hasSerialNumbers(goods) && line.serials.length !== number, '的期初数量请在期初库存中按序列号录入'],
  ]
  const fault = checks.find(([wrong]) => wrong)
  if (fault) throw new Refusal(`[${goodsName}]${fault[1]}`)
  return line
}

/** A number stands for one piece, wherever it lies. */
function refuseRepeated(goods: KeptGoods): void {
  const numbers = openingLines
    .find({ goodsId: goods.id })
    .flatMap(({ serials }) => serials.map(({ hmxSerialNumber1 }) => hmxSerialNumber1))
  const known = new Set<string>()
  const repeated = numbers.filter((number) => known.has(number) || !known.add(number))
  if (!repeated.length) return
  const list = repeated.map((number) => ({
    errorMessage: `商品[${goods.goodsName}]序列号1[${number}]在期初库存中重复`,
  }))
  throw new Refusal(JSON.stringify(list), 721)
}

/** Puts the lines in the place of those that were there; a line that stays keeps its id and with it its place. */
function replace(before: (OpeningLine & Stored)[], after: Line[]): void {
  const [known, staying] = [before, after].map((lines) => new Set(lines.map(({ id }) => id)))
  for (const { id } of before) if (!staying.has(id)) openingLines.remove({ id })
  for (const { id, ...line } of after) {
    if (id && known.has(id)) openingLines.change(id, line)
    else openingLines.add(line)
  }
}

/** Writes the bill of a warehouse. */
export function saveOpeningBill(head: OpeningBill, lines: { goods: KeptGoods; sent: Sent }[], id?: string): string {
  const { hmxStorehouseId } = head
  if (!lines.length) throw new Refusal('商品不能为空，请选择商品！')
  if (openingBills.first({ hmxStorehouseId })?.id !== id) throw new Refusal('一个仓库只能有一个期初库存单')
  replace(
    openingLines.find({ hmxStorehouseId }),
    lines.map(({ goods, sent }) => readLine(goods, hmxStorehouseId, sent)),
  )
  const numbered = new Map(lines.filter(({ goods }) => hasSerialNumbers(goods)).map(({ goods }) => [goods.id, goods]))
  numbered.forEach(refuseRepeated)
  return (id ? openingBills.change(id, head) : openingBills.add(head)).id
}

/** Writes the lines of a goods; a warehouse has a bill as long as it has lines. */
export function saveOpeningOfGoods(goods: KeptGoods, rows: (Sent & { storehouseId: string })[]): void {
  const before = openingLines.find({ goodsId: goods.id })
  const after = rows
    .filter(({ number }) => accAdd(number, 0))
    .map((row) => {
      const { cells, serials, unit, unitId, ...known } = before.find(({ id }) => id === row.id) ?? {}
      return readLine(goods, row.storehouseId, {
        ...known,
        attributeOrderInfoRequest: cells,
        serialNumberList: serials,
        // The unit may have got another name with this very change of the goods.
        unitId: row.unit === unit ? unitId : undefined,
        ...row,
      })
    })
  replace(before, after)
  const { hmxAccountBookId } = goods
  const head = { hmxAccountBookId, putTime: now(), isReplacementOrder: 1, remark: '', postscript: '' }
  for (const hmxStorehouseId of new Set([...before, ...after].map((line) => line.hmxStorehouseId))) {
    const bill = openingBills.first({ hmxStorehouseId })
    const filled = openingLines.first({ hmxStorehouseId })
    if (filled && !bill) openingBills.add({ ...head, hmxStorehouseId })
    if (!filled && bill) openingBills.remove({ id: bill.id })
  }
}

export const hasOpeningStock = (goodsId: string) => Boolean(openingLines.first({ goodsId }))
export const holdsOpeningStock = (hmxStorehouseId: string) => Boolean(openingBills.first({ hmxStorehouseId }))

const linesOf = (hmxAccountBookId: string) =>
  openingBills.find({ hmxAccountBookId }).flatMap(({ hmxStorehouseId }) => openingLines.find({ hmxStorehouseId }))

export function openingStockFigures(hmxAccountBookId: string): Pick<Posting, 'moves' | 'cells' | 'serials'> {
  const lines = linesOf(hmxAccountBookId)
  const placeOf = ({ goodsId, hmxStorehouseId }: OpeningLine) => ({ goods: goodsId, storehouse: hmxStorehouseId })
  return {
    moves: lines.map((line) => ({
      ...placeOf(line),
      line: line.id,
      number: toUnits(accMul(line.number, line.scale)),
      value: toUnits(line.stockPrice),
    })),
    cells: lines.flatMap((line) =>
      line.cells.map(({ colorId, sizeId, number }) => ({
        ...placeOf(line),
        line: line.id,
        color: colorId,
        size: sizeId,
        number: toUnits(accMul(number, line.scale)),
      })),
    ),
    serials: lines.flatMap((line) =>
      line.serials.map((serial) => ({
        ...placeOf(line),
        leaves: false,
        first: serial.hmxSerialNumber1,
        second: serial.hmxSerialNumber2,
        remark: serial.hmxSerialNumberRemark,
      })),
    ),
  }
}

export function discardOpeningStock(hmxAccountBookId: string): void {
  linesOf(hmxAccountBookId).forEach(({ id }) => openingLines.remove({ id }))
  openingBills.remove({ hmxAccountBookId })
}

/*
 * Describes the disassembly bill to the general bill editor: how it is read, written, checked and
 * commanded. One `lines` array holds both goods lists, and the side of a line decides its list,
 * its warehouse and its code on the wire. `read` and `write` mirror each other, so a wire field
 * renamed in one must be renamed in the other. Within a line, `costPrice` is the cost of one
 * piece, while the sale price is for the unit of the line.
 */
import { chosen, firstChecks } from '@/features/bill/checks'
import type { BillDefinition, Command } from '@/features/bill/definition'
import { lineChanges } from '@/features/bill/lineChanges'
import { commandsByAction, commandsByCode } from '@/features/bill/statusCommands'
import { figure, withoutFields, readHead, records, text, writeHead, type Wire } from '@/features/bill/wire'
import { atCost, atPrice, unitCost } from '@/features/lines/linesAtCost'
import type { GoodsBill, LineList, StorehouseField } from '@/features/lines/definition'
import { readLine, summaryOf, writeGoodsLine, writeSerials } from '@/features/lines/wire'
import type { Params } from '@/platform/stack'
import { sumOfLines } from '@rules/bill/amounts'
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import { pricesInUnit } from '@rules/bill/lineQuantities'
import type { BillLine, Consent, Side } from '@rules/bill/types'
import { accMul } from '@rules/exact'
import { priceInUnit } from '@rules/goods/units'
import { consentFields, plainPrices } from './wire'

/** The disassembly bill, on which goods are taken apart or assembled: 拆前 goods go out, and 拆后 goods come in. */

const kind = billKinds[billTypes.disassembly]
const names = { status: 'billOrderStatus', date: 'commitTime' }
const listField = 'hmxDisAssemblyOrderInfoList'
const [before, after] = ['1', '2']

export const storehouseOf = (bill: GoodsBill, side: Side) =>
  side === 'in' ? bill.hmxStorehouseId : bill.hmxOutStorehouseId

const listOf = (side: Side, when: string, storehouse: StorehouseField, picker: Params): LineList => ({
  side,
  title: `${when}明细`,
  layout: `${kind.name}${when}明细`,
  storehouse,
  picker: (bill) => ({ from: side, sid: bill[storehouse], ...picker }),
  preventsAdding: (bill, method) => !bill[storehouse] && `请选择${when}仓库${method === 'picker' ? '！' : ''}`,
  inOneStorehouse: true,
  // The cost stays unrounded. Rounded to cents, many small pieces could be worth more than the goods they come from.
  complete(lines, goods) {
    // A price that was typed in the picker counts only for goods that come in. The others leave at their cost.
    const priceOf = ({ isPriceTyped, discountUnitPrice, costPrice = 0, unitScale }: BillLine) =>
      side === 'in' && isPriceTyped ? discountUnitPrice : priceInUnit(costPrice, 1, unitScale)
    // `goods` must run parallel to `lines`, because they are matched by index. `atPrice` is spread
    // after `atCost` so that its prices win. At a cost of 2 per piece, a line in boxes of 12 goes
    // out at 24.
    return lines.map((line, index) => ({ ...atCost(line, goods[index]), ...atPrice(priceOf(line), line) }))
  },
  inUnit: pricesInUnit,
})

export const disassemblyLists: LineList[] = [
  {
    ...listOf('out', '拆前', 'hmxOutStorehouseId', { accessType: 'out' }),
    serials: 'choose',
    limitedToStock: true,
    longRemarks: true,
  },
  { ...listOf('in', '拆后', 'hmxStorehouseId', { sertialType: 'add' }), serials: 'enter' },
]

function readBillLine(line: Wire): BillLine {
  // A scale of 0 or none becomes 1, because the next line divides by it.
  const unitScale = figure(line.scale ?? line.unitScale) || 1
  // `staticCostPrice` is already per piece and is taken as it is, even if it is 0. `costPrice`
  // belongs to the unit of the line: 24 for a box of 12 gives 2.
  const costPrice = line.staticCostPrice ?? figure(line.costPrice) / unitScale
  const salePrice = figure(line.salePrice ?? line.goodsPrice ?? line.price)
  return readLine(
    { ...line, ...plainPrices(salePrice), unitScale, costPrice },
    text(line.commitGoodsType) === after ? 'in' : 'out',
  )
}

function read(reply: Wire): GoodsBill {
  // `hmxRStorehouseId` is the warehouse for incoming goods and `hmxCStorehouseId` the one for
  // outgoing goods. `write` maps them back.
  const bill = {
    ...readHead(reply, names, reply.extendFields),
    hmxStorehouseId: text(reply.hmxRStorehouseId),
    hmxOutStorehouseId: text(reply.hmxCStorehouseId),
    lines: records(reply[listField]).map(readBillLine),
    passthrough: withoutFields(reply, listField),
  }
  // Runs after the bill is built, because `storehouseOf` needs both warehouses. A line that has a
  // warehouse of its own keeps it.
  bill.lines.forEach((line) => (line.hmxStorehouseId ||= storehouseOf(bill, line.side)))
  return bill
}

function writeLine(line: BillLine, bill: GoodsBill): Wire {
  // A side other than `in` is written as out, just as a code other than '2' is read as out.
  const [side, costPrice] = [line.side === 'in' ? 'in' : 'out', unitCost(line)] as const
  const billFields = { orderType: String(kind.type), mainId: bill.id, side }
  // Colours and sizes are sent with the unit cost as their price, and with the warehouse of the bill.
  const withCells = writeGoodsLine(
    { ...line, hmxStorehouseId: storehouseOf(bill, side), taxUnitPrice: costPrice },
    billFields,
  )
  return {
    ...writeGoodsLine(line, billFields),
    ...writeSerials(line),
    attributeOrderInfoRequest: withCells.attributeOrderInfoRequest,
    commitGoodsType: side === 'in' ? after : before,
    staticCostPrice: line.costPrice,
    costPrice,
    scale: line.unitScale,
    zsNumber: accMul(line.number, line.unitScale),
  }
}

/**
 * Keeps the order within a side and drops lines on neither side, so the totals, the summary and
 * the sent lines cover the same goods.
 */
const incomingFirst = ({ lines }: GoodsBill) =>
  ['in', 'out'].flatMap((side) => lines.filter((line) => line.side === side))

function write(bill: GoodsBill, consent: Consent, stored: () => GoodsBill): Wire {
  const lines = incomingFirst(bill)
  // The order matters: the passthrough of a stored bill replaces the defaults above it, and the
  // current values below replace the old ones in the passthrough. `stored` is called only for a
  // bill with an id; for a new one the last spread adds nothing.
  return {
    discountRate: 100,
    allPrice: 0,
    invoiceType: '0',
    buyOrderStatus: '0',
    ...bill.passthrough,
    ...writeHead(bill, names),
    ...consentFields(consent),
    hmxCStorehouseId: bill.hmxOutStorehouseId,
    hmxRStorehouseId: bill.hmxStorehouseId,
    InAllPrice: sumOfLines(lines, 'in'),
    OutAllPrice: sumOfLines(lines, 'out'),
    summary: summaryOf(lines),
    extendFields: bill.extendFields,
    [listField]: lines.map((line) => writeLine(line, bill)),
    ...(bill.id && lineChanges(lines, stored().lines, (line) => writeLine(line, bill))),
  }
}

/** The status commands. Their texts are those of purchase and sales bills, but each has an action of its own. */
function commands(): Record<string, Command> {
  const [texts, actions] = [commandsByCode(), commandsByAction({ flags: ['negativeInventory', 'allowZeroCost'] })]
  return {
    audit: { ...texts.audit, request: actions.audit.request, becomes: undefined },
    cancel: { ...texts.cancel, request: actions.cancel.request },
    reverse: { ...texts.reverse, request: actions.reverse.request },
  }
}

/**
 * The last check counts the different sides: lines that only go out give 1 and are refused, while
 * both sides together give 2.
 */
export const disassembly: BillDefinition<GoodsBill> = {
  kind,
  blank: () => ({ hmxStorehouseId: '', hmxOutStorehouseId: '', lines: [] }),
  read,
  write,
  requests: {
    read: 'queryById',
    edit: 'PUT',
    browse: ['queryPageList', { type: String(kind.type) }],
    postscript: ['editPostScript', 'orderId'],
  },
  checks: [
    ...firstChecks,
    chosen('hmxOutStorehouseId', '拆前仓库'),
    chosen('hmxStorehouseId', '拆后仓库'),
    ({ lines }) => new Set(lines.map(({ side }) => side)).size < 2 && '请选择拆前、拆后商品',
  ],
  commands: commands(),
}

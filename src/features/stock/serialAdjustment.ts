/*
 * Defines the bill that renumbers single pieces of goods, on top of the parts that costed stock
 * bills share. Picked goods become lines only if they have serial numbers and stock, and each line
 * then holds the old and the new numbers in fields of its own. The checks demand both first
 * numbers before a save. Requests and status commands differ from other stock bills, so they are
 * put together here.
 */
import { getUserInfoId } from '@/common/utils/session'
import { showTextTimeout } from '@/common/utils/toast'
import { chosen } from '@/features/bill/checks'
import type { Check } from '@/features/bill/definition'
import { commandsByAction, commandsByCode } from '@/features/bill/statusCommands'
import { figure, record, records, text, type Wire } from '@/features/bill/wire'
import { hasGoods } from '@/features/lines/checks'
import { atCost, readCostedLine } from '@/features/lines/linesAtCost'
import type { GoodsBill } from '@/features/lines/definition'
import { copyLine } from '@/features/lines/billLine'
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import type { BillLine } from '@rules/bill/types'
import { hasSerialNumbers } from '@rules/goods/record'
import type { GoodsLine, SerialNumber } from '@rules/goods/types'
import { mayWrite } from './checks'
import { atNewCost, writeAdjustedLine } from './costAdjustment'
import { goodsAtCost, type StockDefinition } from './stockBill'
import { noGoods, readStockHead, timeOf, writeStockHead, writeStorehouse } from './wire'

/** The serial number adjustment. Each line gives one piece of a goods another serial number. */

const oldNumbersOf = (serial?: SerialNumber) => ({
  serialNumberId: text(serial?.id),
  beforeSerialNumberOne: text(serial?.hmxSerialNumber1),
  beforeSerialNumberTwo: text(serial?.hmxSerialNumber2),
})

/**
 * Serves as the empty state of a line, as the source of its type and, through its keys, as the
 * list of number fields to read from a reply.
 */
const noNumbers = { ...oldNumbersOf(), afterSerialNumberOne: '', afterSerialNumberTwo: '' }

export type SerialAdjustmentLine = BillLine & typeof noNumbers

/** Names the piece that a line renames. It keeps its second number, unless the user enters another one. */
export function choosePiece(line: SerialAdjustmentLine, serial?: SerialNumber): SerialAdjustmentLine {
  // Has to be worked out before the assignment below, which overwrites the old second number. If
  // old and new are both 'B1', choosing a piece with 'B2' sets both to 'B2'; a new number 'X'
  // typed by the user stays. On a fresh line both are empty, so the new one is filled in.
  const keepsSecond = line.afterSerialNumberTwo === line.beforeSerialNumberTwo
  // Changes the given line in place and returns the same object. A `false` from `keepsSecond` adds
  // nothing.
  return Object.assign(
    line,
    oldNumbersOf(serial),
    keepsSecond && { afterSerialNumberTwo: text(serial?.hmxSerialNumber2) },
  )
}

interface SerialAdjustment extends GoodsBill {
  lines: SerialAdjustmentLine[]
}

const kind = billKinds[billTypes.serialAdjustment]
/**
 * These are the names for writing. Reading uses them too, but takes the status from `status`.
 */
const names = { date: 'adjustDate', status: 'billOrderStatus', creator: 'createBy' }

/**
 * Gives one line or none, so that the caller can flatten the results and refused goods drop out
 * with a message. The number comes from the goods record, not from the picked quantity.
 */
function adjustmentLines(picked: BillLine, goods: GoodsLine): SerialAdjustmentLine[] {
  const line = { ...atCost(picked, goods), number: figure(goods.number), serialNumberList: [] }
  // The list on `line` has just been emptied, so the piece comes from `picked`. If nothing was
  // picked there, the old numbers stay blank and `hasNumbers` refuses the save.
  if (hasSerialNumbers(line) && line.number > 0)
    return [choosePiece({ ...line, ...atNewCost(line, 0), ...noNumbers }, picked.serialNumberList[0])]
  showTextTimeout(
    `商品[${line.goodsName}]${hasSerialNumbers(line) ? '在指定的仓库中没有库存' : '没有序列号'}，不能调整序列号！`,
  )
  return []
}

const hasNumbers: Check<SerialAdjustment> = ({ lines }) => {
  // Finds the first incomplete line, where blanks alone count as empty. The message counts from 1,
  // so index 2 is reported as the third line, and a missing old number is reported before a
  // missing new one.
  const index = lines.findIndex((line) => !line.beforeSerialNumberOne.trim() || !line.afterSerialNumberOne.trim())
  if (index < 0) return false
  return lines[index].beforeSerialNumberOne.trim()
    ? `第${index + 1}个商品的调整后序列号1不能为空，请输入！`
    : `第${index + 1}个商品的调整前序列号1不能为空，请选择！`
}

function readAdjustmentLine(wireLine: Wire): SerialAdjustmentLine {
  const numbers = Object.fromEntries(Object.keys(noNumbers).map((field) => [field, text(wireLine[field])]))
  // The line goes through the general costed reader, so the adjustment's own names are first
  // mapped to `costPrice` and `number`. Without an `updateNumber` the line counts as one piece.
  const line = readCostedLine({ ...wireLine, costPrice: wireLine.oldPrice, number: wireLine.updateNumber ?? 1 }, 'none')
  // `numbers` is typed only as a map of strings, so `noNumbers` before it gives the compiler the
  // field names.
  return { ...line, ...atNewCost(line, 0), ...noNumbers, ...numbers }
}

/** A command with a request by code, but with the texts that other stock bills use. */
function commandNamed(name: 'audit' | 'cancel' | 'unaudit' | 'reverse') {
  const { request, becomes } = commandsByCode()[name]
  return { ...commandsByAction()[name], request, becomes }
}

export const serialAdjustment: StockDefinition<SerialAdjustment> = {
  kind,
  blank: noGoods,
  // A copy belongs to the current user and starts without old or new numbers, so its pieces must
  // be chosen again before it can be saved.
  copy: ({ lines }) => ({
    sysUserId: getUserInfoId() ?? '',
    lines: lines.map((line) => copyLine(line, false, noNumbers)),
  }),
  list: {
    ...goodsAtCost(kind, 'none', '调整仓库'),
    serials: undefined,
    inUnit: undefined,
    withoutQuantity: true,
    picker: ({ hmxStorehouseId }) => ({
      hmxOutStorehouseId: hmxStorehouseId,
      accessType: 'out',
      tiaozheng: true,
      onlySerialNumbers: 1,
    }),
    // Pairs lines and goods by index, so both lists must have the same order.
    complete: (lines, goods) => lines.flatMap((line, index) => adjustmentLines(line, goods[index])),
  },
  requests: {
    read: 'queryById',
    edit: 'PUT',
    postscript: ['addPostScript', 'orderId', 'saved'],
    browse: ['preOrNextOrder', ({ id }) => ({ serialNumberAdjustOrderId: id })],
  },
  words: { saveFirst: '请先保存单据！', copy: '', copied: '单据复制成功！' },
  checks: [chosen('hmxStorehouseId', '调整仓库'), hasGoods, hasNumbers, mayWrite],
  commands: {
    audit: commandNamed('audit'),
    cancel: { ...commandNamed('cancel'), refused: '作废失败！' },
    reverse: commandNamed('reverse'),
    unaudit: { ...commandNamed('unaudit'), question: undefined },
  },

  read(reply) {
    // The head may be wrapped in `orderPage` or be the reply itself, while the lines are looked up
    // only in `orderPage`.
    const head = record(reply.orderPage ?? reply)
    return {
      ...readStockHead(head, { ...names, status: 'status' }, reply.extendFields),
      lines: records(record(reply.orderPage).hmxSerialNumberAdjustOrderInfoList).map(readAdjustmentLine),
    }
  },
  // The `undefined` summary stands after the head so that it overrides one written there. The
  // creation time is sent only while the bill has no id, so a later save does not send it again.
  write: (bill, _consent, _stored, nameOf) => ({
    ...writeStockHead(bill, names),
    ...writeStorehouse(bill, nameOf),
    summary: undefined,
    billOrderType: '2',
    createUserId: getUserInfoId(),
    ...(!bill.id && { createOrderDate: timeOf(bill) }),
    hmxSerialNumberAdjustOrderInfoList: bill.lines.map((line) => writeAdjustedLine(line, bill)),
  }),
}

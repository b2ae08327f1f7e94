/*
 * Exchanges the serial numbers of pieces in stock without changing quantity or value. A line names
 * a stored serial by id or by its old number; compute looks it up and overwrites the old numbers
 * that were sent with the stored ones. Posting then books two serial moves for the line, the old
 * number out and the new one in. The serial is looked up again at posting, because its id may have
 * changed since the save.
 */
import { billTypes } from '@rules/bill/numbers'
import { Refusal, type Call } from '../../core/api'
import { field, read } from '../../core/input'
import { lastSerial, serialWithId, type SerialMove } from '../../ledger/serials'
import { browse, changeStatusByCode, load, postscript, save } from '../bill/actions'
import { defineFamily } from '../bill/family'
import { checkGoodsLines, goodsLineColumns, readGoodsLine, summaryOf, type GoodsLine } from '../lines/goodsLines'
import type { RequestRecord } from '../bill/head'
import * as stock from './stockBills'
import type { Head } from '../bill/store'

/** Serial number adjustment: gives pieces in stock another serial number. */

export const { serialAdjustment } = billTypes

const numberFields = {
  serialNumberId: field.text('序列号'),
  beforeSerialNumberOne: field.text('调整前序列号1'),
  beforeSerialNumberTwo: field.text('调整前序列号2'),
  afterSerialNumberOne: field.text('调整后序列号1'),
  afterSerialNumberTwo: field.text('调整后序列号2'),
}

type RenamingLine = GoodsLine & Record<keyof typeof numberFields, string>
export type SerialAdjustment = stock.StockBill<RenamingLine>

const names = { date: 'adjustDate', status: 'status', creator: 'createBy' }

const readLine = (sent: RequestRecord): RenamingLine => ({
  ...readGoodsLine(sent, 'none'),
  ...read(numberFields, sent),
})

/**
 * The stored serial number that the user has chosen for a line, if it belongs to the goods of the line. It has another
 * id if the bill that brought it was un-audited and audited again since.
 */
function chosenSerial({ serialNumberId, goodsId, beforeSerialNumberOne }: RenamingLine) {
  // The id is tried first, and the old number only if no serial has that id. The goods are
  // compared afterwards, so a serial of other goods counts as not chosen.
  const serial = serialWithId(serialNumberId) ?? lastSerial(goodsId, beforeSerialNumberOne)
  return serial?.goodsId === goodsId ? serial : undefined
}

/** Fills in the goods and the old serial numbers of a line, which always stands for one piece. */
function onePiece(line: RenamingLine): RenamingLine {
  // Without a matching serial the old numbers stay as they were sent, and an empty first one is
  // refused by checkSave. The quantity is set last, so it is 1 whatever the request said.
  const serial = chosenSerial(line)
  return {
    ...stock.withoutQuantity(stock.inBasicUnit(line)),
    ...(serial && { beforeSerialNumberOne: serial.hmxSerialNumber1, beforeSerialNumberTwo: serial.hmxSerialNumber2 }),
    number: 1,
  }
}

/**
 * Both moves share goods, warehouse and remark, so a remark on the old number is kept with the new
 * one. The old number is listed first as leaving.
 */
function serialMoves(line: RenamingLine): SerialMove[] {
  const remark = chosenSerial(line)?.hmxSerialNumberRemark ?? ''
  const piece = { line: line.id, goods: line.goodsId, storehouse: line.hmxStorehouseId, remark }
  return [
    { ...piece, leaves: true, first: line.beforeSerialNumberOne, second: line.beforeSerialNumberTwo },
    { ...piece, leaves: false, first: line.afterSerialNumberOne, second: line.afterSerialNumberTwo },
  ]
}

const headToReply = (head: Head<SerialAdjustment>, call: Call) => stock.stockHeadToReply(head, call, names)

export default defineFamily<SerialAdjustment>({
  kinds: [serialAdjustment],
  actions: () => ({
    'POST add': save,
    'PUT edit': save,
    'GET queryById': load,
    'GET changeStatus': changeStatusByCode,
    'GET preOrNextOrder': browse,
    'GET addPostScript': postscript,
  }),

  read: (data, kind) => ({
    bill: {
      ...stock.readStockHead(data, '调整仓库', names),
      lines: stock.readLines(data, { kind, list: 'hmxSerialNumberAdjustOrderInfoList' }, readLine),
    },
  }),
  compute: (bill) => ({ ...bill, lines: stock.allInWarehouse(bill.hmxStorehouseId, bill.lines).map(onePiece) }),
  // The bill moves no value, so its total column is 0.
  columns: ({ hmxStorehouseId, lines }) => ({
    storehouse: hmxStorehouseId,
    total: 0,
    summary: summaryOf(lines),
    lines: lines.map(goodsLineColumns),
  }),
  checkSave({ lines }) {
    checkGoodsLines(lines)
    // The second numbers may be empty. Messages count lines from 1, hence index + 1.
    lines.forEach(({ beforeSerialNumberOne, afterSerialNumberOne }, index) => {
      if (!beforeSerialNumberOne) throw new Refusal(`第${index + 1}个商品的调整前序列号1不能为空，请选择！`)
      if (!afterSerialNumberOne) throw new Refusal(`第${index + 1}个商品的调整后序列号1不能为空，请输入！`)
    })
  },
  // Only serial moves are posted, no stock movements: two pieces in stock remain two after a
  // renaming.
  posting: ({ lines }) => ({ serials: lines.flatMap(serialMoves) }),

  headToReply,
  toReply(bill, call) {
    const lineToReply = stock.stockLineConverter(bill.id, call)
    const lines = bill.lines.map((line) => ({ ...lineToReply(line), serialNumberId: line.serialNumberId }))
    return {
      orderPage: { ...headToReply(bill, call), hmxSerialNumberAdjustOrderInfoList: lines },
      extendFields: bill.extendFields,
    }
  },
})

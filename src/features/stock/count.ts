import { getTime } from '@/common/utils/dateFormatter'
import { chosen } from '@/features/bill/checks'
import type { Command } from '@/features/bill/definition'
import { lineChanges } from '@/features/bill/lineChanges'
import { commandsByAction, consentFlags, confirmation } from '@/features/bill/statusCommands'
import { figure, records, text, withoutFields, yesIsOne, type Wire } from '@/features/bill/wire'
import { hasGoods } from '@/features/lines/checks'
import { readCostedLine, writeCostedLine } from '@/features/lines/linesAtCost'
import type { GoodsBill } from '@/features/lines/definition'
import { copyLine } from '@/features/lines/billLine'
import { writeSerials } from '@/features/lines/wire'
import { billKinds } from '@rules/bill/kinds'
import { billTypes, commandCodes } from '@rules/bill/numbers'
import { billStatus, preAudited, type BillLine } from '@rules/bill/types'
import { accAdd, accAddMoreParam, accMul, accSubMoreParam } from '@rules/exact'
import { hasColorSize, hasSerialNumbers } from '@rules/goods/record'
import { mayWrite } from './checks'
import { costedPrintData } from './printData'
import { goodsAtCost, quantitiesFrom, stockRequests, type StockDefinition } from './stockBill'
import { cellBillFields, noGoods, readStockHead, stockNames, writeStockHead, writeStorehouse } from './wire'

/** The stock count (盘点单). Each line has the counted quantity and the book stock. */

export interface CountedLine extends BillLine {
  /** The book stock of the goods, in basic units. */
  preNumber?: number
  /** The same by colour and size or by both serial numbers of a piece, on two lines, if the goods has these. */
  preDetails?: Record<string, number>
  /** Set by the pre-audit: the difference in the line's unit, and its value. */
  plusOrMinusNumber?: number
  plusOrMinusPrice?: number
  /** What is missing, in the line's unit. With serial numbers, colours and sizes, others can be surplus. */
  missingNumber?: number
}

export interface Count extends GoodsBill {
  lines: CountedLine[]
  /** The loss and overflow bills that were generated from the count. */
  plusOrMinusList: { id: string; billOrderType: string }[]
}

/** A status that only the page knows: pre-audited, and the loss and overflow bills exist or are not needed. */
export const generated = 3

/** The status of a line on the wire. 0 means that the count equals the books. */
const lineStatus = { missing: 1, surplus: 2 }

/** Missing goods and surplus ones. With serial numbers, colours and sizes, a goods can have both. */
export interface Difference {
  missing: number
  surplus: number
}

/** What the pre-audit has found, in the unit of the line. */
export const differenceOf = ({ plusOrMinusNumber = 0, missingNumber }: CountedLine): Difference => {
  const missing = missingNumber ?? Math.max(-plusOrMinusNumber, 0)
  return { missing, surplus: accAdd(plusOrMinusNumber, missing) }
}

/** The counted pieces, by colour and size or by serial number if the books have them so. */
function piecesOf(line: CountedLine): [detail: string, number: number][] {
  const { number, unitScale, preDetails, attributeOrderInfoRequest, serialNumberList } = line
  if (!preDetails) return [['', accMul(number, unitScale)]]
  if (hasColorSize(line))
    return attributeOrderInfoRequest.map((cell) => [`${cell.colorId}/${cell.sizeId}`, accMul(cell.number, unitScale)])
  const pieces = new Map(Object.keys(preDetails).flatMap((piece) => piece.split('\n').map((number) => [number, piece])))
  return serialNumberList.map(({ hmxSerialNumber1 = '' }) => [pieces.get(hmxSerialNumber1) ?? hmxSerialNumber1, 1])
}

/** Returns a function that compares a line with the book stock, in pieces. All lines of the same goods are added up. */
export function compareWithBooks(lines: CountedLine[]) {
  const counted = new Map<string, Map<string, number>>()
  for (const line of lines) {
    const pieces = counted.get(line.goodsId) ?? new Map<string, number>()
    counted.set(line.goodsId, pieces)
    for (const [detail, number] of piecesOf(line)) pieces.set(detail, accAdd(pieces.get(detail), number))
  }
  return ({ goodsId, preNumber = 0, preDetails = { '': preNumber } }: CountedLine): Difference => {
    const pieces = counted.get(goodsId) ?? new Map<string, number>()
    const details = [...new Set([...pieces.keys(), ...Object.keys(preDetails)])]
    const above = details.map((detail) => accSubMoreParam([pieces.get(detail), preDetails[detail]]))
    return {
      missing: accAddMoreParam(above.map((number) => Math.max(-number, 0))),
      surplus: accAddMoreParam(above.map((number) => Math.max(number, 0))),
    }
  }
}

const kind = billKinds[billTypes.count]
const names = { ...stockNames, date: 'checkTime', number: 'serialNumber' }

/** The pre-audit. Its success message is empty, because `CountSteps` shows a dialog. */
export const preAudit: Command<Count> = {
  code: preAudited,
  name: '预审核',
  right: 'YuShen',
  successMessage: '',
  request: (consent) => ['preAudit', { billOrderStatus: billStatus.saved, ...consentFlags(consent) }],
}

const afterPreAudit = (code: number, name: string, right: Command['right'], action: string): Command<Count> => ({
  code,
  name,
  right,
  successMessage: '',
  request: (consent) => [action, { billOrderStatus: preAudited, ...consentFlags(consent, ['negativeInventory']) }],
})

export const generate = afterPreAudit(generated, '生成损溢单', 'SunYiDan', 'buildPlusOrMinus')
export const confirm = afterPreAudit(commandCodes.audit, '最终确认', 'FinalConfirm', 'audit')

const optionalFigure = (value: unknown) => (value == null ? undefined : figure(value))

const readCountedLine = (wireLine: Wire): CountedLine => ({
  ...readCostedLine(wireLine, 'in'),
  preNumber: figure(wireLine.preNumber),
  plusOrMinusNumber: optionalFigure(wireLine.plusOrMinusNumber),
  plusOrMinusPrice: optionalFigure(wireLine.plusOrMinusPrice),
  missingNumber: optionalFigure(wireLine.missingNumber),
  countedTime: text(wireLine.countedTime),
})

function read(reply: Wire): Count {
  const head = readStockHead(reply, names)
  const lines = records(reply.orderInfoList).map(readCountedLine)
  const plusOrMinusList = records<Count['plusOrMinusList'][number]>(reply.plusOrMinusList)
  const isRight = ({ plusOrMinusNumber, missingNumber }: CountedLine) => plusOrMinusNumber === 0 && !missingNumber
  const isSettled = plusOrMinusList.length > 0 || lines.every(isRight)
  return {
    ...head,
    lines,
    plusOrMinusList,
    date: text(reply.checkTime),
    status: head.status === preAudited && isSettled ? generated : head.status,
    passthrough: { ...head.passthrough, profitStatus: reply.profitStatus },
  }
}

const noDifference = { plusOrMinusNumber: undefined, plusOrMinusPrice: undefined, missingNumber: undefined }

export const count: StockDefinition<Count> = {
  kind,
  blank: () => ({ ...noGoods(), date: getTime(), plusOrMinusList: [] }),
  copy: ({ lines }) => ({
    date: getTime(),
    plusOrMinusList: [],
    lines: lines.map((line) => copyLine(line, true, noDifference)),
  }),
  list: {
    ...goodsAtCost(kind, 'in', '盘点仓库'),
    isCounted: true,
    // A full box and three pieces are scanned as they lie there.
    oneLinePerGoods: 'picked',
    quantities: quantitiesFrom(0),
    allowsZero: true,
    longRemarks: true,
  },
  requests: stockRequests('queryById', 'getByPage'),
  words: { copy: '确定要复制当前的单据吗？' },
  checks: [chosen('hmxStorehouseId', '盘点仓库'), hasGoods, mayWrite],
  commands: {
    audit: { ...preAudit, question: confirmation('确定要预审核当前的单据吗？') },
    cancel: { ...commandsByAction().cancel, question: confirmation('确定要作废当前的单据吗？') },
  },
  read,

  write(bill, consent, stored, nameOf) {
    const comparedWithBooks = compareWithBooks(bill.lines)
    // A count can have thousands of lines, so they carry neither the units of their goods nor what was loaded.
    const write = (line: CountedLine): Wire => {
      const { missing, surplus } = comparedWithBooks(line)
      return {
        ...withoutFields(writeCostedLine(line, cellBillFields(kind.type, bill, 'out')), 'goodsManyNorms', 'preDetails'),
        ...writeSerials(line),
        sumNumber: accAddMoreParam([line.preNumber, surplus, -missing]),
        status: missing ? lineStatus.missing : surplus && lineStatus.surplus,
        ...(hasSerialNumbers(line) && { serialNumberJson: JSON.stringify(line.serialNumberList) }),
      }
    }
    const loaded = bill.id ? stored().lines : []
    return {
      ...writeStockHead(bill, names),
      ...writeStorehouse(bill, nameOf),
      plusOrMinusList: bill.plusOrMinusList,
      profitStatus: text(bill.passthrough?.profitStatus),
      orderInfoList: loaded.map(({ id, goodsId, number }) => ({ id, goodsId, number })),
      ...(bill.id && lineChanges(bill.lines, loaded, write)),
      negativeInventory: yesIsOne(consent.negativeInventory),
      hmxCheckOrderInfoList: bill.lines.map(write),
    }
  },

  printData(bill, nameOf) {
    const printed = costedPrintData(bill, nameOf)
    return {
      ...printed,
      billType: '盘点单',
      head: { ...printed.head, serialNumber: bill.orderNumber, checkTime: bill.date },
    }
  },
}

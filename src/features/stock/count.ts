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
import { accAdd, accMul } from '@rules/exact'
import { hasSerialNumbers } from '@rules/goods/record'
import { mayWrite } from './checks'
import { costedPrintData } from './printData'
import { goodsAtCost, quantitiesFrom, stockRequests, type StockDefinition } from './stockBill'
import { cellBillFields, noGoods, readStockHead, stockNames, writeStockHead, writeStorehouse } from './wire'

/** The stock count (盘点单). Each line has the counted quantity and the book stock. */

export interface CountedLine extends BillLine {
  /** The book stock of the goods, in basic units. */
  preNumber?: number
  /** Set by the pre-audit: the difference in the line's unit, and its value. */
  plusOrMinusNumber?: number
  plusOrMinusPrice?: number
}

export interface Count extends GoodsBill {
  lines: CountedLine[]
  /** The loss and overflow bills that were generated from the count. */
  plusOrMinusList: { id: string; billOrderType: string }[]
}

/** A status that only the page knows: pre-audited, and the loss and overflow bills exist or are not needed. */
export const generated = 3

export const outcomes = { equal: 0, missing: 1, surplus: 2 }

/** Returns a function that compares a line with the book stock. All lines of the same goods are added up. */
export function compareWithBooks(lines: CountedLine[]) {
  const sums = new Map<string, number>()
  for (const { goodsId, number, unitScale } of lines)
    sums.set(goodsId, accAdd(sums.get(goodsId), accMul(number, unitScale)))
  return ({ goodsId, preNumber = 0 }: CountedLine) => {
    const sumNumber = sums.get(goodsId) ?? 0
    const differing = sumNumber > preNumber ? outcomes.surplus : outcomes.missing
    return { sumNumber, status: sumNumber === preNumber ? outcomes.equal : differing }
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
})

function read(reply: Wire): Count {
  const head = readStockHead(reply, names)
  const lines = records(reply.orderInfoList).map(readCountedLine)
  const plusOrMinusList = records<Count['plusOrMinusList'][number]>(reply.plusOrMinusList)
  const isSettled = plusOrMinusList.length > 0 || lines.every(({ plusOrMinusNumber }) => plusOrMinusNumber === 0)
  return {
    ...head,
    lines,
    plusOrMinusList,
    date: text(reply.checkTime),
    status: head.status === preAudited && isSettled ? generated : head.status,
    passthrough: { ...head.passthrough, profitStatus: reply.profitStatus },
  }
}

const noDifference = { plusOrMinusNumber: undefined, plusOrMinusPrice: undefined }

export const count: StockDefinition<Count> = {
  kind,
  blank: () => ({ ...noGoods(), date: getTime(), plusOrMinusList: [] }),
  copy: ({ date, lines }) => ({
    date,
    plusOrMinusList: [],
    lines: lines.map((line) => copyLine(line, true, noDifference)),
  }),
  list: {
    ...goodsAtCost(kind, 'in', '盘点仓库'),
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
    const comparisonOf = compareWithBooks(bill.lines)
    // A count can have thousands of lines, so they carry neither the units of their goods nor what was loaded.
    const write = (line: CountedLine): Wire => ({
      ...withoutFields(writeCostedLine(line, cellBillFields(kind.type, bill, 'out')), 'goodsManyNorms'),
      ...writeSerials(line),
      ...comparisonOf(line),
      ...(hasSerialNumbers(line) && { serialNumberJson: JSON.stringify(line.serialNumberList) }),
    })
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

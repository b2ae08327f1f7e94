/*
 * Turns a goods bill into print data, adding the document total, the storehouse name and the unit
 * cost of each line.
 */
import { printedHead } from '@/features/bill/printData'
import { unitCost } from '@/features/lines/linesAtCost'
import type { GoodsBill } from '@/features/lines/definition'
import { printedLine, type StorehouseNames } from '@/features/lines/printData'
import { sumOfLines } from '@rules/bill/amounts'

/** The print data of a bill whose lines are valued at cost, without `billType`. */
export function costedPrintData(bill: GoodsBill, nameOf: StorehouseNames) {
  // The line's `costPrice` and `price` follow the spread and so replace fields of the same name.
  // `price` is the line's whole amount, not a unit price.
  return {
    billId: bill.id,
    head: {
      ...printedHead(bill),
      commitTime: bill.date,
      allPrice: sumOfLines(bill.lines),
      hmxStorehouseId_dictText: nameOf(bill.hmxStorehouseId),
    },
    lines: bill.lines.map((line) => ({
      ...printedLine(line, nameOf),
      costPrice: unitCost(line),
      price: line.allPrice,
    })),
  }
}

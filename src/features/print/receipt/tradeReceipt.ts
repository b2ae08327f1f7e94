import type { PrintData } from '../printedBill'
import {
  accounts,
  amountLine,
  billDate,
  billNumber,
  dues,
  selectedLines,
  inHeadFont,
  notes,
  receiptStart,
} from './receiptParts'
import { tradeReceiptEnd, type LabelledLine } from './receiptParts'
import { divider, type Layout } from './rows'

/** What differs between the receipts of sales and purchases. */
interface TradeReceipt {
  /** The lines below the date and the number of the bill. */
  head: LabelledLine[]
  goods: Layout
  /** The field with the rebate. */
  rebate: string
  /** Returns the name of the field with the amount due. */
  due(bill: PrintData): string
  /** The fields with the amounts paid on the bill, by their names in the template. */
  paid: Record<string, string>
}

/** Creates the layout for the receipts of sales or purchases. */
export const tradeRows =
  ({ head, goods, rebate, due, paid }: TradeReceipt): Layout =>
  (bill, template) => {
    const amounts = [
      ...[amountLine('合计金额', 'allPrice'), amountLine('优惠金额', rebate), amountLine('应付金额', due(bill))],
      ...dues,
      ...accounts,
      ...Object.entries(paid).map(([title, field]) => amountLine(title, field)),
      ...notes,
    ]
    return [
      ...receiptStart(template),
      ...inHeadFont(template, [...selectedLines([billDate, billNumber, ...head], bill.head, template), divider]),
      ...goods(bill, template),
      ...selectedLines(amounts, bill.head, template),
      ...tradeReceiptEnd(template),
    ]
  }

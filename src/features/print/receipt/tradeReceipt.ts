import type { PrintData } from '../printedBill'
import { accounts, amount, billDate, billNumber, dues, factsByName, inHeadFont, notes, opening } from './blocks'
import { tradeClosing, type Fact } from './blocks'
import { rule, type Layout } from './rows'

/** What differs between the receipts of sales and purchases. */
interface TradeReceipt {
  /** The lines below the date and the number of the bill. */
  head: Fact[]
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
      ...[amount('合计金额', 'allPrice'), amount('优惠金额', rebate), amount('应付金额', due(bill))],
      ...dues,
      ...accounts,
      ...Object.entries(paid).map(([title, field]) => amount(title, field)),
      ...notes,
    ]
    return [
      ...opening(template),
      ...inHeadFont(template, [...factsByName([billDate, billNumber, ...head], bill.head, template), rule]),
      ...goods(bill, template),
      ...factsByName(amounts, bill.head, template),
      ...tradeClosing(template),
    ]
  }

import type { PrintData } from '../printedBill'
import { accounts, amount, billDate, billNumber, dues, factsByName, inHeadFont, notes, opening } from './blocks'
import { tradeClosing, type Fact } from './blocks'
import { rule, type Layout } from './rows'

/** What the receipts of sales and of purchases call their own things. */
interface TradeReceipt {
  /** Below the date and the number. */
  head: Fact[]
  goods: Layout
  /** The fields of the rebate and of what is due. */
  rebate: string
  due(bill: PrintData): string
  /** By its title on the template, the field of what is paid with the bill. */
  paid: Record<string, string>
}

/** The rows of the receipt of a bill that buys or sells. */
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

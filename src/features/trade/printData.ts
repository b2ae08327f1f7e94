import { namesOfShares } from '@/features/bill/accounts'
import { commonHead, type BillPrintData } from '@/features/bill/printData'
import { figure, record } from '@/features/bill/wire'
import { printedLine, type StorehouseNames } from '@/features/lines/printData'
import type { PurchaseBill, SalesBill } from '@/features/print/printedBill'
import { billAmounts } from '@rules/bill/amounts'
import { billGroups } from '@rules/bill/numbers'
import type { BillKind } from '@rules/bill/kinds'
import type { TradeBill } from '@rules/bill/types'
import { hiddenFigure } from '@rules/exact'
import type { TradeDefinition } from './definition'
import { writeTrade } from './wire'
import { tradeFormats } from './formats'

/** The head fields that the server has hidden. The editor computes with 0 for them, which must not be printed. */
const hiddenOf = ({ passthrough }: TradeBill) =>
  Object.fromEntries(Object.entries(record(passthrough?.head)).filter(([, value]) => value === hiddenFigure))

/**
 * What is left to pay on a stored bill. The server knows what was collected since the bill was entered, but for orders and
 * plans it keeps the rest of the deposit there.
 */
export function owedOn({ type }: BillKind, { passthrough }: TradeBill, owed: number) {
  return billGroups.executed.includes(type) ? owed : (record(passthrough?.head)[tradeFormats[type].names.owed] ?? owed)
}

/** The data of a purchase or sales bill for printing and sharing. */
export function tradePrintData(
  { kind, asksToPay }: TradeDefinition,
  bill: TradeBill,
  nameOf: StorehouseNames,
): BillPrintData {
  const { total, due, ...amounts } = billAmounts(bill, kind)
  const owed = owedOn(kind, bill, amounts.owed)
  return {
    billId: bill.id,
    billType: kind.name as (SalesBill | PurchaseBill)['billType'],
    head: {
      ...record(writeTrade(kind.type, bill)[tradeFormats[kind.type].head]),
      ...hiddenOf(bill),
      ...commonHead(bill),
      // Cloud papers of exchanges take their date from this field, which purchases lack.
      ...(kind.returned && { outTime: bill.date }),
      hmxCompanyId: bill.hmxCompanyId,
      hmxCompanyId_dictText: bill.hmxCompanyName,
      hmxStorehouseId_dictText: nameOf(bill.hmxStorehouseId),
      hmxOutStorehouseId_dictText: nameOf(bill.hmxOutStorehouseId || bill.hmxStorehouseId),
      hmxStorehouseName: nameOf(bill.hmxStorehouseId),
      sysUserName: bill.sysUserName,
      bankName: namesOfShares(bill.accounts, ','),
      allPrice: total,
      receivablePrice: due,
      owePrice: owed,
    },
    lines: bill.lines.map((line) => printedLine(line, nameOf)),
    orderMoney: asksToPay ? figure(owed) : undefined,
  }
}

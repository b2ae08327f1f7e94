/*
 * Builds the bill definitions for stock losses and overflows from one factory, `difference`, which
 * fixes the direction of the goods: out for a loss, in for an overflow. A reply becomes a head and
 * costed lines. On saving, head, storehouse, total and lines go into one flat object, and a bill
 * with an id also carries its line changes against the stored version. Only the loss has a call-in
 * source, a sales return whose goods become outgoing lines at the return's price.
 */
import type { Source } from '@/features/bill/callIn'
import { chosen } from '@/features/bill/checks'
import { inDocuments } from '@/features/bill/domains'
import { lineChanges } from '@/features/bill/lineChanges'
import { commandsByAction } from '@/features/bill/statusCommands'
import { records, yesIsOne } from '@/features/bill/wire'
import { hasGoods, hasSerials } from '@/features/lines/checks'
import { atPrice, readCostedLine, writeCostedLine } from '@/features/lines/linesAtCost'
import type { GoodsBill } from '@/features/lines/definition'
import { copyLine } from '@/features/lines/billLine'
import { writeSerials } from '@/features/lines/wire'
import { readTrade } from '@/features/trade/wire'
import { billKinds } from '@rules/bill/kinds'
import { billTypes, commandCodes } from '@rules/bill/numbers'
import type { BillLine } from '@rules/bill/types'
import { nature } from '@rules/goods/choices'
import { hasQuantities, mayWrite } from './checks'
import { costedPrintData } from './printData'
import { goodsAtCost, stockRequests, withCosts, type StockDefinition } from './stockBill'
import { cellBillFields, noGoods, readStockHead, writeStockHead, writeStorehouse, writeTotal } from './wire'

/** The definitions of loss (报损单) and overflow (报溢单) bills. */

export interface DifferenceDefinition extends StockDefinition<GoodsBill> {
  storehouseTitle: string
  sources: Source<GoodsBill>[]
}

/**
 * Shared by the common writer and the overflow's override, which has to blank exactly the key that
 * the writer has filled.
 */
const listName = 'hmxHmxProfitLossOrderInfoList'

/**
 * Leaves out commands, cost checks and sources, because these depend on when goods leave the
 * stock. Each definition below adds its own.
 */
function difference(type: number, side: 'in' | 'out', storehouseTitle: string) {
  const kind = billKinds[type]
  const billOrderType = String(type)
  return {
    kind,
    storehouseTitle,
    blank: noGoods,
    list: goodsAtCost(kind, side, storehouseTitle),
    requests: stockRequests('getById', 'queryPageList', { billOrderType }),
    checks: [chosen('hmxStorehouseId', storehouseTitle), hasSerials, hasQuantities, hasGoods, mayWrite],
    read: (reply) => ({
      ...readStockHead(reply),
      lines: records(reply.infoList).map((line) => readCostedLine(line, side)),
    }),
    write(bill, consent, stored, nameOf) {
      // Used for the line changes and for the full list, so a line has the same form in both.
      const write = (line: BillLine) => ({
        ...writeCostedLine(line, cellBillFields(type, bill, side)),
        ...writeSerials(line),
      })
      // `stored()` is called only for a bill with an id. For a new bill the spread adds nothing,
      // and the full list alone carries the lines.
      return {
        ...writeStockHead(bill),
        ...writeStorehouse(bill, nameOf),
        ...writeTotal(bill),
        billOrderType,
        callType: bill.callType,
        negativeInventory: yesIsOne(consent.negativeInventory),
        ...(bill.id && lineChanges(bill.lines, stored().lines, write)),
        [listName]: bill.lines.map(write),
      }
    },
    printData: (bill, nameOf) => ({ ...costedPrintData(bill, nameOf), billType: kind.name as '报损单' | '报溢单' }),
  } satisfies Partial<DifferenceDefinition>
}

/** Calls in a sales return to write off its goods. Their cost is the price of the return. */
const salesReturn: Source<GoodsBill> = {
  kind: billKinds[billTypes.salesReturn],
  picker: inDocuments('sales', 2, '销售退货单'),
  read: 'getBuyOrderById',
  bring(reply) {
    const { orderNumber, hmxStorehouseId, sysUserId, sysUserName, lines } = readTrade(billTypes.salesReturn, reply)
    // A refunded service was never in stock. On the loss, it would be a part of the total that the books do not have.
    const stocked = lines.filter(({ goodsNatureId }) => goodsNatureId !== nature.service)
    // The return's price holds for the line's unit, while `costPrice` is divided by the unit
    // scale: a price of 120 at a scale of 12 gives a cost of 10. `callDocumentId` ties the new
    // line to the returned one.
    const asLossLine = (line: BillLine) =>
      copyLine(line, false, {
        ...atPrice(line.salePrice, line),
        side: 'out',
        hmxStorehouseId,
        isGive: false,
        callDocumentId: line.id,
        costPrice: line.salePrice / line.unitScale,
      })
    const head = { hmxStorehouseId, sysUserId, sysUserName }
    return { orderNumber, head, lines: stocked.map(asLossLine) }
  },
}

const withoutCosts = commandsByAction({ flags: ['negativeInventory'] })

/**
 * Auditing a loss takes goods out, so audit is the command taken from the cost set and the one
 * that is cost-checked.
 */
export const loss: DifferenceDefinition = {
  ...difference(billTypes.loss, 'out', '报损仓库'),
  commands: { ...withoutCosts, audit: withCosts.audit },
  costChecked: { [commandCodes.audit]: 'out' },
  sources: [salesReturn],
}

const overflowBase = difference(billTypes.overflow, 'in', '报溢仓库')

/**
 * The mirror image of the loss: the goods leave again when an audited overflow is undone, so the
 * checks sit on unaudit and reverse.
 */
export const overflow: DifferenceDefinition = {
  ...overflowBase,
  // A stored bill that cannot be outdated sends only its line changes, as `undefined` replaces the
  // full list. A new or possibly outdated bill keeps the list.
  write: (bill, consent, stored, nameOf) => ({
    ...overflowBase.write(bill, consent, stored, nameOf),
    ...(bill.id && !stored().mayBeOutdated && { [listName]: undefined }),
  }),
  commands: { ...withCosts, audit: withoutCosts.audit },
  costChecked: { [commandCodes.unaudit]: 'in', [commandCodes.reverse]: 'in' },
  sources: [],
}

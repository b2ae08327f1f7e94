/*
 * Turns one set of goods into another within a single bill, where every line sits on an 'out' or
 * an 'in' side. Reading fixes each line's side and gives it that side's warehouse, and the later
 * steps work from these two values instead of the request's codes. Saving needs both sides
 * present, and posting sends the outgoing lines ahead of the incoming ones. The bill's total is
 * the sum of the 'in' side alone, both in the stored columns and in the reply.
 */
import { sumOfLines } from '@rules/bill/amounts'
import { billTypes } from '@rules/bill/numbers'
import { Refusal, type Call } from '../../core/api'
import { field } from '../../core/input'
import { accounts } from '../../ledger/entries'
import { warehouseName } from '../../records/warehouses'
import { commandRequest, load, postscript, save } from '../bill/actions'
import { audit, voidBill, redReverse } from '../bill/commands'
import { defineFamily } from '../bill/family'
import { checkGoodsLines, summaryOf } from '../lines/goodsLines'
import { withDictText, readConsent, readHead, commonHeadToReply, type RequestRecord } from '../bill/head'
import { partsFor, valueOfProduct, withUsualCosts } from './productCosts'
import { movesStock, stockMovements } from '../lines/moves'
import { pricedLineColumns } from '../lines/pricedLines'
import { bookedLines, readPlainLine, productionLineConverter } from './productionLines'
import type { ProductionBill, ProductionLine } from './productionLines'
import { computeCostLines } from './proposedCosts'
import { costMask, readLines, namedWarehouse, stockNames, unitCostOf } from '../stock/stockBills'
import type { Head, StoredBill } from '../bill/store'

/** Disassembly and assembly: the old goods (拆前) leave at average cost, and the new ones (拆后) take over their value. */

const kind = billTypes.disassembly
const list = 'hmxDisAssemblyOrderInfoList'
/**
 * Request and reply use the same two codes: '1' is read as side 'out' and '2' as side 'in', and
 * toReply maps them back.
 */
const [before, after] = ['1', '2']

function read(body: RequestRecord) {
  // The names cross over here: the request's C warehouse becomes hmxOutStorehouseId, where goods
  // leave, and its R warehouse becomes hmxStorehouseId, where goods arrive. headToReply must undo
  // exactly this pairing.
  const hmxOutStorehouseId = namedWarehouse('拆前仓库')(body.hmxCStorehouseId)
  const hmxStorehouseId = namedWarehouse('拆后仓库')(body.hmxRStorehouseId)
  const sideOf = (sent: RequestRecord) =>
    field.oneOf('明细类型', [before, after])(sent.commitGoodsType) === after ? 'in' : 'out'
  // The page shows no warehouse on the lines, so each takes that of its side.
  const lines = readLines(body, { kind, list }, (sent) => readPlainLine(sent, sideOf(sent))).map((line) => ({
    ...line,
    hmxStorehouseId: line.side === 'in' ? hmxStorehouseId : hmxOutStorehouseId,
  }))
  const bill = { ...readHead(body, body, stockNames), hmxStorehouseId, hmxOutStorehouseId, lines }
  return { bill, consent: readConsent(body) }
}

/**
 * Lines on the 'in' side that move no stock are left out of the parts made at posting.
 */
const isPart = (line: ProductionLine) => line.side === 'in' && movesStock(line)

const headToReply = (head: Head<ProductionBill>, call: Call) => ({
  ...commonHeadToReply(head, stockNames),
  ...withDictText('hmxCStorehouseId', head.hmxOutStorehouseId, warehouseName(head.hmxOutStorehouseId)),
  ...withDictText('hmxRStorehouseId', head.hmxStorehouseId, warehouseName(head.hmxStorehouseId)),
  hmxAccountBookId: call.book.id,
  verifyDate: head.auditTime,
  allPrice: costMask(call)(head.total),
})

function toReply(bill: StoredBill<ProductionBill>, call: Call) {
  // The figures below come from the lines bookedLines returns, not from bill.lines directly, so
  // totals and line costs agree with each other.
  const lines = bookedLines(bill)
  const [lineToReply, mask] = [productionLineConverter(bill.id, call), costMask(call)]
  return {
    ...headToReply({ ...bill, total: sumOfLines(lines, 'in') }, call),
    InAllPrice: mask(sumOfLines(lines, 'in')),
    OutAllPrice: mask(sumOfLines(lines, 'out')),
    extendFields: bill.extendFields,
    [list]: lines.map((line) => {
      // An outgoing line shows its salePrice as the cost, while an incoming one goes through
      // unitCostOf. Dividing by unitScale then gives the cost per base unit: a cost of 120 with a
      // unitScale of 12 gives a staticCostPrice of 10. Both pass through the mask.
      const cost = line.side === 'out' ? line.salePrice : unitCostOf(line)
      return {
        ...lineToReply(line),
        commitGoodsType: line.side === 'in' ? after : before,
        costPrice: mask(cost),
        staticCostPrice: mask(cost / line.unitScale),
      }
    }),
  }
}

export default defineFamily<ProductionBill>({
  kinds: [kind],
  read,
  compute: computeCostLines,
  completeAtAudit: withUsualCosts,
  // Summing both sides would count the value twice: 100 taken out and 100 brought in would make a
  // total of 200 instead of 100.
  columns: ({ hmxStorehouseId, hmxOutStorehouseId, lines }) => ({
    storehouse: hmxStorehouseId,
    outStorehouse: hmxOutStorehouseId,
    total: sumOfLines(lines, 'in'),
    summary: summaryOf(lines),
    lines: lines.map(pricedLineColumns),
  }),
  checkSave({ lines }) {
    // The set holds the distinct sides, so a bill with no lines (size 0) or with lines on one side
    // only (size 1) is refused before the goods are checked.
    if (new Set(lines.map(({ side }) => side)).size < 2) throw new Refusal('请选择拆前、拆后商品')
    checkGoodsLines(lines)
  },
  posting({ id, lines }) {
    // Outgoing lines come first, so that incoming goods do not change their average cost.
    const inOrder = ['out', 'in'].flatMap((side) => lines.filter((line) => line.side === side))
    // For an outgoing line the spread of false adds nothing, so it passes on only the counter
    // account. An incoming line also brings the value from valueOfProduct.
    const moved = stockMovements(inOrder, (line) => ({
      ...(line.side === 'in' && valueOfProduct(line)),
      counterAccount: accounts.adjustment,
    }))
    return { ...moved, made: partsFor(id, lines.filter(isPart)) }
  },
  headToReply,
  toReply,
  actions: () => ({
    'POST add': save,
    'PUT edit': save,
    'GET queryById': load,
    'GET audit': commandRequest(audit),
    'GET cancel': commandRequest(voidBill),
    'GET reverse': commandRequest(redReverse),
    'GET editPostScript': postscript,
  }),
})

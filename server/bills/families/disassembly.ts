import { sumOfLines } from '@rules/bill/amounts'
import { billTypes } from '@rules/bill/numbers'
import { accAddMoreParam, accMul, accSubMoreParam } from '@rules/exact'
import { priceInUnit } from '@rules/goods/units'
import { seesCosts } from '../../access/books'
import { Refusal, type Call } from '../../core/api'
import { field } from '../../core/input'
import { accounts } from '../../ledger/entries'
import { toUnits } from '../../ledger/units'
import { warehouseName } from '../../records/warehouses'
import { commandRequest, load, postscript, save } from '../actions'
import { refuseUnseenZeroCost } from '../checks'
import { audit, voidBill, redReverse } from '../commands'
import { defineFamily } from '../family'
import { checkGoodsLines, formerLines, summaryOf } from '../goodsLines'
import { withDictText, readConsent, readHead, commonHeadToReply, type RequestRecord } from '../head'
import { stockMovements } from '../moves'
import { pricedLineColumns } from '../prices'
import { costMask, readLines, namedWarehouse, stockNames, unitCostOf } from '../stockBills'
import type { Head, StoredBill } from '../store'
import { atPlainPrice, bookedLines, readPlainLine, typedValue, productionLineConverter } from '../productionLines'
import { computeLines, type ProductionBill, type ProductionLine } from '../productionLines'

/** Disassembly and assembly: the old goods (拆前) leave at average cost, the new ones (拆后) come in at a typed price. */

const kind = billTypes.disassembly
const list = 'hmxDisAssemblyOrderInfoList'
const [before, after] = ['1', '2']

function read(body: RequestRecord) {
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

/** Prices the incoming lines that have no price: they share the outgoing value that priced lines do not cover. */
function shareRemainingValue(lines: ProductionLine[], isUnpriced: (line: ProductionLine) => boolean): ProductionLine[] {
  const priced = lines.filter((line) => !isUnpriced(line))
  const rest = Math.max(0, accSubMoreParam([sumOfLines(priced, 'out'), sumOfLines(priced, 'in')]))
  const unpricedPieces = accAddMoreParam(
    lines.filter(isUnpriced).map(({ number, unitScale }) => accMul(number, unitScale)),
  )
  return lines.map((line) => {
    if (!isUnpriced(line) || !unpricedPieces) return line
    return { ...atPlainPrice(line, priceInUnit(rest, unpricedPieces, line.unitScale)), unpriced: true }
  })
}

/** Fills in the prices. For a user who may not see costs, the server values the goods without a price. */
function compute(sent: ProductionBill, context: { call: Call; stored?: ProductionBill }): ProductionBill {
  const bill = computeLines(sent, context)
  if (seesCosts(context.call.member)) return bill
  const formerOf = formerLines(context.stored)
  const isUnpriced = (line: ProductionLine) =>
    line.side === 'in' && Boolean(!line.salePrice || formerOf(line)?.unpriced)
  return { ...bill, lines: shareRemainingValue(bill.lines, isUnpriced) }
}

const headToReply = (head: Head<ProductionBill>, call: Call) => ({
  ...commonHeadToReply(head, stockNames),
  ...withDictText('hmxCStorehouseId', head.hmxOutStorehouseId, warehouseName(head.hmxOutStorehouseId)),
  ...withDictText('hmxRStorehouseId', head.hmxStorehouseId, warehouseName(head.hmxStorehouseId)),
  hmxAccountBookId: call.book.id,
  verifyDate: head.auditTime,
  allPrice: costMask(call)(head.total),
})

function toReply(bill: StoredBill<ProductionBill>, call: Call) {
  const lines = bookedLines(bill)
  const [lineToReply, mask] = [productionLineConverter(bill.id, call), costMask(call)]
  return {
    ...headToReply(bill, call),
    InAllPrice: mask(sumOfLines(lines, 'in')),
    OutAllPrice: mask(sumOfLines(lines, 'out')),
    extendFields: bill.extendFields,
    [list]: lines.map((line) => {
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
  compute,
  columns: ({ hmxStorehouseId, hmxOutStorehouseId, lines }) => ({
    storehouse: hmxStorehouseId,
    outStorehouse: hmxOutStorehouseId,
    total: sumOfLines(lines, 'in'),
    summary: summaryOf(lines),
    lines: lines.map(pricedLineColumns),
  }),
  checkSave({ lines }) {
    if (new Set(lines.map(({ side }) => side)).size < 2) throw new Refusal('请选择拆前、拆后商品')
    checkGoodsLines(lines)
  },
  checkAudit: refuseUnseenZeroCost,
  posting({ lines }) {
    // Outgoing lines come first, so that incoming goods do not change their average cost.
    const inOrder = ['out', 'in'].flatMap((side) => lines.filter((line) => line.side === side))
    return stockMovements(inOrder, (line) => ({
      value: line.side === 'in' ? toUnits(typedValue(line)) : undefined,
      counterAccount: accounts.adjustment,
    }))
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

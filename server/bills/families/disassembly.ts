import { sumOfLines } from '@rules/bill/amounts'
import { billTypes } from '@rules/bill/numbers'
import { nature } from '@rules/goods/choices'
import { Refusal, type Call } from '../../core/api'
import { seesCosts } from '../../access/books'
import { field } from '../../core/input'
import { accounts } from '../../ledger/entries'
import { knownCostOf } from '../../ledger/movements'
import { valuesAtAudit } from '../../ledger/postings'
import { roundToCents, shareInCents, splitByWeight, sumUnits, toUnits } from '../../ledger/units'
import { warehouseName } from '../../records/warehouses'
import { commandRequest, load, postscript, save } from '../actions'
import { doubtAboutDearParts, doubtAboutEqualParts, doubtAboutNewParts, doubtAboutWorthless } from '../checks'
import { audit, voidBill, redReverse } from '../commands'
import { defineFamily } from '../family'
import { checkGoodsLines, summaryOf } from '../goodsLines'
import { withDictText, readConsent, readHead, commonHeadToReply, type RequestRecord } from '../head'
import { basicUnits, costOnArrival, movesStock, stockMovements } from '../moves'
import { pricedLineColumns } from '../prices'
import { computeParts, isWasteAgain, unpricedParts } from '../proposedCosts'
import { costMask, readLines, namedWarehouse, stockNames, unitCostOf } from '../stockBills'
import type { Head, StoredBill } from '../store'
import { atComputedValue, typedValue } from '../computedCosts'
import { mostUnusual } from '../workInProduction'
import { bookedLines, readPlainLine, productionLineConverter } from '../productionLines'
import type { ProductionBill, ProductionLine } from '../productionLines'

/** Disassembly and assembly: the old goods (拆前) leave at average cost, and the new ones (拆后) take over their value. */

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

const amountAtKnownCost = (line: ProductionLine) => roundToCents(basicUnits(line) * costOnArrival(line))

/** What a line without a typed cost is worth by its proposed or its known cost; 0 if it has never been in stock. */
const knownAmount = (line: ProductionLine) => toUnits(line.allPrice) || amountAtKnownCost(line)

/** Whether the price comes from a template, so that it may be old. */
const hasTemplatePrice = ({ templateId, allPrice }: ProductionLine) => Boolean(templateId && allPrice)

/**
 * The amounts by which lines share a value. The prices of a template can only be compared with each other. If a part with
 * a known cost has none, all have their known cost, or this part would bear every change of the price of the whole.
 */
function weightsOf(lines: ProductionLine[]): number[] {
  const isMixed =
    lines.some(hasTemplatePrice) && lines.some((line) => !hasTemplatePrice(line) && amountAtKnownCost(line))
  return lines.map((line) => (isMixed && amountAtKnownCost(line)) || knownAmount(line))
}

const isCostless = (line: ProductionLine) => line.goodsNatureId === nature.costless && !knownAmount(line)

/**
 * Shares a value among lines by their amounts. Lines without an amount have never been in stock: they share what the
 * others leave, by pieces.
 */
function shareValue(value: number, lines: ProductionLine[]): number[] {
  const amounts = weightsOf(lines)
  const isNew = amounts.map((amount) => !amount)
  const known = isNew.includes(true)
    ? Math.min(
        value,
        sumUnits(amounts, (amount) => amount),
      )
    : value
  const sharesOfKnown = splitByWeight(known, amounts)
  const sharesOfNew = splitByWeight(
    value - known,
    lines.map((line, index) => (isNew[index] ? basicUnits(line) : 0)),
  )
  return lines.map((_, index) => sharesOfKnown[index] + sharesOfNew[index])
}

/**
 * What comes back of the only goods that was taken, as from a sack that was not used up, has the cost at which it left.
 * Otherwise it would bear a part of each better or worse yield.
 */
function leftoversOf(bill: StoredBill<ProductionBill>, unpriced: ProductionLine[]): ProductionLine[] {
  const taken = bill.lines.filter((line) => line.side === 'out' && movesStock(line))
  const back = unpriced.filter(({ goodsId }) => taken.every((line) => line.goodsId === goodsId))
  return back.length < unpriced.length && sumUnits(back, basicUnits) < sumUnits(taken, basicUnits) ? back : []
}

const idsOf = (lines: ProductionLine[]) => lines.map(({ goodsId }) => goodsId)

/** Goods without a typed cost share the value that leaves, less what the typed ones are worth. */
function completeAtAudit(bill: StoredBill<ProductionBill>, { member }: Call) {
  const incoming = bill.lines.filter((line) => line.side === 'in' && movesStock(line))
  const parts = unpricedParts(bill)
  if (!parts.length) return undefined
  const waste = parts.filter(isWasteAgain)
  // Goods that are kept without cost, and waste that was typed at 0 the last time, take no value.
  const takers = parts.filter((line) => !isCostless(line) && !waste.includes(line))
  // If nothing else comes in, the value goes to them all the same.
  const unpriced = takers.length || incoming.some(typedValue) ? takers : parts
  const typed = incoming.filter((line) => !unpriced.includes(line))
  const { moves } = stockMovements(
    bill.lines.filter(({ side }) => side === 'out'),
    () => ({}),
  )
  const leaving = sumUnits(valuesAtAudit(bill.id, moves), (value) => value)
  const typedSum = sumUnits(typed, (line) => toUnits(typedValue(line)))
  const leftovers = leftoversOf(bill, unpriced)
  const made = unpriced.filter((line) => !leftovers.includes(line))
  const takenPieces = -sumUnits(moves, ({ number }) => number)
  const valuesOfLeftovers = leftovers.map((line) => shareInCents(leaving, basicUnits(line), takenPieces))
  const rest = Math.max(0, leaving - typedSum - sumUnits(valuesOfLeftovers, (value) => value))
  const values = [...valuesOfLeftovers, ...shareValue(rest, made)]
  const valueOf = new Map([...leftovers, ...made].map(({ id }, index) => [id, values[index]]))
  const worthless = typedSum && !rest ? made.filter(knownAmount) : []
  const isNew = ({ goodsId }: ProductionLine) => knownCostOf(goodsId) === undefined
  const sharingByPieces = rest ? made.filter((line) => !knownAmount(line)) : []
  // Something is missing that was spoiled, or a quantity is wrong.
  const usual = sumUnits(made, amountAtKnownCost)
  const isWhole = made.length === incoming.length && made.every(amountAtKnownCost)
  const tooDear = isWhole && rest > mostUnusual * usual ? made : []
  const newWithoutShare = rest ? made.filter((line) => !valueOf.get(line.id) && isNew(line)) : []
  return {
    lines: bill.lines.map((line) => {
      if (valueOf.has(line.id)) return atComputedValue(line, valueOf.get(line.id)!)
      // The next disassembly finds the waste by this mark.
      return waste.includes(line) ? { ...line, unpriced: false } : line
    }),
    basis: [rest, unpriced.map((line) => [line.id, basicUnits(line)])],
    withoutCost: [],
    doubt:
      doubtAboutWorthless(idsOf(worthless), seesCosts(member)) ??
      doubtAboutNewParts(idsOf(newWithoutShare), seesCosts(member)) ??
      doubtAboutEqualParts(idsOf(sharingByPieces), seesCosts(member)) ??
      doubtAboutDearParts(idsOf(tooDear)),
  }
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
  compute: computeParts,
  completeAtAudit,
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

import { billTypes } from '@rules/bill/numbers'
import { execution, type Consent } from '@rules/bill/types'
import { fixed } from '@rules/exact'
import { seesCosts } from '../access/books'
import { noteOperation } from '../access/operations'
import type { Call } from '../core/api'
import { sql } from '../core/database'
import { knownCostBefore, type Move } from '../ledger/movements'
import { bookedMoves, postingOf, revalue } from '../ledger/postings'
import { stockOf } from '../ledger/stock'
import { fromUnits, roundToCents, splitByWeight, sumUnits, toUnits } from '../ledger/units'
import { atComputedValue, isUnpriced } from './computedCosts'
import { doubtAboutForgotten, doubtAboutLeft, doubtAboutSpare, doubtAboutUnpicked, firstOf, mostNamed } from './checks'
import { basicUnits } from './moves'
import { mostWaste, type Picked } from './pickedMaterials'
import { needsBetween, partOfLayers, type Call as Moved } from './plannedProducts'
import type { ProductionBill, ProductionLine } from './productionLines'
import { replaceLines } from './saving'
import { bills, lineRowWithId, type ChangedCost, type StoredBill } from './store'
import { bookedFor, mostUnusual, productValues, type Heap, type ProductOfPlan } from './workInProduction'

/**
 * Compares what the products of a plan have cost with what was picked for them. Each receipt takes what was known at its audit.
 * If that was wrong, as after a picking that was corrected or entered late, the user is asked, and can have their cost computed
 * anew: all pieces of a product then cost the same.
 */

const { plan, picking, materialReturn, finishedGoods, disassembly } = billTypes

/** The plans for which a bill moves materials or products. */
export function plansOf({ kind, lines }: Pick<StoredBill, 'kind' | 'lines'>): string[] {
  if (![picking, materialReturn, finishedGoods].includes(kind)) return []
  const sources = (lines as ProductionLine[]).flatMap(({ callDocumentId }) => lineRowWithId(callDocumentId) ?? [])
  const plans =
    kind === materialReturn
      ? sources.flatMap(({ bill }) => plansOf(bills.get(bill)!))
      : sources.flatMap((source) => (source.kind === plan ? source.bill : []))
  return [...new Set(plans)]
}

/** The plans that share a picking with these. What is missing for one of them had been taken from the materials of the others. */
export function plansPickedWith(plans: string[]): string[] {
  const found = sql(
    `SELECT DISTINCT CAST(sourceBill AS TEXT) AS plan FROM link WHERE kind = ${picking} AND posting IN (
       SELECT posting FROM link WHERE kind = ${picking} AND sourceBill IN (SELECT value FROM json_each(?)))`,
  ).all(JSON.stringify(plans.map(Number))) as { plan: string }[]
  return found.map(({ plan }) => plan)
}

/** The disassemblies whose incoming goods don't cost what left, by the ids or the goods of movements that left by them. */
function unevenDisassemblies(column: 'id' | 'goods', values: (number | string)[]): string[] {
  const found = sql(
    `SELECT CAST(bill AS TEXT) AS bill FROM movement
     WHERE live = 1 AND posting IN (
       SELECT posting FROM movement
       WHERE ${column} IN (SELECT value FROM json_each(?)) AND kind = ${disassembly} AND live = 1 AND number < 0)
     GROUP BY posting HAVING abs(sum(value)) > ${toUnits(1)}`,
  ).all(JSON.stringify(values)) as { bill: string }[]
  return found.map(({ bill }) => bill)
}

/** The plans whose products were made of these goods, such as cabinets and their doors. */
function plansMadeOf(goods: string[]): string[] {
  if (!goods.length) return []
  const pickings = sql(
    `SELECT DISTINCT CAST(bill AS TEXT) AS bill FROM movement INDEXED BY movement_kind
     WHERE goods IN (SELECT value FROM json_each(?)) AND live = 1 AND kind = ${picking}`,
  ).all(JSON.stringify(goods)) as { bill: string }[]
  return [...new Set(pickings.flatMap(({ bill }) => plansOf(bills.get(bill)!)))]
}

/**
 * The plans for which materials were picked by these movements, whose cost a later bill has changed, if that is much for the product
 * that has cost least, and the disassemblies that took them. An old purchase can concern thousands, so only these are looked at closely.
 */
export function plansRepriced(movements: number[]): string[] {
  if (!movements.length) return []
  const plans = sql(
    `SELECT DISTINCT sourceBill AS plan FROM link WHERE kind = ${picking} AND posting IN (
       SELECT posting FROM movement WHERE id IN (SELECT value FROM json_each(?)) AND kind = ${picking})`,
  ).all(JSON.stringify(movements)) as { plan: number }[]
  const worthMoved = (kind: number) =>
    sql(
      `SELECT coalesce(sum(value), 0) AS value FROM movement
       WHERE live = 1 AND posting IN (SELECT posting FROM link WHERE sourceBill = ? AND kind = ${kind})`,
    )
  const picked = worthMoved(picking)
  // Plans that were picked for together are compared together.
  const received = sql(
    `SELECT coalesce(sum(value), 0) AS value FROM movement
     WHERE live = 1 AND (posting, line) IN (SELECT posting, line FROM link WHERE kind = ${finishedGoods} AND sourceBill IN (
       SELECT sourceBill FROM link WHERE kind = ${picking} AND posting IN (
         SELECT posting FROM link WHERE sourceBill = ? AND kind = ${picking})))`,
  )
  const returned = sql(
    `SELECT coalesce(sum(value), 0) AS value FROM movement WHERE live = 1 AND posting IN (
       SELECT posting FROM link WHERE kind = ${materialReturn} AND sourceBill IN (
         SELECT bill FROM link WHERE sourceBill = ? AND kind = ${picking}))`,
  )
  const hasReceipts = sql(`SELECT 1 FROM link WHERE sourceBill = ? AND kind = ${finishedGoods} LIMIT 1`)
  const cheapest = sql(
    `SELECT min(value) AS value FROM (
       SELECT sum(value) AS value FROM movement
       WHERE live = 1 AND (posting, line) IN (
         SELECT posting, line FROM link WHERE sourceBill = ? AND kind = ${finishedGoods}) GROUP BY goods)`,
  )
  const valueOf = (query: typeof received, plan: number) => (query.get(plan) as { value: number }).value
  const repriced = plans.flatMap(({ plan }) => {
    const [id, made] = [String(plan), valueOf(received, plan)]
    // What came in before any of its materials had a cost is worth nothing yet.
    if (!hasReceipts.get(plan)) return []
    if (bills.head(id)!.execution === execution.open) return [id]
    const [least, left] = [valueOf(cheapest, plan), -valueOf(picked, plan) - valueOf(returned, plan) - made]
    return differ(least + left, least, mostWaste) ? [id] : []
  })
  return [...repriced, ...unevenDisassemblies('id', movements)]
}

/** The plans whose products have these costs, or keep a difference. */
export const plansOfCosts = (changes: ChangedCost[]): string[] =>
  changes.flatMap(({ bill }) => (bills.head(bill)!.kind === plan ? bill : plansOf(bills.get(bill)!)))

/** The products of a receipt that were picked as parts of others before it, since there were less than none in stock. */
export const partsPickedBefore = ({ kind }: StoredBill, moves: Move[]): string[] =>
  moves
    .filter(({ goods, storehouse }) => kind === finishedGoods && stockOf(goods, storehouse).number < 0)
    .map(({ goods }) => goods)

const differ = (one: number, other: number, most: number) =>
  Math.abs(one - other) > toUnits(1) && (one > most * other || other > most * one)

/** Whether a new picking has no more than the pieces need that are still to come. */
function isForOpenPieces({ kind, formerQuantities, lines }: StoredBill, { products }: Heap): boolean {
  if (kind !== picking || formerQuantities || products.some(({ early }) => early)) return false
  const [named, materials] = [
    lines as ProductionLine[],
    (lines as ProductionLine[]).filter(({ side }) => side === 'out'),
  ]
  const namedFor = ({ ids }: ProductOfPlan) => named.filter(({ callDocumentId }) => ids.includes(callDocumentId))
  const needs = products.map((one) => needsBetween(one, one.made, one.planned))
  const needOf = (goods: string) => sumUnits(needs, (one) => one.get(goods) ?? 0)
  return (
    products.every((product) => sumUnits(namedFor(product), basicUnits) <= product.open) &&
    materials.every((line) => basicUnits(line) <= mostWaste * (needOf(line.goodsId) || Infinity))
  )
}

/** By how much the cost of products may be wrong, so that those to come make up for it without an unusual cost of their own. */
const mostToMakeUpFor = ({ open, made }: ProductOfPlan) =>
  Math.max(mostWaste, Math.min(mostUnusual, 1 + ((mostUnusual - 1) * open) / made))

/**
 * Whether products have cost something else than they are worth now, and the next ones will not make up for it. `isUsual`: the bill
 * has only moved what is usual at this point, so that the costs of single products are estimates.
 */
function isOff({ products, isDone }: Heap, isUsual: boolean): boolean {
  if (products.some(({ isCostKnown }) => !isCostKnown)) return false
  const [worth, booked] = [sumUnits(products, ({ value }) => value), sumUnits(products, bookedFor)]
  if (isDone && differ(worth, booked, mostWaste)) return true
  if (isUsual && !isDone) return false
  return products.some((one) =>
    differ(one.value, bookedFor(one), one.open > 0 ? mostToMakeUpFor(one) : isUsual ? 1.15 : mostWaste),
  )
}

const heapsOf = (planId: string) => productValues({ id: '', lines: [] }).heapsOf(planId)

/** The materials of a picking that have not come back. */
const leftOf = ({ materials, others }: Picked): string[] =>
  [...materials, ...others].flatMap(([id, { value }]) => (value > toUnits(1) ? id : []))

/** The question about what nobody has picked for a plan, or too much, before a user completes it. */
export function doubtAboutPickings(planId: string): string | undefined {
  const { unpickedOf, forgottenOf, heapsOf: heapsIn } = productValues({ id: '', lines: [] })
  // The last receipt has asked about the others.
  const short = heapsIn(planId).filter(({ products }) => products.some(({ made, planned }) => made < planned))
  const spare = short.flatMap((one) => one.spare)
  const products = short.flatMap((one) => one.products)
  // Nothing writes off the materials of a cancelled order, unless they come back.
  const left = products.flatMap(({ made, pickings }) => (made ? [] : pickings)).flatMap(leftOf)
  return (
    doubtAboutLeft([...new Set(left)]) ??
    doubtAboutUnpicked(unpickedOf(planId)) ??
    doubtAboutForgotten(forgottenOf(planId)) ??
    doubtAboutSpare([...new Set(spare)])
  )
}

/** What each product of a plan has cost, and by how much that is more or less than it is worth now. */
const differencesIn = (heaps: Heap[]) =>
  heaps
    .flatMap(({ products }) => products)
    .map((one) => [one.ids[0], bookedFor(one), roundToCents(one.value - bookedFor(one))].join(':'))
    .sort()
    .join()

/** The products whose cost was changed. */
export const goodsIn = (changes: ChangedCost[]): string[] => changes.map(({ line }) => lineRowWithId(line)!.goods)

/**
 * The same for the plans of an audited bill, and for those of products which it has computed anew, or that were made of them. What
 * was there before it is un-audited is not due to it.
 */
export function differencesFor(bill: StoredBill): Record<string, string> {
  const changes = standingCosts(bill)
  const plans = new Set([...plansOf(bill), ...plansOfCosts(changes), ...plansMadeOf(goodsIn(changes))])
  const ofPlans = [...plans].map((id) => [id, differencesIn(heapsOf(id))])
  const goods = (bill.lines as Partial<ProductionLine>[]).flatMap(({ goodsId }) => goodsId ?? [])
  // Those that keep their cost by the last answer are asked about again.
  const kept = changes.filter(({ before, after }) => before === after).map((one) => one.bill)
  const uneven = unevenDisassemblies('goods', goods).filter((id) => !kept.includes(id))
  const ofDisassemblies = uneven.map((id) => [id, compareDisassembly(id).difference])
  return Object.fromEntries([...ofPlans, ...ofDisassemblies])
}

const costOfLine = ({ bill, line }: Pick<ChangedCost, 'bill' | 'line'>) =>
  bills.head(bill)!.keptDifferences?.[line] ??
  sumUnits(
    bookedMoves(bill).filter((move) => move.line === line),
    ({ value }) => value,
  )

/** Sets the cost of lines of receipts, and on plans the differences that users have kept. */
function setCosts(changes: ChangedCost[], to: 'before' | 'after'): void {
  const byBill = new Map<string, Map<string, number>>()
  for (const one of changes)
    byBill.set(one.bill, (byBill.get(one.bill) ?? new Map<string, number>()).set(one.line, one[to]))
  revalue(new Map([...byBill].filter(([id]) => bills.head(id)!.kind !== plan)))
  for (const [id, costs] of byBill) {
    const bill = bills.get<ProductionBill>(id)!
    if (bill.kind === plan) {
      bills.change(id, { keptDifferences: { ...bill.keptDifferences, ...Object.fromEntries(costs) } })
      continue
    }
    const lines = bill.lines.map((line) => (costs.has(line.id) ? atComputedValue(line, costs.get(line.id)!) : line))
    // A page that still shows the former cost would save it as a typed one.
    replaceLines({ ...bill, revision: bill.revision + 1 }, lines)
  }
}

/** Shares the value of a product by the pieces of its receipts, or by these weights. */
function changesOf(
  { receipts, value }: { receipts: Pick<Moved, 'bill' | 'line' | 'number' | 'value'>[]; value: number },
  weights = receipts.map(({ number }) => number),
): ChangedCost[] {
  const values = splitByWeight(roundToCents(value), weights)
  return receipts.map(({ bill, line, value: before }, index) => ({ bill, line, before, after: values[index] }))
}

/** What changes if all pieces of a product get the same cost. */
const evenCosts = (product: ProductOfPlan) => changesOf(product)

/** The same, unless pickings without a template tell why some cost more, such as a day of another cloth. */
function costsAsPicked(product: ProductOfPlan): ChangedCost[] {
  const { receipts, layers } = product
  const pieces = receipts.map(({ number }) => number)
  const weights = pieces.map((number, index) => {
    const first = sumUnits(pieces.slice(0, index), (one) => one)
    const [from, to] = [first, first + number].map((last) => partOfLayers(product, last) ?? 0)
    return Math.round(1e6 * (to - from))
  })
  const areNamed = Math.max(0, ...layers.map((one) => one.first + one.pieces)) >= sumUnits(pieces, (number) => number)
  return changesOf(product, areNamed && weights.some(Boolean) ? weights : undefined)
}

/**
 * Whether all products are in, and the pieces of one have cost differently though nothing tells why. The audit has asked about an
 * unusual cost of one of their receipts then.
 */
function isUneven({ products, isDone }: Heap, isUnusual: boolean): boolean {
  const hadPreliminary = () =>
    products.some(({ receipts }) => receipts.some(({ bill }) => bills.head(bill)!.hasPreliminaryCost))
  const hasDifferent = () =>
    products
      .flatMap(isUnusual ? evenCosts : costsAsPicked)
      .some(({ before, after }) => differ(before, after, mostWaste))
  const wasPicked = products.some(({ pickings }) => pickings.length)
  return isDone && wasPicked && (isUnusual || hadPreliminary()) && hasDifferent()
}

/**
 * Goods that were assembled or taken apart cost what had left for them, less what those with a typed cost are worth. If what had left
 * costs something else now, they share it by their costs before that, which may have been corrected, too. If the cost of one is
 * unknown, or comes from a template, they share it in the same proportion as before. Also returns the difference.
 */
function compareDisassembly(id: string): { difference: string; changed: ChangedCost[] } {
  const { lines } = bills.get<ProductionBill>(id)!
  const moves = bookedMoves(id).map((move) => ({ ...move, value: move.value ?? 0 }))
  const untyped = new Set(lines.filter(isUnpriced).map((line) => line.id))
  const computed = moves.filter(({ number, line }) => number > 0 && untyped.has(line!))
  const others = moves.filter((move) => !computed.includes(move))
  const [worth, booked] = [-sumUnits(others, ({ value }) => value), sumUnits(computed, ({ value }) => value)]
  const difference = String(worth - booked)
  const isKnown = worth > 0 && others.every(({ number, value }) => number > 0 || value)
  if (!isKnown || !differ(worth, booked, mostWaste)) return { difference, changed: [] }
  const posting = postingOf(id)
  const atKnownCost = computed.map(({ goods, number }) =>
    Math.round(fromUnits(number) * (knownCostBefore(posting, goods) ?? 0)),
  )
  const isSame = ({ goods }: Move) => others.some((one) => one.goods === goods)
  const areKnown = atKnownCost.every(Boolean) && !lines.some(({ templateId }) => templateId) && !computed.some(isSame)
  const weights = areKnown ? atKnownCost : computed.map(({ number, value }) => (booked ? value : number))
  const receipts = computed.map((move) => ({ ...move, bill: id, line: move.line! }))
  return { difference, changed: changesOf({ receipts, value: worth }, weights) }
}

/** Changes that followed each other as one for each line. */
export function joinChanges(changes: ChangedCost[]): ChangedCost[] {
  const byLine = new Map<string, ChangedCost>()
  for (const one of changes) byLine.set(one.line, { ...one, before: (byLine.get(one.line) ?? one).before })
  return [...byLine.values()]
}

/** What the audit of a bill has changed, as far as nothing else has changed it since. */
export const standingCosts = ({ changedCosts = [] }: StoredBill): ChangedCost[] =>
  changedCosts.filter((one) => costOfLine(one) === one.after)

/** Takes these changes back with the bill. */
export const takeBackCosts = (changes: ChangedCost[]): void => setCosts(changes, 'before')

/** Who un-audits a receipt can decide anew whether its products keep a difference: its next audit asks. */
export function forgetKeptDifferences(bill: StoredBill): void {
  if (bill.kind === finishedGoods) for (const id of plansOf(bill)) bills.change(id, { keptDifferences: undefined })
}

/** Makes the same changes again if a bill is audited again unchanged. If the user has kept a difference, he is asked again. */
export function repeatCosts({ changedCosts = [] }: StoredBill): ChangedCost[] {
  const isSame = changedCosts.every((one) => bills.head(one.bill)!.kind !== plan && costOfLine(one) === one.before)
  if (isSame) setCosts(changedCosts, 'after')
  return isSame ? changedCosts : []
}

/** Marks receipts whose cost later bills will probably show to be wrong, or that a user has answered about. */
export function markPreliminary(receipts: string[] = [], hasPreliminaryCost: true | undefined): void {
  for (const id of receipts) bills.change(id, { hasPreliminaryCost })
}

/** How often one audit computes a plan anew. Old products that are worked over into the same ones would never come to an end. */
const mostRounds = 10

/**
 * Compares the plans of a bill, whose quantities count now, or no longer, with their products. Computes these anew unless the
 * user has answered that they keep their costs, and returns what it has changed, with the question. `isUnusual`: the bill has
 * brought products at an unusual cost. `parts`: its products that were picked before it, so that only it tells their cost. `repriced`: plans
 * whose materials cost something else since the bill.
 */
export function balancePlans(
  bill: StoredBill,
  call: Call,
  consent: Consent,
  { isUnusual = false, parts = [] as string[], repriced = [] as string[] } = {},
): { changes: ChangedCost[]; answered: string[]; question?: string } {
  // The plans whose materials have got another cost.
  const outdated = new Set([...plansMadeOf(parts), ...repriced])
  const changes: ChangedCost[] = []
  /** Receipts whose unusual cost needs no further question, unless the bill is un-audited. */
  const answered: string[] = []
  /** By plan, what is asked about it, and which receipts it has. */
  const found = new Map<string, { reason: string; numbers: Set<string> }>()
  const { formerDifferences = {} } = bill
  const isReceived = bill.kind === finishedGoods && Boolean(postingOf(bill.id))

  const disassemblies = new Set<string>()
  function changesIn(id: string): ChangedCost[] {
    if (bills.head(id)!.kind === disassembly) {
      const { difference, changed } = compareDisassembly(id)
      if (!changed.length || formerDifferences[id] === difference) return []
      disassemblies.add(bills.head(id)!.orderNumber)
      return consent.keepsCosts ? changed.map((one) => ({ ...one, after: one.before })) : changed
    }
    const heaps = heapsOf(id)
    const isAsBefore = !isUnusual && formerDifferences[id] === differencesIn(heaps)
    const isUsual = (heap: Heap) => !outdated.has(id) && (isReceived || isForOpenPieces(bill, heap))
    // Whoever has products computed anew gets them right, also if their parts are computed anew only after them.
    const isLeft = ({ products }: Heap) =>
      found.has(id) &&
      differ(
        sumUnits(products, ({ value }) => value),
        sumUnits(products, bookedFor),
        1,
      )
    const off = heaps.filter((heap) => !isAsBefore && (isOff(heap, isUsual(heap)) || isLeft(heap)))
    // An unusual cost of sawn boards tells nothing about the pallets that were made of such boards.
    const isUnusualIn = isUnusual && plansOf(bill).includes(id)
    const uneven = heaps.filter((heap) => !off.includes(heap) && isUneven(heap, isUnusualIn))
    const products = [...off, ...uneven].flatMap((heap) => heap.products)
    const changed = products.flatMap(evenCosts).filter(({ before, after }) => before !== after)
    if (!changed.length) return []

    const differenceOf = (one: ProductOfPlan) => roundToCents(one.value - sumUnits(one.receipts, ({ value }) => value))
    const kept = products.map((one): ChangedCost => {
      const after = consent.keepsCosts ? differenceOf(one) : 0
      return { bill: id, line: one.ids[0], before: one.keptDifference, after }
    })
    const difference = fromUnits(Math.abs(sumUnits(products, differenceOf)))
    const amount = seesCosts(call.member) && difference ? `，相差${fixed(difference, 2)}` : ''
    const reason = off.length ? `的成品成本与领用的材料不符${amount}` : '的同一成品各次入库成本相差很大'
    const one = found.get(id) ?? { reason, numbers: new Set() }
    changed.forEach(({ bill: receipt }) => one.numbers.add(bills.head(receipt)!.orderNumber))
    found.set(id, one)
    // The answer holds for all of them.
    const preliminary = changed
      .map((change) => change.bill)
      .filter((receipt) => bills.head(receipt)!.hasPreliminaryCost)
    markPreliminary(preliminary, undefined)
    answered.push(...new Set(preliminary))
    return [...(consent.keepsCosts ? [] : changed), ...kept.filter(({ before, after }) => before !== after)]
  }

  // A plan is looked at again after parts of its products have been computed anew, which can be in the same plan.
  const together = bill.kind === finishedGoods ? [] : plansPickedWith(plansOf(bill))
  let waiting = new Set([...plansOf(bill), ...together, ...Object.keys(formerDifferences), ...outdated])
  for (let rounds = 0; waiting.size && rounds < mostRounds; rounds++) {
    const all = [...waiting].flatMap(changesIn)
    setCosts(all, 'after')
    changes.push(...all)
    const goods = consent.keepsCosts ? [] : [...new Set(goodsIn(all))]
    waiting = new Set([...plansMadeOf(goods), ...unevenDisassemblies('goods', goods)])
    waiting.forEach((id) => outdated.add(id))
  }
  // Who ends a plan early may have materials for the pieces that a customer has cancelled.
  const ofMissing = bill.kind === plan ? '如果有剩余的材料，请先退料；如果没有，' : ''
  const questions = [...found].map(
    ([id, { reason, numbers }]) =>
      `生产计划单${bills.head(id)!.orderNumber}${reason}。${ofMissing}可按领用的材料重新计算成品入库单${firstOf([...numbers])}的成本。`,
  )
  if (disassemblies.size)
    questions.unshift(`拆装单${firstOf([...disassemblies])}的拆后商品成本与拆前商品不符，可按拆前商品重新计算。`)
  const answer = consent.keepsCosts ? '成本保持不变' : consent.recomputesCosts && '重新计算成本'
  const named = [...disassemblies, ...[...found.values()].flatMap(({ numbers }) => [...numbers])]
  if (answer && named.length) noteOperation(call, { subject: `${bill.orderNumber}，${firstOf(named)}${answer}` })
  const more = questions.length > mostNamed ? [`另有${questions.length - mostNamed}张生产计划单的成品成本不符。`] : []
  return { changes, answered, question: [...questions.slice(0, mostNamed), ...more].join('\n') || undefined }
}

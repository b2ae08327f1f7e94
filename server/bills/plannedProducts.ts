import { billTypes } from '@rules/bill/numbers'
import { memoize } from '../core/memo'
import { callsOf } from '../ledger/links'
import { placeOf } from '../ledger/postings'
import { sumUnits } from '../ledger/units'
import {
  add,
  isResold,
  isService,
  crumb,
  mostThrift,
  pickingReader,
  wholePieces,
  type Amount,
  type Picked,
} from './pickedMaterials'
import type { ProductionLine } from './productionLines'
import { bills, lineRowsOf, wasEndedByHand } from './store'

/** The products of a plan, with what was picked for them, and for how many pieces. */

const { picking } = billTypes

/** How many pieces more or less than planned can come in from the same materials. */
export const mostYield = 0.1
export const positive = (figure: number) => Math.max(0, figure)

/** For which of the planned pieces a material without a template was picked, and what it cost. */
export interface Layer {
  value: number
  first: number
  pieces: number
}

/** How much of each material some pieces need. */
export type Needs = Map<string, number>

/** A picking for a goods of a plan. `madeBefore`: how many pieces had come in by then. */
type PickedFor = Picked & { madeBefore: number }

/** A goods of a plan. */
export interface Planned {
  ids: string[]
  goods: string
  planned: number
  /** How many have come in, and how many of the planned ones have not. */
  made: number
  open: number
  /** How many pieces the pickings have named, and how many came in before anything was picked for them. */
  named: number
  early: number
  /** For how many they have materials. */
  covered: number
  /** Whether materials that no template names have taken the place of others. */
  hasSubstitutes: boolean
  pickings: PickedFor[]
  /** Whether the pickings have named it as goods that are only resold. */
  isResold: boolean
}

/**
 * For which pieces the materials were picked that no template names. With a template, these are for all pieces that were picked for, such
 * as a tool. Without one, each material is for as many pieces as its pickings name, beginning with the first that had not come in, or
 * that had come in before anything was picked for them. If they name more than planned, all pieces share it.
 */
export function layersOf(pickings: PickedFor[], planned: number): Layer[] {
  if (pickings.some(({ needs }) => needs.size)) {
    const { covered } = piecesCovered(pickings, planned)
    const value = sumUnits(pickings, ({ others }) => sumUnits([...others], ([, one]) => one.value))
    return [{ value, first: 0, pieces: Math.min(planned, covered) || planned }]
  }
  const isEachNamedOnce = sumUnits(pickings, ({ pieces }) => pieces) === planned
  const byMaterial = new Map<string, (Layer & { more: Layer[] })[]>()
  let named = 0
  for (const { others, pieces, madeBefore } of pickings) {
    const next = Math.min(madeBefore, named)
    const first = isEachNamedOnce ? named : next
    named += pieces
    for (const [material, { value }] of others) {
      const layers = byMaterial.get(material) ?? []
      byMaterial.set(material, layers)
      const last = layers.at(-1)
      // A little more of a material is for the same pieces.
      if (last && value / pieces < last.value / last.pieces / 2) last.more.push({ value, first: next, pieces })
      else layers.push({ value, first, pieces, more: [] })
    }
  }
  return [...byMaterial.values()].flatMap((layers) => {
    const pieces = sumUnits(layers, (one) => one.pieces)
    if (pieces > planned)
      return layers.flatMap((one) => [one, ...one.more]).map((one) => ({ ...one, first: 0, pieces: planned }))
    let end = 0
    return layers.flatMap((one): Layer[] => {
      const next = pieces === planned ? end : Math.max(end, one.first)
      const first = next + one.pieces > planned ? end : next
      end = first + one.pieces
      return [{ ...one, first }, ...one.more.map((layer) => ({ ...layer, first: Math.max(first, layer.first) }))].map(
        // If gaps between the layers leave no pieces for the last one, it is for all.
        (layer) =>
          layer.first < planned
            ? { ...layer, pieces: Math.min(layer.pieces, planned - layer.first) }
            : { ...layer, first: 0, pieces: planned },
      )
    })
  })
}

/** What the first pieces take of the materials without a template. */
export const valueUpTo = (layers: Layer[], pieces: number) =>
  sumUnits(layers, (one) => one.value * Math.max(0, Math.min(1, (pieces - one.first) / one.pieces)))

/** Which part of the layers so many pieces take; undefined if there are none. */
export function partOfLayers({ planned, layers }: { planned: number; layers: Layer[] }, pieces: number) {
  const all = valueUpTo(layers, planned)
  return all ? valueUpTo(layers, pieces) / all : undefined
}

/**
 * How much of each material the pieces up to a number need. The template can have changed between the pickings, which are
 * used up one after the other.
 */
export function needsUpTo({ pickings, planned }: Pick<Planned, 'pickings' | 'planned'>, pieces: number): Needs {
  const needs: Needs = new Map()
  let named = 0
  const starts = pickings.map((one) => {
    // One without needs, such as a can of resin that was picked for other products, too, leaves those of the former.
    const start = Math.max(one.madeBefore, named < planned || !one.needs.size ? named : 0)
    named += one.pieces
    return start
  })
  let end = pieces
  for (let index = pickings.length - 1; index >= 0; index--) {
    const first = index ? starts[index] : 0
    if (first >= end) continue
    for (const [id, need] of pickings[index].needs)
      needs.set(id, (needs.get(id) ?? 0) + ((end - first) * need) / pickings[index].pieces)
    end = first
  }
  return needs
}

/** The same for the pieces from one number to another. */
export function needsBetween(product: Planned, first: number, last: number): Needs {
  const needs = needsUpTo(product, last)
  for (const [id, need] of needsUpTo(product, first)) needs.set(id, (needs.get(id) ?? 0) - need)
  return needs
}

/** The sum of what pickings took of each material. */
export function materialsIn(pickings: Picked[]): Map<string, Amount> {
  const materials = new Map<string, Amount>()
  for (const [id, { number, value }] of pickings.flatMap((one) => [...one.materials])) add(materials, id, number, value)
  return materials
}

/**
 * The materials that products lack, though pickings for others of their plan have brought them: these name only what was
 * open then. `lacking`: how much of a material is missing.
 */
export function claimOthers(products: Planned[], lacking: (id: string) => number) {
  const all = products.flatMap(({ pickings }) => pickings.flatMap(({ others }) => [...others]))
  const partOf = memoize((id: string) => {
    const number = sumUnits(all, ([other, one]) => (other === id ? one.number : 0))
    return Math.min(1, positive(lacking(id)) / (number || Infinity))
  })
  const materials = new Map<string, Amount>()
  for (const [id, { number, value }] of all) if (partOf(id)) add(materials, id, partOf(id) * number, partOf(id) * value)
  const without = (others: Picked['others']): Picked['others'] =>
    new Map(
      [...others].flatMap(([id, { number, value }]) => {
        const left = 1 - partOf(id)
        return left ? [[id, { number: left * number, value: left * value }]] : []
      }),
    )
  const pickingsOf = ({ pickings }: Planned) => pickings.map((one) => ({ ...one, others: without(one.others) }))
  return { materials, pickingsOf }
}

/**
 * For how many of the pieces that they name the pickings have materials. The page proposes all open pieces, also to somebody who takes
 * the materials of one day. A little less than needed is thrift.
 */
function piecesCovered(pickings: PickedFor[], planned: number): Pick<Planned, 'covered' | 'hasSubstitutes'> {
  const materials = materialsIn(pickings)
  // A few bottles that are fetched for broken ones, or labels that had run out, name pieces again that are being made.
  const worthOf = (id: string, number: number) => (number * materials.get(id)!.value) / (materials.get(id)!.number || 1)
  let before = 0
  const counted = pickings.filter(({ needs, materials: picked, pieces, madeBefore }) => {
    const needed = sumUnits([...needs], ([id, need]) => (materials.has(id) ? worthOf(id, need) : 0))
    const isLittle = sumUnits([...picked], ([, { value }]) => value) < (1 - mostThrift) * needed
    const isAgain = isLittle && before - madeBefore >= pieces
    if (!isAgain) before += pieces
    return !isAgain
  })
  const named = Math.min(
    planned,
    sumUnits(counted, ({ pieces }) => pieces),
  )
  const needs = [...needsUpTo({ pickings: counted, planned }, named)].filter(([id]) => !isService(id))
  const others = sumUnits(pickings, (one) => sumUnits([...one.others], ([, { value }]) => value))
  const all = { covered: others ? named : 0, hasSubstitutes: false }
  if (!needs.length) return all
  const parts = needs
    .map(([id, need]) => ({ part: (materials.get(id)?.number ?? 0) / need, value: materials.get(id)?.value ?? 0 }))
    .filter(({ part }) => part > 0)
    .sort((one, other) => one.part - other.part)
  if (!parts.length) return all
  const missing = sumUnits(parts, ({ part, value }) => value * positive(1 / part - 1))
  let half = sumUnits(parts, ({ value }) => value) / 2
  const { part } = parts.find(({ value }) => (half -= value) <= 0) ?? parts[0]
  // Somebody has counted out one material for all of them.
  const isRight = parts.some((one) => one.part >= 1) && (part >= mostThrift || others > missing / 2)
  const whole = isRight ? named : wholePieces(named, parts)
  const hasSubstitutes = (isRight || !whole) && others > missing / 2
  return { covered: whole || (hasSubstitutes || part >= mostThrift ? named : part * named), hasSubstitutes }
}

/** How many pieces the pickings name. Cloth and poles that are fetched apart are for the same ones. */
function piecesNamed(pickings: PickedFor[]): number {
  const materials = new Set(pickings.flatMap((one) => [...one.materials.keys(), ...one.others.keys()]))
  const pickingsWith = (id: string) => pickings.filter((one) => one.materials.has(id) || one.others.has(id))
  return Math.max(0, ...[...materials].map((id) => sumUnits(pickingsWith(id), ({ pieces }) => pieces)))
}

/** A bill that moves materials or products for a line of a plan. */
export interface Call {
  bill: string
  line: string
  number: number
  value: number
  /** In the order of costs. */
  place: number
}

/** Returns the receipts of a line of a plan, with the one that is being valued. */
export type Receipts = (planLine: string) => Call[]

export const callsInOrder = (planId: string, planLine: string, kind: number): Call[] =>
  callsOf(planId, planLine, kind).map((call) => ({ ...call, place: placeOf(call.bill) }))

export const piecesOf = (calls: Call[]) => sumUnits(calls, ({ number }) => number)
export const worthOf = (calls: Call[]) => sumUnits(calls, ({ value }) => value)

/** The receipts that brought pieces for which nothing had been picked yet. */
function earlyReceipts(pickings: Call[], receipts: Call[]): Call[] {
  const inOrder = [...receipts].sort((one, other) => one.place - other.place)
  return inOrder.filter(
    ({ place }, index) => piecesOf(inOrder.slice(0, index + 1)) > piecesOf(pickings.filter((one) => one.place < place)),
  )
}

/**
 * What was picked for a plan. The goods that no picking names together with others have their own materials, the others lie
 * together.
 */
export function pickedForPlan(planId: string, receiptsOf: Receipts): Planned[][] {
  const rows = lineRowsOf(planId)
  const isEnded = wasEndedByHand(bills.head(planId)!)
  const pickedBy = pickingReader()
  const pickingsOf = memoize((planLine: string) => callsInOrder(planId, planLine, picking))
  // The same dish can be planned for several days, and nobody cares from which line its materials were called in. But
  // banners to measure have their own pickings.
  const groups = [...new Set(rows.map(({ goods }) => goods))].flatMap((goods) => {
    const lines = rows.filter((one) => one.goods === goods)
    const pickings = lines.flatMap(({ id }) => pickingsOf(id))
    const haveOwn = lines.every(({ id }) => piecesOf(receiptsOf(id)) <= piecesOf(pickingsOf(id)))
    const areApart = haveOwn && new Set(pickings.map(({ bill }) => bill)).size === pickings.length
    return areApart ? lines.map((one) => [one]) : [lines]
  })
  const products = groups.map((lines): Planned => {
    const ids = lines.map(({ id }) => id)
    const receipts = ids.flatMap(receiptsOf)
    const calls = ids.flatMap(pickingsOf).sort((one, other) => one.place - other.place)
    const all = calls.flatMap(({ bill, line, place }): PickedFor[] => {
      const picked = pickedBy(bill).get(line)
      const madeBefore = piecesOf(receipts.filter((one) => one.place < place))
      return picked ? [{ ...picked, madeBefore }] : []
    })
    // If more have come in, the materials that came back were a rest.
    const isForFewer = piecesOf(receipts) <= sumUnits(all, ({ pieces, kept }) => kept * pieces)
    const pickings = all.map((one) => ({ ...one, pieces: isForFewer ? one.kept * one.pieces : one.pieces }))
    // If products were made of none of the materials of their template, this tells nothing about them.
    if (pickings.every(({ materials, others }) => !materials.size && others.size))
      pickings.forEach((one) => (one.needs = new Map()))
    const [planned, made] = [sumUnits(lines, ({ number }) => number), piecesOf(receipts)]
    // Nobody makes what is missing when a user ends the plan: it was spoiled, or a customer has cancelled it.
    const isBack = pickings.some(({ hasReturns, needs, materials }) => hasReturns && !(needs.size && materials.size))
    const isPoorYield = isEnded && (made > 0 || isBack)
    return {
      ids,
      goods: lines[0].goods,
      planned,
      made,
      open: isPoorYield ? Math.min(0, planned - made) : planned - made,
      named: piecesNamed(pickings),
      ...piecesCovered(pickings, Math.max(planned, made)),
      early: piecesOf(earlyReceipts(calls, receipts)),
      pickings,
      isResold: calls.length > 0 && !pickings.length,
    }
  })
  const billsOf = ({ pickings }: Planned) => pickings.map(({ bill }) => bill)
  // What came in without a picking can have been made of the materials of any other, unless it is a service or only resold.
  const isMade = ({ goods, ids }: Planned) =>
    !isService(goods) && !isResold(bills.line<ProductionLine>(planId, ids[0])!)
  const hasUnpicked = products.some((one) => one.made && !one.pickings.length && isMade(one))
  /** How much more of each material was picked for the finished products than they need, less than 0 if some is missing. */
  const spare = products.flatMap((product) =>
    [...(product.open < crumb ? needsUpTo(product, product.made) : [])].map(([id, need]) => {
      const picked = sumUnits(product.pickings, ({ materials }) => materials.get(id)?.number ?? 0)
      return { product, id, need, number: picked - need }
    }),
  )
  const lacking = spare.filter(({ need, number }) => -number > (1 - mostThrift) * need)
  /** Whether a product lacks as much of a material as another one has too much: the rest of a bag of soles has gone into the next shoes. */
  const borrows = (one: Planned, other: Planned) =>
    lacking.some(
      ({ product, id, number }) =>
        product === one &&
        spare.some((rest) => rest.product === other && rest.id === id && rest.number > -mostThrift * number),
    )
  // Paint and the cans that are filled with it have their own materials, unless a picking names both.
  const together: Planned[][] = []
  for (const product of products) {
    const isWith = (one: Planned) =>
      hasUnpicked ||
      billsOf(one).some((bill) => billsOf(product).includes(bill)) ||
      borrows(one, product) ||
      borrows(product, one)
    const joined = together.filter((group) => group.some(isWith))
    const others = together.filter((group) => !joined.includes(group))
    together.splice(0, together.length, ...others, [...joined.flat(), product])
  }
  return together
}

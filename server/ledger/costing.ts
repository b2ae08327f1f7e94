import { roundToCents, shareInCents, sumUnits } from './figures'

/**
 * The moving average cost of one goods in all warehouses. Goods that leave a warehouse take a proportional share of
 * its stock value. Goods that leave below zero are valued at the last known cost and repriced by the next arrival.
 * Every value is rounded to whole cents, so that all sums agree.
 */

export interface StockBalance {
  number: number
  value: number
  /** The cost per basic unit. It is remembered while the warehouse is empty. */
  cost: number
}

export interface Step {
  id: number
  storehouse: string
  number: number
  value: number
  /**
   * Where the value comes from: `typed` on the bill, the `average` cost of the warehouse, or the value with which the
   * same goods left in an earlier step (`source`). With `price` nothing moves, and the stock gets a new cost.
   */
  rule: 'typed' | 'average' | 'source' | 'price'
  /** For `source` the id of the earlier step, for `price` the new cost per basic unit. */
  basis: number
  /** The last known cost per basic unit; null if the warehouse still holds goods after this step. */
  cost: number | null
}

/** The part of a departure for which the warehouse had no goods. */
interface Shortfall {
  step: Step
  number: number
  cost: number
}

/** The stock of the goods in one warehouse while costs are computed. */
interface Shelf extends StockBalance {
  /** The shortfalls that no arrival has covered yet, the oldest first. */
  owed: Shortfall[]
}

const worth = ({ number, cost }: Shortfall) => roundToCents(number * cost)

/**
 * Changes a shortfall, and corrects the value of its step and of the stock. `known` is the value of the goods that have
 * just covered a part of it.
 */
function revalue(shelf: Shelf, owing: Shortfall, known: number, change: Partial<Shortfall>): void {
  const before = worth(owing)
  const correction = before - known - worth(Object.assign(owing, change))
  owing.step.value += correction
  shelf.value += correction
}

function leave(shelf: Shelf, step: Step): void {
  const present = Math.min(-step.number, Math.max(shelf.number, 0))
  const owing = { step, number: -step.number - present, cost: shelf.cost }
  step.value = 0 - (present ? shareInCents(shelf.value, present, shelf.number) : 0) - worth(owing)
  if (owing.number) shelf.owed.push(owing)
}

function arrive(shelf: Shelf, step: Step): void {
  let [left, leftValue] = [step.number, step.value]
  while (left && shelf.owed.length) {
    const [owing] = shelf.owed
    const taken = Math.min(owing.number, left)
    const takenValue = shareInCents(leftValue, taken, left)
    revalue(shelf, owing, takenValue, { number: owing.number - taken })
    if (!owing.number) shelf.owed.shift()
    left -= taken
    leftValue -= takenValue
  }
}

function reprice(shelf: Shelf, step: Step): void {
  const cost = step.basis
  step.value = shelf.number > 0 ? roundToCents(shelf.number * cost) - shelf.value : 0
  shelf.owed.forEach((owing) => revalue(shelf, owing, 0, { cost }))
  shelf.cost = cost
}

/** Values arriving goods at average cost: that of their warehouse or, if it has none, of all that hold stock. */
function averageOf(number: number, shelf: Shelf, all: Shelf[]): number {
  if (shelf.cost > 0 && shelf.number <= 0) return roundToCents(number * shelf.cost)
  const holding = shelf.cost > 0 ? [shelf] : all.filter((other) => other.number > 0)
  const sum = (field: 'number' | 'value') => sumUnits(holding, (other) => other[field])
  return holding.length ? shareInCents(sum('value'), number, sum('number')) : 0
}

/** A step that takes its value from an earlier one. */
interface Follower {
  step: Step
  source: Pick<Step, 'number' | 'value'>
  /** The value of the source when this step was computed. */
  found: number
  /** The value that this step used. In a repeated pass it is the final one of the pass before. */
  taken: number
}

function move(step: Step, shelves: Map<string, Shelf>): void {
  const shelf = shelves.get(step.storehouse) ?? { number: 0, value: 0, cost: 0, owed: [] }
  shelves.set(step.storehouse, shelf)
  if (step.rule === 'average' && step.number > 0) step.value = averageOf(step.number, shelf, [...shelves.values()])

  if (step.rule === 'price') reprice(shelf, step)
  else if (step.number < 0) leave(shelf, step)
  else arrive(shelf, step)

  shelf.number += step.number
  shelf.value += step.value
  if (shelf.number > 0) shelf.cost = shelf.value / shelf.number
  // Also an arrival that only covers a shortfall tells what the goods cost.
  else if (!shelf.number && step.value > 0) shelf.cost = step.value / step.number
  step.cost = shelf.number > 0 ? null : shelf.cost
}

const shelvesOf = (lying: Map<string, StockBalance>) =>
  new Map(
    [...lying].map(([place, { number, value, cost }]): [string, Shelf] => [place, { number, value, cost, owed: [] }]),
  )

export function isAnyNegative(lying: Map<string, Pick<StockBalance, 'number'>>): boolean {
  for (const { number } of lying.values()) if (number < 0) return true
  return false
}

/** Without a limit, goods that are transferred in a circle while stock is below zero could be repriced for ever. */
const mostPasses = 5

/**
 * Computes the value of each step, writes it into the step, and returns the stock of all warehouses afterwards.
 * Goods that leave below zero may be repriced after a transfer or a return has already copied their old value. The
 * steps from the moment when a warehouse is below zero until none is are therefore computed again with the new values,
 * until nothing changes.
 * `earlier` looks up a source that lies before the first step.
 */
export function computeCosts(
  start: Map<string, StockBalance>,
  steps: Step[],
  earlier: (id: number) => Pick<Step, 'number' | 'value'>,
): Map<string, StockBalance> {
  const sources = new Set(steps.filter(({ rule }) => rule === 'source').map(({ basis }) => basis))
  const passed = new Map<number, Step>()
  let shelves = shelvesOf(start)

  function follow(step: Step, repriced: Map<number, number>): Follower {
    const source = passed.get(step.basis) ?? earlier(step.basis)
    const taken = repriced.get(step.id) ?? source.value
    step.value = shareInCents(taken, step.number, source.number)
    return { step, source, found: source.value, taken }
  }

  /** Computes steps from `first` on until no warehouse is below zero; returns the index of the next step. */
  function pass(first: number, followers: Follower[], repriced: Map<number, number>): number {
    let next = first
    while (next < steps.length) {
      const step = steps[next++]
      if (step.rule === 'source') followers.push(follow(step, repriced))
      move(step, shelves)
      if (sources.has(step.id)) passed.set(step.id, step)
      if (!isAnyNegative(shelves)) break
    }
    return next
  }

  const runsShort = ({ storehouse, number }: Step) => (shelves.get(storehouse)?.number ?? 0) + number < 0

  for (let first = 0, next = 0; first < steps.length; first = next) {
    // While no warehouse is below zero, each pass is a single step and needs no copy of the stock.
    const before = isAnyNegative(shelves) || runsShort(steps[first]) ? shelvesOf(shelves) : shelves
    let repriced = new Map<number, number>()
    for (let count = 1; count <= mostPasses; count++) {
      if (count > 1) shelves = shelvesOf(before)
      const followers: Follower[] = []
      next = pass(first, followers, repriced)
      if (followers.every(({ taken, source }) => taken === source.value)) break
      const late = followers.filter(({ found, source }) => found !== source.value)
      repriced = new Map(late.map(({ step, source }) => [step.id, source.value]))
    }
  }
  return shelves
}

import { cents, centsOf, sumUnits } from './figures'

/**
 * Moving average cost of one goods in all its warehouses: what leaves takes its part of the value that lies there.
 * What leaves before it has come is worth the last known cost, until the goods arrive and tell their own.
 * Every value is one of whole cents, so that sums of any kind agree.
 */

export interface Lying {
  number: number
  value: number
  /** Of one basic unit; remembered while nothing is there. */
  cost: number
}

export interface Step {
  id: number
  storehouse: string
  number: number
  value: number
  /**
   * Where the value comes from. It is typed on the bill, the average of the warehouse, or what the same goods were
   * worth when they left with an earlier step; or nothing moves, and what lies there gets a new price.
   */
  rule: 'typed' | 'average' | 'source' | 'price'
  /** The id of that earlier step, or that price. */
  basis: number
  /** The last known cost, when the step leaves nothing in its warehouse that could tell it. */
  cost: number | null
}

interface Owing {
  step: Step
  number: number
  cost: number
}

interface Shelf extends Lying {
  /** What has left before it came, the oldest first. */
  owed: Owing[]
}

const worth = ({ number, cost }: Owing) => cents(number * cost)

function recount(shelf: Shelf, owing: Owing, known: number, change: Partial<Owing>): void {
  const before = worth(owing)
  const correction = before - known - worth(Object.assign(owing, change))
  owing.step.value += correction
  shelf.value += correction
}

function leave(shelf: Shelf, step: Step): void {
  const present = Math.min(-step.number, Math.max(shelf.number, 0))
  const owing = { step, number: -step.number - present, cost: shelf.cost }
  step.value = 0 - (present ? centsOf(shelf.value, present, shelf.number) : 0) - worth(owing)
  if (owing.number) shelf.owed.push(owing)
}

function arrive(shelf: Shelf, step: Step): void {
  let [left, leftValue] = [step.number, step.value]
  while (left && shelf.owed.length) {
    const [owing] = shelf.owed
    const taken = Math.min(owing.number, left)
    const takenValue = centsOf(leftValue, taken, left)
    recount(shelf, owing, takenValue, { number: owing.number - taken })
    if (!owing.number) shelf.owed.shift()
    left -= taken
    leftValue -= takenValue
  }
}

function reprice(shelf: Shelf, step: Step): void {
  const cost = step.basis
  step.value = shelf.number > 0 ? cents(shelf.number * cost) - shelf.value : 0
  shelf.owed.forEach((owing) => recount(shelf, owing, 0, { cost }))
  shelf.cost = cost
}

/** A warehouse that knows no cost goes by those that hold some. */
function averageOf(number: number, shelf: Shelf, all: Shelf[]): number {
  if (shelf.cost > 0 && shelf.number <= 0) return cents(number * shelf.cost)
  const holding = shelf.cost > 0 ? [shelf] : all.filter((other) => other.number > 0)
  const sum = (field: 'number' | 'value') => sumUnits(holding, (other) => other[field])
  return holding.length ? centsOf(sum('value'), number, sum('number')) : 0
}

/** Goods that take the value of an earlier step. */
interface Follower {
  step: Step
  source: Pick<Step, 'number' | 'value'>
  /** What the source was worth at the follower's turn, and the value that the follower has taken as its. */
  found: number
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
  // Goods that had all left before they came still tell what the next ones cost.
  else if (!shelf.number && step.value > 0) shelf.cost = step.value / step.number
  step.cost = shelf.number > 0 ? null : shelf.cost
}

const shelvesOf = (lying: Map<string, Lying>) =>
  new Map(
    [...lying].map(([place, { number, value, cost }]): [string, Shelf] => [place, { number, value, cost, owed: [] }]),
  )

export function isShort(lying: Map<string, Pick<Lying, 'number'>>): boolean {
  for (const { number } of lying.values()) if (number < 0) return true
  return false
}

/** Goods that go round in circles while they are short could be repriced for ever. */
const mostPasses = 5

/**
 * Works through the steps, writes their values into them, and answers what lies in the warehouses afterwards.
 * What leaves before it has come may be repriced after its value has travelled on. The steps from the moment when a
 * warehouse runs short until none is are therefore worked through again, now with the values that the pass before
 * has found in the end, until nothing changes.
 * `earlier` finds a source that lies before the first step.
 */
export function workOutCosts(
  start: Map<string, Lying>,
  steps: Step[],
  earlier: (id: number) => Pick<Step, 'number' | 'value'>,
): Map<string, Lying> {
  const sources = new Set(steps.filter(({ rule }) => rule === 'source').map(({ basis }) => basis))
  const passed = new Map<number, Step>()
  let shelves = shelvesOf(start)

  function follow(step: Step, repriced: Map<number, number>): Follower {
    const source = passed.get(step.basis) ?? earlier(step.basis)
    const taken = repriced.get(step.id) ?? source.value
    step.value = centsOf(taken, step.number, source.number)
    return { step, source, found: source.value, taken }
  }

  /** From one step until no warehouse is short; answers where that is. */
  function pass(first: number, followers: Follower[], repriced: Map<number, number>): number {
    let next = first
    while (next < steps.length) {
      const step = steps[next++]
      if (step.rule === 'source') followers.push(follow(step, repriced))
      move(step, shelves)
      if (sources.has(step.id)) passed.set(step.id, step)
      if (!isShort(shelves)) break
    }
    return next
  }

  const runsShort = ({ storehouse, number }: Step) => (shelves.get(storehouse)?.number ?? 0) + number < 0

  for (let first = 0, next = 0; first < steps.length; first = next) {
    // Nearly every step is a pass of its own, and is worked through once.
    const before = isShort(shelves) || runsShort(steps[first]) ? shelvesOf(shelves) : shelves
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

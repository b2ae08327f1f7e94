import { roundToCents, shareInCents, sumUnits } from './units'

/**
 * Computes the moving average cost of one goods in all warehouses. Goods that leave a warehouse take a proportional
 * share of its stock value. If the stock falls below zero, the missing goods are valued at the last known cost, and
 * revalued when the next goods arrive. Every value is rounded to whole cents, so that all sums agree.
 */

export interface StockBalance {
  number: number
  value: number
  /** The cost per basic unit. It is remembered while the warehouse is empty. */
  cost: number
}

/** A stock movement whose value is computed. */
export interface Step {
  id: number
  storehouse: string
  number: number
  value: number
  /**
   * Where the value comes from: `typed` on the bill, the `average` cost of the warehouse, or the value with which the
   * same goods left in an earlier step (`source`). Goods that arrive without any of these take their `known` cost, as
   * they did at `average` cost in older versions. The value of `made` goods is worked out from what went into them, and
   * stays here, as a typed one. With `price` no goods move, and the stock gets a new cost. With
   * `missing` it gets one only if it has none, since a receipt without a price can be completed later.
   */
  rule: 'typed' | 'made' | 'average' | 'known' | 'source' | 'price' | 'missing'
  /**
   * For `source` the id of the earlier step, for `price` and `missing` the new cost per basic unit, and for `known` the
   * cost per basic unit of goods that never had one.
   */
  basis: number
  /** The last known cost per basic unit; null if the warehouse still holds goods after this step. */
  cost: number | null
}

/** The part of a departure that the warehouse did not have in stock. */
interface Shortfall {
  step: Step
  number: number
  cost: number
}

/** The stock of the goods in one warehouse while costs are computed. */
interface WarehouseStock extends StockBalance {
  /** The shortfalls that no arrival has covered yet, the oldest first. */
  shortfalls: Shortfall[]
}

const shortfallValue = ({ number, cost }: Shortfall) => roundToCents(number * cost)

/**
 * Changes a shortfall, and corrects the value of its step and of the stock. `coveredValue` is the value of the goods
 * that have just covered a part of it.
 */
function changeShortfall(
  stock: WarehouseStock,
  shortfall: Shortfall,
  change: Partial<Shortfall>,
  coveredValue = 0,
): void {
  const before = shortfallValue(shortfall)
  const correction = before - coveredValue - shortfallValue(Object.assign(shortfall, change))
  shortfall.step.value += correction
  stock.value += correction
}

/** Missing goods have the known cost of their warehouse, else the value that `valueElsewhere` tells for their number. */
function valueDeparture(stock: WarehouseStock, step: Step, valueElsewhere: (number: number) => number): void {
  const available = Math.min(-step.number, Math.max(stock.number, 0))
  const number = -step.number - available
  const shortfall = { step, number, cost: stock.cost || (number && valueElsewhere(number) / number) }
  step.value = 0 - (available ? shareInCents(stock.value, available, stock.number) : 0) - shortfallValue(shortfall)
  if (shortfall.number) stock.shortfalls.push(shortfall)
}

/** Covers the shortfalls of a warehouse with arriving goods, the oldest first, and revalues them. */
function coverShortfalls(stock: WarehouseStock, { number, value }: Step): void {
  let [left, leftValue] = [number, value]
  while (left && stock.shortfalls.length) {
    const [shortfall] = stock.shortfalls
    const covered = Math.min(shortfall.number, left)
    const coveredValue = shareInCents(leftValue, covered, left)
    changeShortfall(stock, shortfall, { number: shortfall.number - covered }, coveredValue)
    if (!shortfall.number) stock.shortfalls.shift()
    left -= covered
    leftValue -= coveredValue
  }
}

/** Sets the last known cost of a warehouse, and that of its open shortfalls that have none. */
function setKnownCost(stock: WarehouseStock, cost: number): void {
  stock.shortfalls.forEach((shortfall) => shortfall.cost || changeShortfall(stock, shortfall, { cost }))
  stock.cost = cost
}

/** Gives the stock of a warehouse a new cost, which is also that of goods that left without one. */
function setCost(stock: WarehouseStock, step: Step): void {
  const cost = step.basis
  step.value = stock.number > 0 ? roundToCents(stock.number * cost) - stock.value : 0
  setKnownCost(stock, cost)
}

/**
 * The value of goods at average cost. If their warehouse has no known cost, it is the average of all warehouses that
 * hold stock. If there are none, `costElsewhere` tells the cost per basic unit.
 */
function valueAtAverage(
  number: number,
  stock: WarehouseStock,
  all: WarehouseStock[],
  costElsewhere: () => number,
): number {
  if (stock.cost > 0 && stock.number <= 0) return roundToCents(number * stock.cost)
  const stocked = stock.cost > 0 ? [stock] : all.filter((other) => other.number > 0)
  const sum = (field: 'number' | 'value') => sumUnits(stocked, (one) => one[field])
  return stocked.length ? shareInCents(sum('value'), number, sum('number')) : roundToCents(number * costElsewhere())
}

/**
 * Computes the value of a step, unless it is typed or comes from a source, and updates the stock of its warehouse.
 * `lastCost` tells the last known cost in any warehouse.
 */
function applyStep(step: Step, stocks: Map<string, WarehouseStock>, lastCost: () => number): void {
  const stock = stocks.get(step.storehouse) ?? { number: 0, value: 0, cost: 0, shortfalls: [] }
  stocks.set(step.storehouse, stock)
  if (step.number > 0 && (step.rule === 'average' || step.rule === 'known')) {
    const costElsewhere = () => (step.rule === 'known' ? lastCost() || step.basis : 0)
    step.value = valueAtAverage(step.number, stock, [...stocks.values()], costElsewhere)
  }

  if (step.rule === 'missing' && stock.cost > 0) step.value = 0
  else if (step.rule === 'price' || step.rule === 'missing') setCost(stock, step)
  else if (step.number < 0)
    valueDeparture(stock, step, (number) => valueAtAverage(number, stock, [...stocks.values()], lastCost))
  else coverShortfalls(stock, step)

  stock.number += step.number
  stock.value += step.value
  if (stock.number > 0) stock.cost = stock.value / stock.number
  // An arrival that only covers a shortfall also sets the last known cost.
  else if (!stock.number && step.value > 0) stock.cost = step.value / step.number
  // So does one that covers a part of it, if no cost was known.
  else if (!stock.cost && step.value > 0) setKnownCost(stock, step.value / step.number)
  step.cost = stock.number > 0 ? null : stock.cost
}

const withoutShortfalls = (balances: Map<string, StockBalance>) =>
  new Map(
    [...balances].map(([storehouse, { number, value, cost }]): [string, WarehouseStock] => [
      storehouse,
      { number, value, cost, shortfalls: [] },
    ]),
  )

/** Whether the stock of any warehouse is below zero. */
export function isAnyNegative(balances: Map<string, Pick<StockBalance, 'number'>>): boolean {
  for (const { number } of balances.values()) if (number < 0) return true
  return false
}

/** A step with the rule `source`, which takes its value from an earlier step. */
interface SourcedStep {
  step: Step
  source: Pick<Step, 'number' | 'value'>
  /** The value of the source when this step was computed. It may be revalued afterwards. */
  sourceValue: number
  /** The source value that this step used. In a repeated pass it is the final one of the pass before. */
  usedValue: number
}

/** Without a limit, goods that are transferred in a circle while stock is below zero could be revalued for ever. */
const maxPasses = 5

/**
 * Computes the value of each step, writes it into the step, and returns the stock of all warehouses afterwards.
 *
 * Goods that leave below zero may be revalued after a transfer or a return has already copied their old value. Steps
 * during which any warehouse is below zero are therefore computed again with the new values, until nothing changes.
 *
 * `findEarlier` looks up a source that lies before the first step, and `findLastCost` the last known cost before it.
 */
export function computeCosts(
  start: Map<string, StockBalance>,
  steps: Step[],
  findEarlier: (id: number) => Pick<Step, 'number' | 'value'>,
  findLastCost = () => 0,
): Map<string, StockBalance> {
  const sourceIds = new Set(steps.filter(({ rule }) => rule === 'source').map(({ basis }) => basis))
  const computedSources = new Map<number, Step>()
  let stocks = withoutShortfalls(start)
  /** The last known cost in any warehouse; undefined until it is needed or a step leaves a warehouse without goods. */
  let lastCost: number | undefined
  const readLastCost = () => (lastCost ??= findLastCost())

  function takeSourceValue(step: Step, revalued: Map<number, number>): SourcedStep {
    const source = computedSources.get(step.basis) ?? findEarlier(step.basis)
    const usedValue = revalued.get(step.id) ?? source.value
    step.value = shareInCents(usedValue, step.number, source.number)
    return { step, source, sourceValue: source.value, usedValue }
  }

  /**
   * Computes steps from the index `first` on until no warehouse is below zero. Adds those with a source to `sourced`,
   * and returns the index of the next step.
   */
  function computePass(first: number, sourced: SourcedStep[], revalued: Map<number, number>): number {
    let next = first
    while (next < steps.length) {
      const step = steps[next++]
      if (step.rule === 'source') sourced.push(takeSourceValue(step, revalued))
      applyStep(step, stocks, readLastCost)
      if (step.cost && step.cost > 0) lastCost = step.cost
      if (sourceIds.has(step.id)) computedSources.set(step.id, step)
      if (!isAnyNegative(stocks)) break
    }
    return next
  }

  const fallsBelowZero = ({ storehouse, number }: Step) => (stocks.get(storehouse)?.number ?? 0) + number < 0

  for (let first = 0, next = 0; first < steps.length; first = next) {
    // While no warehouse is below zero, each pass is a single step and needs no copy of the stock.
    const before = isAnyNegative(stocks) || fallsBelowZero(steps[first]) ? withoutShortfalls(stocks) : stocks
    const costBefore = lastCost
    /** The final values of revalued sources, by the id of the step that takes its value from them. */
    let revalued = new Map<number, number>()
    for (let pass = 1; pass <= maxPasses; pass++) {
      if (pass > 1) [stocks, lastCost] = [withoutShortfalls(before), costBefore]
      const sourced: SourcedStep[] = []
      next = computePass(first, sourced, revalued)
      if (sourced.every(({ usedValue, source }) => usedValue === source.value)) break
      const outdated = sourced.filter(({ sourceValue, source }) => sourceValue !== source.value)
      revalued = new Map(outdated.map(({ step, source }) => [step.id, source.value]))
    }
  }
  return stocks
}

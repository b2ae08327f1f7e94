import { cents, centsOf } from './figures'

/**
 * Moving average cost: goods that leave take their part of the value that lies there.
 * What leaves before it has come is worth the last known cost, until the goods arrive and tell their own.
 * Every value is one of whole cents, so that sums of any kind agree.
 */

export interface Lying {
  number: number
  value: number
  /** Of one basic unit; remembered while nothing is there. */
  cost: number
}

/** A movement. What comes in brings its value; what leaves is given one here. */
export interface Step {
  number: number
  value: number
  /** Nothing moves: the user has told what goods without a cost are worth. */
  price: number | null
}

interface Owing {
  step: Step
  number: number
  cost: number
}

const worth = ({ number, cost }: Owing) => cents(number * cost)

/** Works through the movements, writes their values into them and answers what lies there afterwards. */
export function workOutCosts({ number, value, cost }: Lying, steps: Step[]): Lying {
  let owed: Owing[] = []
  const recount = (owing: Owing, known: number, change: Partial<Owing>) => {
    const before = worth(owing)
    const correction = before - known - worth(Object.assign(owing, change))
    owing.step.value += correction
    value += correction
  }

  function leave(step: Step) {
    const present = Math.min(-step.number, Math.max(number, 0))
    const owing = { step, number: -step.number - present, cost }
    step.value = -(present ? centsOf(value, present, number) : 0) - worth(owing)
    if (owing.number) owed.push(owing)
  }

  function arrive(step: Step) {
    let [left, leftValue] = [step.number, step.value]
    for (const owing of owed) {
      const taken = Math.min(owing.number, left)
      const takenValue = taken ? centsOf(leftValue, taken, left) : 0
      recount(owing, takenValue, { number: owing.number - taken })
      left -= taken
      leftValue -= takenValue
    }
    owed = owed.filter((owing) => owing.number)
  }

  function tellCost(step: Step, price: number) {
    step.value = number > 0 ? cents(number * price) - value : 0
    owed.forEach((owing) => recount(owing, 0, { cost: price }))
    cost = price
  }

  for (const step of steps) {
    if (step.price !== null) tellCost(step, step.price)
    else if (step.number < 0) leave(step)
    else arrive(step)
    number += step.number
    value += step.value
    if (number > 0) cost = value / number
  }
  return { number, value, cost }
}

/*
 * Pins how money is spread over open amounts in list order, with credits used in full.
 */
import { expect, test } from 'vitest'
import { allocate } from './allocation'

// With 900 and a later credit of 200 there is 1100 to spend: 1000 for the first bill and 100 for
// the last. A refund of 90 against a credit of 50 leaves -40, which counts as nothing. In the case
// with cents, plain subtraction would give the second bill 0.19999999999999998.
test.for([
  { name: 'the last bill gets the remaining money', money: 150, openAmounts: [120, 60], allocated: [120, 30] },
  { name: 'an early large bill comes before small ones', money: 50, openAmounts: [500, 20, 30], allocated: [50, 0, 0] },
  {
    name: 'money that just covers a bill leaves nothing for the next',
    money: 30,
    openAmounts: [30, 30],
    allocated: [30, 0],
  },
  { name: 'too much money stays unallocated', money: 70, openAmounts: [-40, 100], allocated: [-40, 100] },
  { name: 'a credit pays a bill without any money', money: 0, openAmounts: [-50, 80], allocated: [-50, 50] },
  {
    name: 'a credit counts for the bills before it',
    money: 900,
    openAmounts: [1000, -200, 900],
    allocated: [1000, -200, 100],
  },
  { name: 'a refund larger than the credits pays no bill', money: -90, openAmounts: [-50, 80], allocated: [-50, 0] },
  { name: 'a settled bill gets nothing', money: 10, openAmounts: [0, 10], allocated: [0, 10] },
  { name: 'amounts with cents are exact', money: 0.3, openAmounts: [0.1, 0.2, 0.05], allocated: [0.1, 0.2, 0] },
])('$name', ({ money, openAmounts, allocated }) => {
  expect(allocate(money, openAmounts)).toEqual(allocated)
})

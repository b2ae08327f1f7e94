import { expect, test } from 'vitest'
import { allocate } from './allocation'

test.for([
  { name: 'the last bill takes what is left', money: 150, rests: [120, 60], taken: [120, 30] },
  { name: 'an early large bill comes before small ones', money: 50, rests: [500, 20, 30], taken: [50, 0, 0] },
  { name: 'money that just covers a bill leaves nothing', money: 30, rests: [30, 30], taken: [30, 0] },
  { name: 'too much money stays unallocated', money: 70, rests: [-40, 100], taken: [-40, 100] },
  { name: 'a credit pays without any money', money: 0, rests: [-50, 80], taken: [-50, 50] },
  { name: 'a credit counts for the bills before it', money: 900, rests: [1000, -200, 900], taken: [1000, -200, 100] },
  { name: 'a refund larger than the credits pays no bill', money: -90, rests: [-50, 80], taken: [-50, 0] },
  { name: 'a settled bill takes nothing', money: 10, rests: [0, 10], taken: [0, 10] },
  { name: 'cents come out even', money: 0.3, rests: [0.1, 0.2, 0.05], taken: [0.1, 0.2, 0] },
])('$name', ({ money, rests, taken }) => {
  expect(allocate(money, rests)).toEqual(taken)
})

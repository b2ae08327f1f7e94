/*
 * Checks a batch change from the rules to the question put to the user: `adjust` computes new
 * figures, `faultOf` checks their range, and `unseenChanges` names the changed fields that the
 * page does not show. The cases share one goods whose prices are a text, a number and an empty
 * text, so mixed forms are covered.
 */
import { expect, test } from 'vitest'
import { adjust, adjustable, faultOf, firstAdjustments, modes, unseenChanges, type Adjustment } from './batchPrices'

/**
 * `presetBidPrice` is missing, so a rule based on it starts from 0.
 */
const goods = { id: 'g1', goodsName: '扳手', retailPrice: '12.30', presetPriceOne: 10, presetPriceTwo: '' }

// A division gives a text with four decimals. With a divisor of 0 it keeps the base, here 10, and
// an empty base becomes 0.
test.each<[Omit<Adjustment, 'field'>, number | string]>([
  [{ base: 'current', operator: '+', value: 0 }, 12.3],
  [{ base: 'current', operator: '-', value: 1 }, '11.30'],
  [{ base: 'current', operator: '×', value: 0 }, 0],
  [{ base: 'current', operator: '×', value: '1.1' }, 13.53],
  [{ base: 'presetPriceOne', operator: '÷', value: 3 }, '3.3333'],
  [{ base: 'presetPriceOne', operator: '÷', value: 0 }, 10],
  [{ base: 'presetPriceTwo', operator: '÷', value: 3 }, 0],
  [{ base: 'presetBidPrice', operator: '+', value: 5 }, 5],
])('the rule %j results in the price %j', (rule, price) => {
  expect(adjust(goods, [{ field: 'retailPrice', ...rule }])).toEqual({ retailPrice: price })
})

test('the initial rules leave the discounts unchanged', () => {
  const record = { ...goods, discountRatioOne: '80', discountRatioTwo: '95.5' }
  const reduced = adjustable(record, modes.discount)
  expect(adjust(reduced, firstAdjustments(modes.discount))).toEqual({ discountRatioOne: 80, discountRatioTwo: 95.5 })
})

test('a price or discount out of range is refused with the title of its field', () => {
  expect(faultOf({ discountRatioOne: 100, discountRatioTwo: 120 }, modes.discount)).toBe('预设折扣二调整后不能大于100!')
  expect(faultOf({ retailPrice: 120, presetPriceOne: '-0.01' }, modes.price)).toBe('预设售价一调整后不能小于0!')
  // The missing preset prices become NaN, for which both comparisons are false, so they cause no
  // message.
  expect(faultOf({ retailPrice: 120 }, modes.price)).toBeUndefined()
})

type Rules = Partial<Record<Adjustment['field'], Partial<Adjustment>>>
const cleared = { operator: '×', value: 0 } as const

test.each<[string, Rules, string]>([
  ['a price that was 0 before', { presetPriceTwo: cleared }, ''],
  ['the price that is shown', { presetPriceOne: { value: 3 } }, ''],
  ['another price', { retailPrice: { value: 3 }, presetPriceOne: { value: 3 } }, '零售价'],
  ['all prices', { retailPrice: cleared, presetPriceOne: cleared, presetPriceTwo: { value: 3 } }, '零售价、预设售价二'],
])('a batch change of %s asks only about what the user does not see', (_, changes, unseen) => {
  // A field without an entry in `changes` keeps its neutral rule, which adds 0.
  const rules = firstAdjustments(modes.price).map((rule) => ({ ...rule, ...changes[rule.field] }))
  const adjusted = [goods, { ...goods, presetPriceOne: 0 }].map((one) => ({ goods: one, figures: adjust(one, rules) }))
  expect(unseenChanges(adjusted, modes.price, 'presetPriceOne')).toBe(unseen)
})

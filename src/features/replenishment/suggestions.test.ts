/*
 * Checks how a typed figure changes a suggestion and its cost, and how suggestions are divided
 * into bills.
 */
import { expect, test } from 'vitest'
import { billsOf, withFigure, type Suggestion } from './suggestions'

/**
 * The cost of 9 is deliberately not 2 × 1.1, so a test can tell whether it was computed again.
 */
const row = (given: Partial<Suggestion>) =>
  ({ purchaseNumber: 2, purchasePrice: 1.1, estimatePurchaseFund: 9, ...given }) as Suggestion

// A minus sign is dropped: `-3` gives 3 × 1.1 = 3.3. The planned production number leaves the cost
// at 9, and a hidden price keeps it hidden.
test.each([
  [{}, 'purchaseNumber', '-3', { purchaseNumber: 3, estimatePurchaseFund: 3.3 }],
  [{}, 'purchaseNumber', '', { purchaseNumber: 0, estimatePurchaseFund: 0 }],
  [{}, 'purchasePrice', '0.35', { estimatePurchaseFund: 0.7 }],
  [{}, 'suggestPlanProductionNumber', '5', { suggestPlanProductionNumber: 5, estimatePurchaseFund: 9 }],
  [
    { purchasePrice: '******', estimatePurchaseFund: '******' },
    'purchaseNumber',
    '3',
    { estimatePurchaseFund: '******' },
  ],
])('%o with %s typed as "%s"', (given, field, typed, figures) => {
  expect(withFigure(row(given), field, typed)).toMatchObject(figures)
})

// Null and an empty text both count as no supplier. Their bill comes second because the first such
// row does.
test('each supplier gets one bill, and the rows without a supplier share one', () => {
  const rows = ['b', null, 'a', 'b', ''].map((companyId, index) => row({ id: String(index), companyId }))
  expect(
    billsOf(rows, 'w1').map(({ title, companyId, list }) => [title, companyId, list.map(({ id }) => id).join()]),
  ).toEqual([
    ['单据1', 'b', '0,3'],
    ['单据2', '', '1,4'],
    ['单据3', 'a', '2'],
  ])
})

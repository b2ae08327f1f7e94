/*
 * Checks how formulas are computed into the result fields of a line and how they are shown as
 * text. Formulas are written plainly here and turned into the stored tokens by a helper.
 */
import { expect, test } from 'vitest'
import { getFormulaText, updateResultByFormula } from './formula'

/** The stored form of a formula. As on the number pad, a field is one token, and so is each digit. */
function tokens(formula: string) {
  // `extendValue1` stays one key, but 1.5 becomes '1', '.' and '5', so the code under test has to
  // join the digits again.
  const keys = formula.match(/[a-z]\w*|./gi) ?? []
  return JSON.stringify(keys.map((key) => ({ text: key, props: /\d/.test(key[0]) ? Number(key) : key })))
}

/**
 * The old values show that stale results are cleared. The id is text on the line and a number in
 * the list, and must still match.
 */
function results(formula: string, values: object) {
  const line: Record<string, unknown> = { formulaId: '7', formulaList: [{ id: 7, formulaJson: tokens(formula) }] }
  Object.assign(line, { extendValue1: 'old', extendValue2: 'old' }, values)
  updateResultByFormula(line)
  return [1, 2, 3, 4, 5].map((place) => line[`extendValue${place}`])
}

// A final subtraction gives text, as `accSub` does, other operators numbers. Equal ranks go from
// left to right, even for powers: 2^3^2 is 8^2 = 64. A stray ')' leaves tokens over and empties
// the result.
test.each([
  ['number*salePrice', 3, '2.5', 7.5],
  ['number*salePrice', 3, 1.15, 3.45],
  ['number-salePrice', 0.3, 0.2, '0.1'],
  ['number+salePrice', '0.1', '0.2', 0.3],
  ['number+salePrice*2', 1, 2, 5],
  ['number-salePrice-2', 10, 3, '5'],
  ['(number+2)*1.5', 3, 0, 7.5],
  ['number*100', 3, 0, 300],
  ['number/salePrice', 0.3, 0.1, 3],
  ['number^2', 1.1, 0, 1.21],
  ['number*.5+5.', 3, 0, 6.5],
  ['2^number^salePrice', 3, 2, 64],
  ['-number', 3, 0, '-3'],
  ['number*-salePrice+1', 3, 2, -5],
  ['(number+2', 3, 0, 5],
  ['number+2)*3', 3, 0, ''],
  ['number/salePrice+1', 3, 0, Infinity],
  ['number+discountRate+extendValue1', 3, 0, 3],
  ['number+norms', 3, 0, 3],
  ['number', '3', 0, '3'],
])('%s with %s and %s', (expression, number, salePrice, result) => {
  const values = { number, salePrice, norms: '500ml' }
  expect(results(`${expression}=extendValue2`, values)).toEqual(['', result, '', '', ''])
})

// A complete formula has something before its only '=', and exactly one result field after it.
test.each(['number+2', 'number=', '=extendValue1', 'number=extendValue1=extendValue2', 'number+1=salePrice'])(
  '%s is not a complete formula, so all results are empty',
  (formula) => {
    expect(results(formula, { number: 3 })).toEqual(['', '', '', '', ''])
  },
)

test('the text of a formula contains the current titles of its columns', () => {
  // `extendField2` has no column below, so its own token text remains. The custom title of
  // `number` is ignored, because only extension columns supply titles.
  const line = { formulaList: [{ id: 7, formulaJson: tokens('number*1.5+extendField1-extendField2=extendValue1') }] }
  const columns = [
    { props: 'number', morenName: '数量', zidingyiName: '件数' },
    { props: 'extendField1', morenName: '扩展1', zidingyiName: '长度' },
    { props: 'extendValue1', morenName: '结果1', zidingyiName: '' },
  ]
  const text = '数量*1.5+长度-extendField2=结果1'
  expect(getFormulaText('7', line, columns)).toBe(text)
  expect(getFormulaText('7', line, Object.fromEntries(columns.map((column) => [column.props, column])))).toBe(text)
  expect(getFormulaText('8', line, columns)).toBe('')
})

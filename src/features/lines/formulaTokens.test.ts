/*
 * Checks by examples which fields a growing formula still accepts, and how it is written to JSON
 * and read back.
 */
import { expect, test } from 'vitest'
import { formulaFields, mayAdd, mayReplace, readTokens, writeTokens, type Token } from './formulaTokens'

/**
 * Both states are false, yet the fields are offered: `formulaFields` does not ask whether a column
 * is visible.
 */
const column = (props: string, morenName: string, zidingyiName = '') => ({
  props,
  morenName,
  zidingyiName,
  morenState: false,
  zidingyiState: false,
})
const fields = formulaFields([column('extendValue1', '明细扩展数值一', '总重'), column('extendField1', '扩展一')])
const field = (props: string) => fields.find((entry) => entry.props === props)!
const key = (text: number | string): Token => ({ text, props: text })

test('a field can be used only once, and a result field only after the equals sign', () => {
  const open = [field('number'), key('*'), key(2)]
  const complete = [...open, key('=')]
  const offered = (tokens: Token[]) =>
    ['number', 'salePrice', 'extendField1', 'extendValue1'].map((props) => mayAdd(field(props), tokens))
  expect(offered(open)).toEqual([false, true, true, false])
  // The equals sign turns the offer round: even the unused 单价 is refused, and only the result
  // field is left.
  expect(offered(complete)).toEqual([false, false, false, true])
  expect(mayReplace(field('number'), field('salePrice'), complete)).toBe(true)
  expect(mayReplace(field('number'), field('extendValue1'), complete)).toBe(false)
})

test('a stored formula is shown with the current column titles', () => {
  const { formula, formulaJson } = writeTokens([field('number'), key('*'), key(2), key('='), field('extendValue1')])
  expect(formula).toBe('数量*2=总重')
  // The JSON still holds 总重. The title is looked up again by `props`, while a token that matches
  // no field, such as `*`, keeps its text.
  expect(readTokens(formulaJson, formulaFields([column('extendValue1', '重量')])).at(-1)!.text).toBe('重量')
  expect(readTokens(undefined, fields)).toEqual([])
})

/*
 * Checks that lookups in large or repetitive catalogues stay both strict and fast, through the
 * matcher and the candidate list built on it.
 */
import { expect, test } from 'vitest'
import { candidateFinder, goodsMatcher } from './matching'

const catalogue = (names: string[]) => names.map((goodsName) => ({ goodsName, specs: '', codes: [] }))

test('among thousands of goods that share all words, a name needs its size', () => {
  const matchOf = goodsMatcher(catalogue(Array.from({ length: 3000 }, (_, index) => `不锈钢螺栓 M${index} 20mm`)))
  expect(matchOf('螺栓不锈钢M2999')).toMatchObject({ goods: [{ goodsName: '不锈钢螺栓 M2999 20mm' }], isSure: true })
  // 2cm equals the 20mm that all 3000 share, so candidates exceed the 500 compared and nothing is
  // sure.
  expect(matchOf('不锈钢螺栓2cm').isSure).toBe(false)
})

const pairs = '甲乙'.repeat(8)
// Each of these once took minutes, or all memory.
test.each([
  [
    'synonyms for most of its words',
    '螺丝刀钢丝钳膨胀螺栓螺母垫圈扎线带合页自攻螺丝单开双开插线板电工胶布球泡灯铜线测电笔水龙头生料带',
  ],
  ['very many ways to cut it into the words of a goods', `${pairs}丙${pairs}丙${pairs}`],
])('a name with %s is looked up at once', (_, name) => {
  const start = performance.now()
  // In the second case both 丙 are found, but isMadeOf rejects them as single characters inside 丁丙.
  expect(candidateFinder(catalogue([`${pairs}${pairs}${pairs} 丁丙 丁丙`]))(name)).toEqual([])
  expect(performance.now() - start).toBeLessThan(1000)
})

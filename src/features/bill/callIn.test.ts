/*
 * Checks when calling in lines leads to a question about repeated goods. Each case passes a bill
 * numbered OWN to `repeatedIn` as a delivery and compares the whole text, where empty means no
 * question.
 */
import { billTypes } from '@rules/bill/numbers'
import { expect, test } from 'vitest'
import { repeatedIn } from './callIn'

const { delivery, purchaseOrder } = billTypes
const calling = (callDocumentId: string, goodsName = '木箱', calledIn?: Record<string, string>) => ({
  callDocumentId,
  callDocumentType: '5',
  goodsName,
  calledIn,
})

// In the last case, five lines carry four different names, so three are listed and 等 stands for
// the rest. Line a counts as 本单 although it also names X2.
test.each([
  ['new goods', [], [calling('a')], ''],
  ['goods that the bill has', [calling('a')], [calling('a'), calling('b', '钉子')], '木箱已在本单中，会重复。'],
  ['goods of another bill', [], [calling('a', '木箱', { [delivery]: 'X2' })], '木箱已在X2中，会重复。'],
  ['goods that the stored bill had', [], [calling('a', '木箱', { [delivery]: 'OWN' })], ''],
  ['goods that are bought for the order', [], [calling('a', '木箱', { [purchaseOrder]: 'X2' })], ''],
  [
    'goods of several bills',
    [calling('a')],
    ['a', 'b', 'c', 'd', 'e'].map((id, index) => calling(id, `${index % 4}号`, { [delivery]: 'X2' })),
    '0号、1号、2号等已在本单、X2中，会重复。',
  ],
])('calling in %s again', (_case, lines, called, question) => {
  expect(repeatedIn({ orderNumber: 'OWN', lines }, delivery, called)).toBe(question)
})

/*
 * Checks that everyday questions lead to the expected help topic, and that each title finds its
 * own topic.
 */
import { helpChapters } from '@rules/help'
import { expect, test } from 'vitest'
import { answerTo } from './assistant'

/**
 * An answer from a topic starts with its title in 【】; a greeting or an apology does not, which
 * gives undefined.
 */
const topicOf = (question: string) => /^【(.+)】/.exec(answerTo(question))?.[1]

test.each([
  ['怎么添加商品？', '商品'],
  ['销售单开错了怎么改', '单据开错了'],
  ['开了单为什么库存没变', '保存和审核'],
  ['客户欠我多少钱在哪看', '欠款和对账'],
  ['客户还钱了怎么记', '收款和付款'],
  ['客户要退货', '退货和换货'],
  ['蓝牙打印机连不上', '打印'],
  ['不让店员看成本', '员工和权限'],
  ['这个月赚了多少', '利润和报表'],
  ['扫码枪怎么用', '扫码'],
  ['明天天气怎么样', undefined],
])('%s', (question, topic) => expect(topicOf(question)).toBe(topic))

test('every help topic is found by its title', () => {
  const titles = helpChapters.flatMap(({ topics }) => topics.map(({ title }) => title))
  expect(titles.map(topicOf)).toEqual(titles)
})

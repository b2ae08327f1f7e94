import { helpChapters, type HelpTopic } from '@rules/help'

/** Answers questions about the application from its help texts. */

const topics = helpChapters.flatMap((chapter) => chapter.topics)
const greeting = /^(?:[你您]好|在吗|hi|hello|谢谢|多谢|好的)\P{L}*$/u

/** Words that stand in questions about anything: they count only where nothing else is said. */
const common = ['商品', '客户', '供应商', '仓库', '库存', '开单', '保存', '数据', '买', '卖', '怎么用', '如何使用']

/** A longer cue says more than a short one. */
const weightOf = (cue: string) => (common.includes(cue) ? 0.5 : Math.max(cue.length, 2))

function fitOf({ title, cues }: HelpTopic, question: string): number {
  const heard = [...new Set([title.toLowerCase(), ...cues.split(' ')])].filter((cue) => question.includes(cue))
  return heard.reduce((sum, cue) => sum + weightOf(cue), 0)
}

export function answerTo(asked: string): string {
  const question = asked.toLowerCase().replace(/\s/g, '')
  if (greeting.test(question)) return '您好！请直接说出您的问题，例如“单据开错了怎么办”。'
  const fitting = topics.map((topic) => ({ ...topic, fit: fitOf(topic, question) })).filter(({ fit }) => fit)
  const [best, ...others] = fitting.sort((a, b) => b.fit - a.fit)
  if (!best) return '抱歉，帮助里没有找到这个问题的答案。请换个说法，或到 我的 → 学习中心 查看全部帮助。'
  const related = others.filter(({ fit }) => fit >= best.fit / 2).slice(0, 2)
  const more = related.map(({ title }) => `“${title}”`).join('')
  return `【${best.title}】\n${best.text}${more && `\n您也可以问：${more}`}`
}

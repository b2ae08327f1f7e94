import { helpChapters, type HelpTopic } from '@rules/help'

/** Answers questions about the application with the help topic whose keywords ("cues") match best. */

const topics = helpChapters.flatMap((chapter) => chapter.topics)
const greeting = /^(?:[你您]好|在吗|hi|hello|谢谢|多谢|好的)\P{L}*$/u

/** Keywords that occur in questions about any topic. They hardly count beside others. */
const commonCues = ['商品', '客户', '供应商', '仓库', '库存', '开单', '保存', '数据', '买', '卖', '怎么用', '如何使用']

/** A longer keyword is more specific, and so counts more. */
const weightOf = (cue: string) => (commonCues.includes(cue) ? 0.5 : Math.max(cue.length, 2))

function scoreOf({ title, cues }: HelpTopic, question: string): number {
  const found = [...new Set([title.toLowerCase(), ...cues.split(' ')])].filter((cue) => question.includes(cue))
  return found.reduce((sum, cue) => sum + weightOf(cue), 0)
}

export function answerTo(message: string): string {
  const question = message.toLowerCase().replace(/\s/g, '')
  if (greeting.test(question)) return '您好！请直接说出您的问题，例如“单据开错了怎么办”。'
  const matches = topics.map((topic) => ({ ...topic, score: scoreOf(topic, question) })).filter(({ score }) => score)
  const [best, ...others] = matches.sort((a, b) => b.score - a.score)
  if (!best) return '抱歉，帮助里没有找到这个问题的答案。请换个说法，或到 我的 → 学习中心 查看全部帮助。'
  const related = others.filter(({ score }) => score >= best.score / 2).slice(0, 2)
  const more = related.map(({ title }) => `“${title}”`).join('')
  return `【${best.title}】\n${best.text}${more && `\n您也可以问：${more}`}`
}

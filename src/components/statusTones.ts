/** Colours of status texts. Blue: waiting; orange: in progress; green: done; red: cancelled or wrong; others: grey. */
const statuses = {
  blue: ['待审核', '未审核', '未结销', '使用中'],
  orange: ['未完成', '部分完成', '部分结销', '进行中', '审核中', '待确认', '已预审', '未开完', '库存高'],
  green: ['已审核', '已完成', '已结销', '已录入', '已开完', '启用', '正常'],
  red: [
    '已对账',
    '已红冲',
    '红冲',
    '已终止',
    '已作废',
    '停用',
    '已停用',
    '已过期',
    '已到期',
    '库存低',
    '应收款超限',
    '无法使用',
  ],
}

export type Tone = keyof typeof statuses | 'grey'

const tones = new Map(Object.entries(statuses).flatMap(([tone, texts]) => texts.map((text) => [text, tone as Tone])))

export const toneOf = (status: string): Tone => tones.get(status) ?? 'grey'

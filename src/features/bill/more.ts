import { handlePermissions, type Permissions } from '@/common/utils/util'
import type { MoreFamily } from '@rules/bill/kinds'

/** What the menu "更多" of a bill offers, family by family. */

export interface MoreItem {
  id: number
  name: string
  text: string
  disable: boolean
}

const names = {
  1: '作废',
  2: '反审',
  3: '红冲',
  4: '终止',
  5: '完成',
  6: '复制单据',
  7: '办理过程',
  8: '单据核对',
  10: '上一单',
  11: '下一单',
  12: '打印',
  13: '单据扩展属性',
  99: '执行情况',
}
type Id = keyof typeof names
type Table = [id: Id, name?: string][]

interface Family {
  entries: Table
  /** What is out of reach at each status; at others everything is offered. */
  disabled?: Record<number, Id[]>
  rights?: Partial<Record<keyof Permissions, Id>>
}

const order: Family = {
  entries: [[1], [2], [3], [4], [5], [6], [99], [13], [7], [10], [11], [12]],
  disabled: {
    66: [1, 2, 3, 4, 5, 6, 7, 12],
    0: [2, 3, 5],
    5: [1, 13],
    10: [1, 2, 3, 4, 5],
    20: [1, 2, 3, 4, 5],
    25: [2, 3, 4, 5],
    30: [1, 2, 4, 5],
  },
  rights: { ZuoFei: 1, FanShen: 2, HongChong: 3, ZhongZhi: 4, WanCheng: 5, DaYin: 12 },
}

const trade: Family = {
  entries: [[1], [2], [3], [6], [13], [7], [8], [10], [11], [12]],
  disabled: {
    66: [1, 2, 3, 6, 7, 8, 12],
    0: [2, 3],
    5: [1, 13],
    10: [1, 2, 3],
    20: [1, 2, 3],
    25: [2, 3],
    30: [1, 2],
  },
  rights: { ZuoFei: 1, FanShen: 2, HongChong: 3, DaYin: 12 },
}

const payment: Family = {
  entries: [[1], [3], [7], [8, '打印'], [13], [10], [11]],
  disabled: { 66: [1, 3, 8], 0: [3], 5: [1], 10: [1, 3], 20: [1, 3], 25: [3], 30: [1] },
  rights: { ZuoFei: 1, HongChong: 3, DaYin: 8 },
}

const fee: Family = { ...payment, entries: [[1], [3], [6], [7], [8, '打印'], [10], [11]] }

const families: Record<MoreFamily, Family> = {
  xiaoshouOrder: order,
  caigouOrder: order,
  orderTransactions: trade,
  payment,
  tiaoZhengDan: {
    entries: [[1], [2], [3], [6], [7], [10], [11], [12]],
    rights: { ZuoFei: 1, FanShen: 2, HongChong: 3 },
  },
  faPiao: { entries: [[8, '打印'], [10], [11]] },
}

/** Only orders are terminated and completed; what other bills say in that field is no status. */
export const canEnd = (name?: MoreFamily) => Boolean(name && families[name] === order)

const feeBills = ['一般费用单', '其他收入单']
/** Their goods are not scanned against the bill. */
const notCompared = ['销售换货', '采购换货', '生产领料', '生产退料']
/** What is left of a menu while the bill names a partner or a warehouse that is out of use. */
export const whileOutOfUse = ['上一单', '下一单']

export function changeMoreOperation(
  name: MoreFamily,
  orderStatus: number | string,
  menu = '',
  canOperate = true,
): MoreItem[] {
  const family = name === 'payment' && feeBills.includes(menu) ? fee : families[name]
  const { entries, disabled = {}, rights = {} } = family
  const may = handlePermissions(menu)
  const denied = Object.entries(rights).flatMap(([flag, id]) => (may[flag as keyof Permissions] ? [] : id))
  const outOfReach = [...(disabled[Number(orderStatus)] ?? []), ...denied]
  return entries
    .filter(([id]) => !(family === trade && id === 8 && notCompared.includes(menu)))
    .map(([id, given]) => {
      const text = given ?? names[id]
      const blocked = !canOperate && !whileOutOfUse.includes(text)
      return { id, name: text, text, disable: blocked || outOfReach.includes(id) }
    })
}

import { handlePermissions, type Permissions } from '@/common/utils/permissions'
import type { MoreFamily } from '@rules/bill/kinds'
import { billStatus } from '@rules/bill/types'

/** What the menu "更多" of a bill offers, family by family. */

interface MoreItem {
  id: number
  name: string
  text: string
  disable: boolean
}

const [cancel, unaudit, reverse, terminate, complete] = [1, 2, 3, 4, 5] as const
const [copy, history, compare, previous, next, print, extension, progress] = [6, 7, 8, 10, 11, 12, 13, 99] as const
/** Money bills print under the id with which others are compared. */
const printSlip = compare

const names = {
  [cancel]: '作废',
  [unaudit]: '反审',
  [reverse]: '红冲',
  [terminate]: '终止',
  [complete]: '完成',
  [copy]: '复制单据',
  [history]: '办理过程',
  [compare]: '单据核对',
  [previous]: '上一单',
  [next]: '下一单',
  [print]: '打印',
  [extension]: '单据扩展属性',
  [progress]: '执行情况',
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
  entries: [
    [cancel],
    [unaudit],
    [reverse],
    [terminate],
    [complete],
    [copy],
    [progress],
    [extension],
    [history],
    [previous],
    [next],
    [print],
  ],
  disabled: {
    [billStatus.fresh]: [cancel, unaudit, reverse, terminate, complete, copy, history, print],
    [billStatus.saved]: [unaudit, reverse, complete],
    [billStatus.audited]: [cancel, extension],
    [billStatus.voided]: [cancel, unaudit, reverse, terminate, complete],
    [billStatus.reversed]: [cancel, unaudit, reverse, terminate, complete],
    [billStatus.terminated]: [unaudit, reverse, terminate, complete],
    [billStatus.completed]: [cancel, unaudit, terminate, complete],
  },
  rights: {
    ZuoFei: cancel,
    FanShen: unaudit,
    HongChong: reverse,
    ZhongZhi: terminate,
    WanCheng: complete,
    DaYin: print,
  },
}

const trade: Family = {
  entries: [[cancel], [unaudit], [reverse], [copy], [extension], [history], [compare], [previous], [next], [print]],
  disabled: {
    [billStatus.fresh]: [cancel, unaudit, reverse, copy, history, compare, print],
    [billStatus.saved]: [unaudit, reverse],
    [billStatus.audited]: [cancel, extension],
    [billStatus.voided]: [cancel, unaudit, reverse],
    [billStatus.reversed]: [cancel, unaudit, reverse],
    [billStatus.terminated]: [unaudit, reverse],
    [billStatus.completed]: [cancel, unaudit],
  },
  rights: { ZuoFei: cancel, FanShen: unaudit, HongChong: reverse, DaYin: print },
}

const payment: Family = {
  entries: [[cancel], [reverse], [history], [printSlip, '打印'], [extension], [previous], [next]],
  disabled: {
    [billStatus.fresh]: [cancel, reverse, printSlip],
    [billStatus.saved]: [reverse],
    [billStatus.audited]: [cancel],
    [billStatus.voided]: [cancel, reverse],
    [billStatus.reversed]: [cancel, reverse],
    [billStatus.terminated]: [reverse],
    [billStatus.completed]: [cancel],
  },
  rights: { ZuoFei: cancel, HongChong: reverse, DaYin: printSlip },
}

const fee: Family = {
  ...payment,
  entries: [[cancel], [reverse], [copy], [history], [printSlip, '打印'], [previous], [next]],
}

const families: Record<MoreFamily, Family> = {
  xiaoshouOrder: order,
  caigouOrder: order,
  orderTransactions: trade,
  payment,
  tiaoZhengDan: {
    entries: [[cancel], [unaudit], [reverse], [copy], [history], [previous], [next], [print]],
    rights: { ZuoFei: cancel, FanShen: unaudit, HongChong: reverse },
  },
  faPiao: { entries: [[printSlip, '打印'], [previous], [next]] },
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
    .filter(([id]) => !(family === trade && id === compare && notCompared.includes(menu)))
    .map(([id, given]) => {
      const text = given ?? names[id]
      const blocked = !canOperate && !whileOutOfUse.includes(text)
      return { id, name: text, text, disable: blocked || outOfReach.includes(id) }
    })
}

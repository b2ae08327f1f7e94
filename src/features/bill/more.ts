import type { Menu } from '@rules/menus'
import { handlePermissions, type Permissions } from '@/common/utils/permissions'
import type { MoreFamily } from '@rules/bill/kinds'
import { billStatus } from '@rules/bill/types'

/** The tables of the menu 更多: which entries each family offers at which status. */

export interface Operation {
  id: number
  name: string
  right?: keyof Permissions
  /** Whether the entry is enabled at a status. The default is always. */
  at?(status: number): boolean
}

const { fresh, saved, audited, terminated, completed } = billStatus

export const onlyAt =
  (...statuses: number[]) =>
  (status: number) =>
    statuses.includes(status)
const onceSaved = (status: number) => status !== fresh

export const operations = {
  cancel: { id: 1, name: '作废', right: 'ZuoFei', at: onlyAt(saved, terminated) },
  unaudit: { id: 2, name: '反审', right: 'FanShen', at: onlyAt(audited) },
  reverse: { id: 3, name: '红冲', right: 'HongChong', at: onlyAt(audited, completed) },
  terminate: { id: 4, name: '终止', right: 'ZhongZhi', at: onlyAt(saved, audited) },
  complete: { id: 5, name: '完成', right: 'WanCheng', at: onlyAt(audited) },
  copy: { id: 6, name: '复制单据', at: onceSaved },
  log: { id: 7, name: '办理过程', at: onceSaved },
  compare: { id: 8, name: '单据核对', at: onceSaved },
  share: { id: 9, name: '分享', at: onceSaved },
  previous: { id: 10, name: '上一单' },
  next: { id: 11, name: '下一单' },
  print: { id: 12, name: '打印', at: onceSaved },
  extension: { id: 13, name: '单据扩展属性' },
  progress: { id: 99, name: '执行情况' },
} satisfies Record<string, Operation>

export const isOffered = ({ right, at }: Pick<Operation, 'right' | 'at'>, status: number, may: Permissions) =>
  (!right || Boolean(may[right])) && (at?.(status) ?? true)

const { cancel, unaudit, reverse, terminate, complete, copy, log, compare, previous, next, extension, progress } =
  operations
const always = ({ id, name }: Operation): Operation => ({ id, name })
const steps = [previous, next]
const print: Operation = { ...operations.print, right: 'DaYin' }
/** On money bills, printing has the id that other bills use for comparing. */
const printSlip: Operation = { ...print, id: compare.id }
const fields: Operation = { ...extension, at: (status) => status !== audited }

const orderActionList = [cancel, unaudit, reverse, terminate, complete, copy, progress, fields, log, ...steps, print]

const families: Record<MoreFamily, Operation[]> = {
  xiaoshouOrder: orderActionList,
  caigouOrder: orderActionList,
  orderTransactions: [cancel, unaudit, reverse, copy, fields, log, compare, ...steps, print],
  payment: [cancel, reverse, always(log), printSlip, extension, ...steps],
  fee: [cancel, reverse, always(copy), always(log), printSlip, ...steps],
  faPiao: [always(printSlip), ...steps],
}

/** Whether bills of the family can be terminated and completed. On other bills `execution` means something else. */
export const canEnd = (family?: MoreFamily) => Boolean(family && families[family].includes(terminate))

/** The entries that stay enabled while the bill names a stopped partner or warehouse. */
export const whileOutOfUse = steps.map(({ name }) => name)

/** Returns the entries of the menu. `menu` is the permission menu whose rights are checked. */
export function changeMoreOperation(family: MoreFamily, orderStatus: number | string, menu?: Menu, canOperate = true) {
  const may = handlePermissions(menu)
  return families[family].map(({ id, name, ...rule }) => {
    const offered = isOffered(rule, Number(orderStatus), may) && (canOperate || whileOutOfUse.includes(name))
    return { id, name, text: name, disable: !offered }
  })
}

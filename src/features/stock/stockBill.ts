import { seesCosts } from '@/common/utils/permissions'
import { nature } from '@rules/goods/choices'
import { billButtons } from '@/features/bill/buttons'
import type { BillDefinition, LastKnown } from '@/features/bill/definition'
import { useBillEditor } from '@/features/bill/editor'
import { useEntries, useOwnMenu } from '@/features/bill/menu'
import type { BillPrintData } from '@/features/bill/printData'
import { commandsByAction } from '@/features/bill/statusCommands'
import type { Wire } from '@/features/bill/wire'
import { atCost, costInUnit } from '@/features/lines/linesAtCost'
import type { GoodsBill, LineList, StorehouseField } from '@/features/lines/definition'
import { useGoods } from '@/features/lines/billGoods'
import type { StorehouseNames } from '@/features/lines/printData'
import type { CostChecked } from '@/features/lines/refusals'
import { usePage } from '@/platform/page'
import type { Params } from '@/platform/stack'
import type { BillKind } from '@rules/bill/kinds'
import type { Consent, Side } from '@rules/bill/types'
import { stockRefusals } from './refusals'

/** The editor of stock bills, such as transfers and counts: the common bill editor with one list of goods. */

export interface StockDefinition<B extends GoodsBill> extends Omit<BillDefinition<B>, 'printData' | 'write'> {
  list: LineList<B>
  /** The warehouse fields that get the default warehouse on a new bill. By default `hmxStorehouseId`. */
  defaultStorehouses?: StorehouseField[]
  /** The commands before which missing costs are asked for. */
  costChecked?: CostChecked
  /** The prices are selling prices, so they are shown also to users who may not see costs. */
  sellingPrices?: boolean
  write(bill: B, consent: Consent, stored: () => LastKnown<B>, nameOf: StorehouseNames): Wire
  printData?(bill: B, nameOf: StorehouseNames): BillPrintData
}

const stockWords = {
  added: '单据保存成功！',
  edited: '单据保存成功！',
  busy: '请勿频繁保存！',
  failed: (command: string) => `${command}失败，请重试！`,
  first: '当前已是第一条数据！',
  last: '当前已是最后一条数据！',
}

export const stockRequests = (
  read: string,
  ...browse: [action: string, params?: Params]
): BillDefinition['requests'] => ({
  read,
  browse,
  edit: 'PUT',
  postscript: ['updatePostScript', 'id'],
})

/** The status commands of bills that need costs. They send whether the user accepts negative stock and zero costs. */
export const withCosts = commandsByAction({
  flags: ['negativeInventory', 'allowZeroCost'],
  unauditFlags: ['allowZeroCost'],
})

export const quantitiesFrom = (min: number) => ({ min, max: 999999 })

/** A list of goods at cost, all in one warehouse. `storehouseTitle` is used in messages. */
export function goodsAtCost(
  kind: BillKind,
  side: Side,
  storehouseTitle: string,
  storehouse: StorehouseField = 'hmxStorehouseId',
) {
  const isOutbound = side === 'out'
  return {
    side,
    storehouse,
    title: '单据明细',
    layout: kind.layouts[0],
    oneLinePerGoods: true,
    inOneStorehouse: true,
    quantities: quantitiesFrom(0.01),
    serials: isOutbound ? 'choose' : 'enter',
    picker: (bill) => ({
      goodsNatureId: nature.goods,
      hmxOutStorehouseId: bill[storehouse],
      ...(isOutbound ? { accessType: 'out' } : { sertialType: 'add' }),
    }),
    preventsAdding: (bill, method) =>
      !bill[storehouse] &&
      (method === 'picker' ? `${storehouseTitle}不能为空，请选择！` : `请先选择${storehouseTitle}`),
    complete: (lines, goods) => lines.map((line, index) => atCost(line, goods[index])),
    inUnit: costInUnit,
  } satisfies LineList
}

export function useStockEditor<B extends GoodsBill>(definition: StockDefinition<B>) {
  const { list, costChecked, sellingPrices, printData } = definition
  const editor = useBillEditor<B>({
    ...definition,
    words: { ...stockWords, ...definition.words },
    write: (...params): Wire => definition.write(...params, goods.storehouses.nameOf),
    printData: printData && ((bill): BillPrintData => printData(bill, goods.storehouses.nameOf)),
  })
  const goods = useGoods(editor, {
    lists: [list],
    defaultStorehouses: definition.defaultStorehouses ?? ['hmxStorehouseId'],
    costChecked,
    pricesHidden: () => !sellingPrices && !seesCosts(),
  })
  editor.join(stockRefusals(list.side))

  const { billId } = usePage<{ billId?: string }>().params
  if (billId) editor.getOrderDetailById(billId)

  const [entry] = goods.lists
  const { storehouses, amountOf } = goods
  const amount = amountOf('合计金额', entry.total)
  return {
    editor,
    list: entry,
    storehouses,
    amount,
    amountOf,
    buttons: billButtons(editor),
    entries: useEntries(editor),
  }
}

/** The amount, buttons and menu of most stock bills. The menu is disabled only if `hmxStorehouseId` is not usable. */
export function standardFrame<B extends GoodsBill>({
  storehouses,
  amount,
  buttons,
  entries,
}: ReturnType<typeof useStockEditor<B>>) {
  const { cancel, unaudit, reverse, share, extension, previous, next, print } = entries
  return {
    amount,
    buttons: [buttons.anew, buttons.save, buttons.audit],
    more: useOwnMenu({ usable: storehouses.hasInStorehouse }, [
      cancel,
      unaudit,
      reverse,
      share,
      extension,
      previous,
      next,
      print,
    ]),
  }
}

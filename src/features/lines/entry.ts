/*
 * Turns picked or scanned goods into lines of a bill and bundles what a list component needs to
 * show and edit them. `useGoodsEntry` creates one line state and shares it with the serial
 * numbers, the adding of goods and the choices for a line. Goods from the picker and from scans
 * both run through `handleGoods`, which builds the lines, lets the list complete them, applies the
 * stock limit and only then appends them to the bill.
 */
import { getTime } from '@/common/utils/dateFormatter'
import { scanCode } from '@/common/utils/scanning'
import { showText } from '@/common/utils/toast'
import type { BillEditor } from '@/features/bill/editor'
import type { Params } from '@/platform/stack'
import { delays } from '@/platform/timing'
import type { BillLine } from '@rules/bill/types'
import { nature } from '@rules/goods/choices'
import type { GoodsLine } from '@rules/goods/types'
import { withoutDuplicates } from './checks'
import { useLineChoices } from './unitAndStorehouse'
import type { GoodsBill, LineList, EntryMethod } from './definition'
import { useLineState, type LineState } from './lineState'
import { useLineLayout } from './layout'
import { newBillLine } from './billLine'
import { useScans } from './scans'
import { useLineSerials } from './serials'
import type { Storehouses } from './storehouses'
import { useTotal } from './total'

/** Adds picked and scanned goods to a list. */
function useGoodsAdding<B extends GoodsBill>(
  { bill, locked, definition }: BillEditor<B>,
  list: LineList<B>,
  lineState: LineState<B>,
  { withLineFields }: ReturnType<typeof useLineSerials<B>>,
) {
  const { lines, storehouseId, isOnce, watchEditable, keepWithinUsable } = lineState
  // `handleGoods` can be passed before its definition because function declarations are hoisted.
  // An arrow function in a constant would fail here.
  const { hint, handlePDAGoods, beforeScans, scansAdded } = useScans(definition, list, lineState, handleGoods)
  const lockedMessage = list.lockedMessage ?? `审核已通过，不能再${list.serials === 'enter' ? '录入' : '选择'}！`

  /** Whether goods can be added now. If not, shows the reason. */
  function mayTake(method: EntryMethod): boolean {
    // A locked bill is refused without a message. `handleGoods` does not call `mayTake`, it checks
    // only the lock, so whoever starts an entry has to ask first.
    if (locked.value) return false
    const reason = list.preventsAdding?.(bill.value, method)
    if (reason) showText(reason, null, delays.noticeToast)
    return !reason
  }

  // The default for `since` is taken when the call starts, so waiting further down does not shift
  // the counted time.
  async function handleGoods(goods: GoodsLine[], method: EntryMethod = 'picker', since = getTime()) {
    if (locked.value) return showText(lockedMessage)
    // Scans find services, too, which the pickers of stock bills leave out.
    const onlyStocked = list.picker(bill.value).goodsNatureId === nature.goods
    // One service rejects the whole batch, but only in lists whose picker is restricted to stocked
    // goods.
    const service = onlyStocked && goods.find(({ goodsNatureId }) => goodsNatureId === nature.service)
    if (service) return showText(`${service.goodsName}是服务，没有库存`, null, delays.noticeToast)
    // Starts watching before the first `await`. The bill may change while the lines are completed,
    // and the answer is asked for just before they are added.
    const isStillEditable = watchEditable()
    const newLines = goods.map((record) => newBillLine(record, list.side, storehouseId()))
    // Overrides the warehouse that came with the goods, which `newBillLine` prefers to that of the
    // bill.
    if (list.inOneStorehouse) newLines.forEach((line) => (line.hmxStorehouseId = storehouseId()))
    if (list.isCounted) newLines.forEach((line) => (line.countedTime = since))
    newLines.forEach((line) => (line.serialNumberList = withLineFields(line.serialNumberList, line)))
    // `complete` gets `newLines` and `goods` at matching indexes. It may drop lines, so from here
    // on only `completed` counts.
    const completed = list.complete ? await list.complete(newLines, goods, bill.value, method) : newLines
    await keepWithinUsable(...completed)
    if (!(await isStillEditable())) return showText('商品没有加入单据，请重新录入', null, delays.noticeToast)
    const mayRepeat = method === 'handset' && list.oneLinePerGoods === 'picked'
    // Duplicates are sought after all waiting, against the lines that are in the list by now. With
    // 'picked', a handset scan skips this.
    const added = isOnce() && !mayRepeat ? withoutDuplicates(completed, lines.value) : completed
    bill.value.lines.push(...added)
  }

  async function handleScanCode() {
    // The camera opens only if goods can be added. A refusal leaves `code` false, and nothing
    // happens.
    const code = mayTake('camera') && (await scanCode())
    if (code) handlePDAGoods(code)
  }

  return {
    hint,
    mayTake,
    // `handleGoods` starts at once, and `beforeScans` receives its promise. `useScans` itself was
    // given the unwrapped function.
    handleGoods: (goods: GoodsLine[], since?: string) => beforeScans(handleGoods(goods, 'picker', since)),
    handlePDAGoods,
    scansAdded,
    handleScanCode,
  }
}

/** A list of goods lines: adds goods, and changes the unit, warehouse and serial numbers of its lines. */
export function useGoodsEntry<B extends GoodsBill>(editor: BillEditor<B>, list: LineList<B>, storehouses: Storehouses) {
  const { bill } = editor
  const lineState = useLineState(editor, list)
  const { lines, storehouseId, storehouseIdOf, isOnce, countsSerials, keepWithinStock, keepWithinUsable } = lineState
  const serials = useLineSerials(editor, list, lineState, storehouses)

  return {
    side: list.side,
    title: list.title,
    serials: list.serials,
    quantities: list.quantities ?? { min: 0.01, max: 999999999 },
    longRemarks: list.longRemarks,
    layout: useLineLayout(() => (typeof list.layout === 'string' ? list.layout : list.layout(bill.value))),
    storehouseIdOf,
    /** The name of the line's warehouse, if it is not that of the bill. */
    otherStorehouse: (line: BillLine) =>
      storehouseIdOf(line) === storehouseId() ? '' : storehouses.nameOf(storehouseIdOf(line)),
    lines,
    total: useTotal(lines),
    countsSerials,
    allowsZero: list.allowsZero,
    // A function, so that each opening of the picker reads the current bill. The fields after the
    // spread replace equal ones from `list.picker`.
    pickerParams: (): Params => ({
      ...list.picker(bill.value),
      inOneStorehouse: list.inOneStorehouse,
      allowsZero: list.allowsZero,
      isOnce: isOnce(),
      orderId: bill.value.id,
      orderNumber: bill.value.orderNumber,
    }),
    keepWithinStock,
    keepWithinUsable,
    ...useGoodsAdding(editor, list, lineState, serials),
    ...useLineChoices(editor, lineState),
    serialsOf: serials.serialsOf,
    takeSerials: serials.takeSerials,
  }
}

export type GoodsEntry<B extends GoodsBill = GoodsBill> = ReturnType<typeof useGoodsEntry<B>>

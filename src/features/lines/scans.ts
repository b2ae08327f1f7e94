import { hasSerialNumbers } from '@rules/goods/record'
import { scanByPda, type BarcodeHint } from '@/common/utils/scanning'
import { sysConfig } from '@/common/utils/session'
import { showText } from '@/common/utils/toast'
import type { BillDefinition } from '@/features/bill/definition'
import { figure } from '@/features/bill/wire'
import { newLine, priceLine } from '@/features/goods/line'
import type { BillLine } from '@rules/bill/types'
import { accAdd, accMul } from '@rules/exact'
import type { Goods, GoodsLine } from '@rules/goods/types'
import { shallowRef, toValue } from 'vue'
import type { GoodsBill, LineList, EntryMethod } from './definition'
import type { LineState } from './lineState'
import { countPieces, exceedsStock } from './lines'

/** Handles scanned barcodes: raises the quantity of the matching line, or adds a new line. */
export function useScans<B extends GoodsBill>(
  { kind: { type, returned } }: BillDefinition<B>,
  list: LineList<B>,
  heldLines: LineState<B>,
  handleGoods: (goods: GoodsLine[], method: EntryMethod) => Promise<void>,
) {
  const { lines, storehouseId, placeOf, limited, isCounted, stayingOpen, pricesFor, trackedTerms } = heldLines
  const isOnce = () => list.once && !sysConfig().allow_multi_line_entry_goods_info
  // The server refuses stopped goods for the type of the bill, but an exchange may take them back.
  const billType = list.side === returned ? undefined : type
  /** The dialog for unknown barcodes. Set by the component of the list. */
  const hint = shallowRef<BarcodeHint | null>()

  async function handlePDAGoods(barCode: string) {
    const stillOpen = stayingOpen()
    const found = await scanByPda({ storehouseId: storehouseId(), barCode, billType }, hint.value!)
    if (!found || !(await stillOpen())) return
    const goods = found as unknown as Goods & { specialColorSize: boolean }
    // Each unit can have a barcode of its own, so scanning a case adds a case.
    const unit = goods.goodsManyNorms.find((row) => row.barCode === barCode)
    const held = lines.value.filter(({ goodsId }) => goodsId === goods.id)
    if (held.length && list.uncounted) return
    // A line from a template may have been added before the warehouse was chosen, so its stock is unknown.
    for (const line of held.filter((line) => placeOf(line) === storehouseId()))
      line.useNumber ||= figure(goods.useNumber ?? goods.number)
    const known = held.find(({ unit_id }) => !unit || unit_id === unit.id)
    if (known) return countUp(known, known.unitScale)
    if (held.length && isOnce()) return countUp(held[0], Number(unit!.scale))
    const counted = goods.specialColorSize || (list.serials && hasSerialNumbers(goods))
    const given = { selectNumber: counted ? 0 : 1, hmxStorehouseId: storehouseId() }
    const line = newLine(goods, { ...given, specialColorSize: goods.specialColorSize }, unit)
    const terms = await trackedTerms(goods.id, toValue(list.onlyTracked) ? { ...line, salePrice: 0 } : line)
    if ((!terms && list.awaitsTracking) || !(await stillOpen())) return
    await handleGoods([{ ...line, ...priceLine({ ...line, ...terms }, line.selectNumber) }], 'handset')
  }

  function countUp(line: BillLine, scanned: number) {
    if (isCounted(line)) return
    const pieces = accAdd(accMul(line.number, line.unitScale), scanned)
    if (limited() && exceedsStock(line, pieces)) return showText('已超出最大可用库存')
    countPieces(line, pieces, pricesFor)
  }

  return { hint, handlePDAGoods }
}

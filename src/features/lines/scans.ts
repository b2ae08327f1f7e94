import { hasSerialNumbers } from '@rules/goods/record'
import {
  nameMissing,
  nameRefused,
  orNameMissing,
  scanByPda,
  tellUncounted,
  type BarcodeHint,
} from '@/common/utils/scanning'
import { showText } from '@/common/utils/toast'
import type { BillDefinition } from '@/features/bill/definition'
import { newLine, priceLine } from '@/features/goods/pickedLine'
import { delays } from '@/platform/timing'
import type { BillLine } from '@rules/bill/types'
import { accAdd, accMul } from '@rules/exact'
import type { Goods, GoodsLine } from '@rules/goods/types'
import { shallowRef, toValue } from 'vue'
import type { GoodsBill, LineList, EntryMethod } from './definition'
import type { LineState } from './lineState'
import { addToLine } from './billLine'

type ScannedGoods = Goods & { specialColorSize: boolean }

/** Handles scanned barcodes: raises the quantity of the matching line, or adds a new line. */
export function useScans<B extends GoodsBill>(
  { kind: { type, returned } }: BillDefinition<B>,
  list: LineList<B>,
  lineState: LineState<B>,
  handleGoods: (goods: GoodsLine[], method: EntryMethod) => Promise<void>,
) {
  const { lines, storehouseId, storehouseIdOf, isOnce, watchEditable } = lineState
  const { limited, isShort, hasDerivedQuantity, trackedTerms } = lineState
  // The server refuses stopped goods for the type of the bill, but an exchange may take them back.
  const billType = list.side === returned ? undefined : type
  /** The dialog for unknown barcodes. Set by the component of the list. */
  const hint = shallowRef<BarcodeHint | null>()

  /** Resolves when all earlier goods are in the list, so that another scan of them finds their line. */
  let earlierScans: Promise<unknown> = Promise.resolve()

  /** Lets later scans wait until picked goods are in the list, too. */
  function beforeScans<T>(adding: Promise<T>): Promise<T> {
    earlierScans = Promise.allSettled([earlierScans, adding])
    return adding
  }

  async function handlePDAGoods(barCode: string) {
    const [place, isStillEditable] = [storehouseId(), watchEditable()]
    const reading = scanByPda({ storehouseId: place, barCode, billType }, hint.value!, nameRefused)
    const adding = Promise.allSettled([earlierScans, reading]).then(async () => {
      const found = await reading
      if (!found) return
      // Goods that are scanned during a save may find another bill on the page, or a locked one.
      if (await isStillEditable()) await add(found as unknown as ScannedGoods, barCode, place)
      else showText(`${found.goodsName}没有加入单据，请重新扫描`, null, delays.noticeToast)
    })
    earlierScans = adding.catch(() => undefined)
    await orNameMissing(barCode, adding)
  }

  /** Adds one of the scanned unit to the line that has it, else a new line. `place` is the warehouse of the scan. */
  async function add(goods: ScannedGoods, barCode: string, place: string) {
    // Each unit can have a barcode of its own, so scanning a case adds a case.
    const unit = goods.goodsManyNorms.find((row) => row.barCode === barCode)
    const sameGoods = lines.value.filter(({ goodsId }) => goodsId === goods.id)
    if (sameGoods.length && list.withoutQuantity) return
    const existing = sameGoods
      .filter((line) => storehouseIdOf(line) === place && (isOnce() || !line.isGive))
      .find(({ unit_id }) => !unit || unit_id === unit.id)
    if (existing) return addOne(existing)
    const startsAtZero = goods.specialColorSize || (list.serials && hasSerialNumbers(goods))
    const fields = { selectNumber: startsAtZero ? 0 : 1, hmxStorehouseId: place }
    const line = newLine(goods, { ...fields, specialColorSize: goods.specialColorSize }, unit, list.tracked)
    const terms = await trackedTerms(goods.id, toValue(list.onlyTracked) ? { ...line, salePrice: 0 } : line)
    if (!terms && list.requiresTrackedPrice) return void nameMissing(barCode)
    await handleGoods([{ ...line, ...priceLine({ ...line, ...terms }, line.selectNumber) }], 'handset')
  }

  async function addOne(line: BillLine) {
    if (hasDerivedQuantity(line)) return tellUncounted(line)
    const isTooMuch = limited() && (await isShort(line, accMul(accAdd(line.number, 1), line.unitScale)))
    if (isTooMuch) showText('已超出最大可用库存')
    else addToLine(line, { number: accAdd(line.number, 1) })
  }

  return { hint, handlePDAGoods, beforeScans, scansAdded: () => earlierScans }
}

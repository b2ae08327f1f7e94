import { hasSerialNumbers } from '@rules/goods/record'
import { nameMissing, orNameMissing, scanByPda, tellUncounted, type BarcodeHint } from '@/common/utils/scanning'
import { showText } from '@/common/utils/toast'
import type { BillDefinition } from '@/features/bill/definition'
import { figure } from '@/features/bill/wire'
import { newLine, priceLine } from '@/features/goods/pickedLine'
import { withLoading } from '@/platform/dialogs'
import { delays } from '@/platform/timing'
import { typingEnded } from '@/platform/typing'
import type { BillLine } from '@rules/bill/types'
import { accAdd, accMul } from '@rules/exact'
import type { Goods, GoodsLine } from '@rules/goods/types'
import { shallowRef, toValue } from 'vue'
import type { GoodsBill, LineList, EntryMethod } from './definition'
import { takeTrackedTerms, type LineState } from './lineState'
import { isTypedSince, setPieces } from './billLine'

/** Handles scanned barcodes: raises the quantity of the matching line, or adds a new line. */
export function useScans<B extends GoodsBill>(
  { kind: { type, returned } }: BillDefinition<B>,
  list: LineList<B>,
  lineState: LineState<B>,
  handleGoods: (goods: GoodsLine[], method: EntryMethod) => Promise<void>,
) {
  const {
    lines,
    storehouseId,
    storehouseIdOf,
    isOnce,
    limited,
    isShort,
    hasDerivedQuantity,
    watchEditable,
    pricesFor,
    trackedTerms,
  } = lineState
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

  /** Reads the goods with their stock and cost in the warehouse of the bill. */
  async function read(barCode: string) {
    const place = storehouseId()
    return { found: await scanByPda({ storehouseId: place, barCode, billType }, hint.value!), place }
  }

  async function handlePDAGoods(barCode: string) {
    const scan = { barCode, time: performance.now(), isStillEditable: watchEditable() }
    const reading = read(barCode)
    const adding = Promise.allSettled([earlierScans, reading]).then(async () => addFound(await reading, scan))
    earlierScans = adding.catch(() => undefined)
    await orNameMissing(barCode, adding)
  }

  async function addFound(
    { found, place }: Awaited<ReturnType<typeof read>>,
    scan: { barCode: string; time: number; isStillEditable(): Promise<boolean> },
  ): Promise<unknown> {
    const { barCode, isStillEditable } = scan
    if (!found) return
    /** Goods scanned during a save may find another bill on the page, or a locked one. */
    const isTooLate = async () => {
      const late = !(await isStillEditable())
      if (late) showText(`${found.goodsName}没有加入单据，请重新扫描`, null, delays.noticeToast)
      return late
    }
    if (await isTooLate()) return
    /** The user has chosen another warehouse since the goods were read. */
    const isOutdated = () => place !== storehouseId()
    const addAgain = async () => addFound(await read(barCode), scan)
    if (isOutdated()) return addAgain()
    const goods = found as unknown as Goods & { specialColorSize: boolean }
    // Each unit can have a barcode of its own, so scanning a case adds a case.
    const unit = goods.goodsManyNorms.find((row) => row.barCode === barCode)
    const sameGoods = lines.value.filter(({ goodsId }) => goodsId === goods.id)
    if (sameGoods.length && list.withoutQuantity) return
    // A line from a template may have been added before the warehouse was chosen, so its stock is unknown.
    const ofWarehouse = sameGoods.filter((line) => storehouseIdOf(line) === storehouseId())
    for (const line of ofWarehouse) line.useNumber ||= figure(goods.useNumber ?? goods.number)
    // Else goods of one warehouse would be booked in another, and sold ones given away.
    if (sameGoods.length && !ofWarehouse.length && isOnce())
      return showText(`${goods.goodsName}已为其他仓库录入，请另开单据`, null, delays.noticeToast)
    const isOfScannedUnit = ({ unit_id }: BillLine) => !unit || unit_id === unit.id
    const existingLine = ofWarehouse.find((line) => isOfScannedUnit(line) && (isOnce() || !line.isGive))
    if (existingLine) return addScanned(existingLine, existingLine.unitScale, scan)
    if (ofWarehouse.length && isOnce()) {
      // A scanned piece can turn boxes into pieces, but what the user is typing in the line still counts boxes.
      if (await typingEnded()) return addFound({ found, place }, scan)
      return addScanned(ofWarehouse[0], Number(unit!.scale), scan)
    }
    const startsAtZero = goods.specialColorSize || (list.serials && hasSerialNumbers(goods))
    const newLineFields = { selectNumber: startsAtZero ? 0 : 1, hmxStorehouseId: storehouseId() }
    const line = newLine(goods, { ...newLineFields, specialColorSize: goods.specialColorSize }, unit, list.tracked)
    const terms = await trackedTerms(goods.id, toValue(list.onlyTracked) ? { ...line, salePrice: 0 } : line)
    if (!terms && list.requiresTrackedPrice) return void nameMissing(barCode)
    if (await isTooLate()) return
    if (isOutdated()) return addAgain()
    const { isPriceTyped } = { ...line, ...terms }
    await handleGoods([{ ...line, ...priceLine({ ...line, ...terms }, line.selectNumber), isPriceTyped }], 'handset')
  }

  async function addScanned(line: BillLine, scanned: number, { time }: { time: number }) {
    if (hasDerivedQuantity(line)) return tellUncounted(line)
    const pieces = () => accAdd(accMul(line.number, line.unitScale), scanned)
    // A quantity that the user has typed after the scan already includes it.
    const isIncluded = () => isTypedSince(line, time)
    if (isIncluded()) return
    if (limited() && (await isShort(line, pieces()))) return showText('已超出最大可用库存')
    if (isIncluded()) return
    const { unit, unitScale, unit_id, salePrice } = line
    setPieces(line, pieces(), pricesFor)
    if (line.unit_id === unit_id) return
    line.pricedUnitId = unit_id
    // A box and a piece have become pieces. They have the price of pieces, unless the user has typed that of the box.
    const proposed: Partial<BillLine> =
      (await withLoading(trackedTerms(line.goodsId, { unit, unitScale, salePrice }))) ?? {}
    if (proposed.salePrice === salePrice) await takeTrackedTerms(lineState, line)
  }

  return { hint, handlePDAGoods, beforeScans, scansAdded: () => earlierScans }
}

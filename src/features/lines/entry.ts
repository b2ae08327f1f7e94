import { getAction } from '@/common/http/interface'
import { getAppPriorityValue } from '@/common/utils/priceTracking'
import { scanByPda, scanCode, type BarcodeHint } from '@/common/utils/scanning'
import { getAccountBookId, sysConfig } from '@/common/utils/session'
import { showText, showTextTimeout } from '@/common/utils/toast'
import type { BillEditor } from '@/features/bill/editor'
import { figure } from '@/features/bill/wire'
import { newLine, priceLine } from '@/features/goods/line'
import { usePage } from '@/platform/page'
import { delays } from '@/platform/timing'
import type { BillLine, WithPartner } from '@rules/bill/types'
import { accAdd } from '@rules/exact'
import type { Goods, GoodsLine, GoodsUnit, SerialNumber } from '@rules/goods/types'
import { computed, shallowRef } from 'vue'
import { onlyOnce, tracks } from './checks'
import type { GoodsBill, LineList, Road } from './definition'
import { useLayout } from './layout'
import { changeLine, hasColors, hasSerials, inUnit, lineOf, withinStock } from './lines'
import { stockIn } from './stock'
import type { Storehouses } from './storehouses'
import { useTotal } from './total'
import { isRead } from './wire'

/** How goods come into one list of a bill, and what the user does with a line that needs the server. */
export function useGoodsEntry<B extends GoodsBill>(editor: BillEditor<B>, list: LineList<B>, storehouses: Storehouses) {
  const { bill, locked, whenSaved } = editor
  const page = usePage()
  const lines = computed(() => bill.value.lines.filter(({ side }) => side === list.side) as B['lines'])
  const storehouseId = () => bill.value[list.storehouse]
  const placeOf = (line: BillLine) => (list.inOneStorehouse ? storehouseId() : line.hmxStorehouseId)
  const isOnce = () => list.once && !sysConfig().allow_multi_line_entry_goods_info
  const limited = () => list.limited && !sysConfig().allow_negative_inventory
  const countsSerials = (line: BillLine) => Boolean(list.serials) && hasSerials(line)
  /** Serial numbers, colours and sizes give the quantity; nobody types it or cuts it. */
  const isCounted = (line: BillLine) => countsSerials(line) || hasColors(line)
  /** Set by the block that draws the list. */
  const hint = shallowRef<BarcodeHint | null>()

  /** When goods cannot be taken yet, the user is told why. */
  function mayTake(road: Road): boolean {
    if (locked.value) return false
    const reason = list.early?.(bill.value, road)
    if (reason) showText(reason, null, delays.noticeToast)
    return !reason
  }

  /** Tells later whether the page still holds this bill, and it still takes goods. */
  function stayingOpen() {
    const { draft } = bill.value
    return async () => {
      await whenSaved()
      return bill.value.draft === draft && !locked.value
    }
  }

  function keepWithinStock(line: BillLine) {
    const most = limited() && !isCounted(line) ? withinStock(line) : line.number
    if (most === line.number) return
    changeLine(line, { number: most })
    showTextTimeout(typeof list.limited === 'string' ? list.limited : '数量已超出库存数量，已重置为最大库存数量')
  }

  const stamped = (serials: SerialNumber[], { goodsId, hmxStorehouseId }: BillLine) =>
    serials.map((serial) => ({
      ...serial,
      goodsId,
      hmxStorehouseId,
      hmxStorehouseName: storehouses.nameOf(hmxStorehouseId),
    }))

  async function handleGoods(goods: GoodsLine[], road: Road = 'picker') {
    if (locked.value) return showText(`审核已通过，不能再${list.serials === 'enter' ? '录入' : '选择'}！`)
    const stillOpen = stayingOpen()
    const built = goods.map((record) => lineOf(record, list.side, storehouseId()))
    if (list.inOneStorehouse) built.forEach((line) => (line.hmxStorehouseId = storehouseId()))
    built.forEach((line) => (line.serialNumberList = stamped(line.serialNumberList, line)))
    const completed = list.complete ? await list.complete(built, goods, bill.value, road) : built
    if (!(await stillOpen())) return
    const added = list.once ? onlyOnce(completed, lines.value) : completed
    added.forEach(keepWithinStock)
    bill.value.lines.push(...added)
  }

  /** What the partner got before; nothing where the account book tracks nothing. */
  async function trackedTerms(hmxGoodsId: string, line: Pick<GoodsLine, 'unit' | 'unitScale' | 'salePrice'>) {
    if (!list.tracked || !tracks()) return
    const { salePrice, discountRate } = await getAppPriorityValue({
      hmxAccountBookId: getAccountBookId(),
      hmxCompanyId: (bill.value as Partial<WithPartner>).hmxCompanyId,
      hmxGoodsId,
      hmxStorehouseId: storehouseId(),
      unit: line.unit,
      unitScale: line.unitScale,
      bid: list.tracked,
    })
    return { salePrice: salePrice || line.salePrice, discountRate: Number(discountRate) }
  }

  async function handlePDAGoods(barCode: string) {
    const stillOpen = stayingOpen()
    const found = await scanByPda({ storehouseId: storehouseId(), barCode }, hint.value!)
    if (!found || !(await stillOpen())) return
    const goods = found as unknown as Goods & { specialColorSize: boolean }
    // The code on a case is that of the case, not of what is in it.
    const unit = goods.goodsManyNorms.find((row) => row.barCode === barCode)
    const held = lines.value.filter(({ goodsId }) => goodsId === goods.id)
    if (held.length && list.uncounted) return
    // A line from a template may have come before its warehouse, and so without its stock.
    for (const line of held.filter((line) => placeOf(line) === storehouseId()))
      line.useNumber ||= figure(goods.useNumber ?? goods.number)
    const known = held.find(({ unit_id }) => !unit || unit_id === unit.id)
    if (known) return countUp(known, 1)
    const perScan = held.length && isOnce() ? Number(unit?.scale) / held[0].unitScale : NaN
    if (Number.isInteger(perScan)) return countUp(held[0], perScan)
    const counted = goods.specialColorSize || (list.serials && goods.specialFunctionType?.includes('2'))
    const given = { selectNumber: counted ? 0 : 1, hmxStorehouseId: storehouseId() }
    const line = newLine(goods, { ...given, specialColorSize: goods.specialColorSize }, unit)
    const terms = await trackedTerms(goods.id, list.onlyTracked ? { ...line, salePrice: 0 } : line)
    if (await stillOpen())
      await handleGoods([{ ...line, ...priceLine({ ...line, ...terms }, line.selectNumber) }], 'handset')
  }

  function countUp(line: BillLine, by: number) {
    if (isCounted(line)) return
    const more = { ...line, number: accAdd(line.number, by) }
    if (limited() && withinStock(more) < more.number) return showText('已超出最大可用库存')
    changeLine(line, { number: more.number })
  }

  async function handleScanCode() {
    const code = mayTake('camera') && (await scanCode())
    if (code) handlePDAGoods(code)
  }

  const atRetail = (_line: BillLine, { retailPrice }: GoodsUnit) => ({ salePrice: figure(retailPrice) })

  /** For a line that has come without the units of its goods. */
  async function readUnits(line: BillLine) {
    if (line.goodsManyNorms.length) return
    const path = '/hmxGoods/hmxGoods/getManyNormsById'
    const { code, result } = await getAction<GoodsUnit[] | null>(path, { goodsId: line.goodsId })
    if (code !== 200 || !result) return
    const unit_id = result.find(({ unit }) => unit === line.unit)?.id ?? line.unit_id
    editor.quietly(() => Object.assign(line, { goodsManyNorms: result, unit_id }))
  }

  async function unitChange(line: BillLine, id: string) {
    const unit = line.goodsManyNorms.find((row) => row.id === id)
    if (!unit || id === line.unit_id) return
    changeLine(line, { ...inUnit(unit), ...(list.inUnit ?? atRetail)(line, unit, bill.value) })
    const terms = await trackedTerms(line.goodsId, line)
    if (terms && line.unit_id === id) changeLine(line, terms)
  }

  async function goodsStorehouseChange(line: BillLine, id: string) {
    if (id === line.hmxStorehouseId) return
    changeLine(line, { hmxStorehouseId: id, ...(countsSerials(line) && { number: 0, serialNumberList: [] }) })
    const { success, message, result } = await stockIn(line.goodsId, id)
    if (!success) return showText(message)
    if (line.hmxStorehouseId !== id) return
    line.useNumber = figure(result?.useNumber ?? result?.number)
    keepWithinStock(line)
  }

  /** The line's serial numbers in full; without them the user has been told why. */
  async function serialsOf({ serialNumberList }: BillLine): Promise<SerialNumber[] | undefined> {
    if (serialNumberList.every(isRead)) return serialNumberList
    const { success, message, result } = await getAction<SerialNumber[] | null>(
      '/hmxserialnumber/hmxSerialNumber/listByIds',
      { ids: serialNumberList.map(({ id }) => id).join() },
    )
    return success ? (result ?? []) : void showText(message)
  }

  function chooseSerials(line: BillLine) {
    const { goodsId, serialNumberList } = line
    const hmxStorehouseId = placeOf(line)
    const serialNumberId = serialNumberList.map(({ id }) => id).join()
    const place = { hmxStorehouseId, hmxStorehouseName: storehouses.nameOf(hmxStorehouseId) }
    const params = { goodsId, ...place, from: 'serial', serialNumberId, orderNumber: bill.value.orderNumber }
    return page.ask<[SerialNumber[]]>('/pages/selectSerial/selectSerial', params, 'visibleSerialList')
  }

  async function enterSerials(line: BillLine) {
    const serialNumberList = await serialsOf(line)
    const aItem = { ...line, serialNumberList, storehouseName: storehouses.nameOf(line.hmxStorehouseId) }
    const entry = '/pages/serialNumber/serialManagement'
    return serialNumberList && page.ask<[SerialNumber[]]>(entry, { aItem }, 'visibleSerialLists')
  }

  /** Numbers that leave are chosen from the warehouse of the line; those that come in are written down. */
  async function takeSerials(line: BillLine) {
    const answer = await (list.serials === 'choose' ? chooseSerials : enterSerials)(line)
    if (!answer || locked.value) return
    changeLine(line, { number: answer[0].length, serialNumberList: stamped(answer[0], line) })
  }

  return {
    side: list.side,
    title: list.title,
    serials: list.serials,
    layout: useLayout(() => (typeof list.layout === 'string' ? list.layout : list.layout(bill.value))),
    placeOf,
    readUnits,
    lines,
    total: useTotal(lines),
    hint,
    countsSerials,
    mayTake,
    pickerParams: () => list.picker(bill.value),
    keepWithinStock,
    handleGoods,
    handlePDAGoods,
    handleScanCode,
    unitChange,
    goodsStorehouseChange,
    serialsOf,
    takeSerials,
  }
}

export type GoodsEntry<B extends GoodsBill = GoodsBill> = ReturnType<typeof useGoodsEntry<B>>

/*
 * Brings goods into one side of a bill, by picker or scan, and updates a line when its unit,
 * warehouse, serial numbers or formula changes. The lines live in the bill that the whole editor
 * shares, and this code filters out those of its own side. Picked goods, scanned codes and formula
 * changes arrive as page events, while the camera scan hands its code to the same function as the
 * scan event. Server calls leave time for the user to go on, so several steps check afterwards
 * that the bill, unit or warehouse is still the one they asked for.
 */
import { newLine, priceLine } from '@/features/goods/line'
import type { Goods, GoodsLine, GoodsUnit, SerialNumber } from '@rules/goods/types'
import { getAction } from '@/common/http/interface'
import { getFormulaText } from '@/common/utils/formula'
import type { Formula } from '@rules/goods/types'
import { getAppPriorityValue } from '@/common/utils/priceTracking'
import { scanByPda, scanCode, type BarcodeHint } from '@/common/utils/scanning'
import { getAccountBookId, sysConfig } from '@/common/utils/session'
import { showText, showTextTimeout } from '@/common/utils/toast'
import { usePage } from '@/platform/page'
import { delays } from '@/platform/timing'
import { computed, watch } from 'vue'
import type { LineList } from './definition'
import type { BillEditor } from './editor'
import type { BillLayout } from './layout'
import { changeLine, hasColors, hasSerials, lineOf, withinStock } from './lines'
import type { BillLine, PartnerGoods } from '@rules/bill/types'

/** How goods come into a list of a bill, and what the user does with a line that needs the server. */
export function useGoodsEntry(editor: BillEditor, list: LineList, layout: BillLayout, hint: () => BarcodeHint) {
  const { definition, bill, locked, whenSaved, nameOfStorehouse } = editor
  const page = usePage()
  const lines = computed(() => bill.value.lines.filter(({ side }) => side === list.side))
  // Stock limits a quantity where goods leave and the settings do not allow negative stock. Both
  // conditions are read at each call.
  const limited = () => list.leaving && !sysConfig().allow_negative_inventory
  // With either kind of tracking, prices are asked for per partner, which is why a partner must
  // come first.
  const tracks = () => sysConfig().enable_price_tracking || sysConfig().enable_discount_tracking

  /** Why no goods can be taken yet. */
  function isEarly(scanned = false): boolean {
    const { hmxCompanyId, hmxStorehouseId } = bill.value
    const noPartner = tracks() && !hmxCompanyId && `价格跟踪或折扣跟踪模式下请先选择${definition.partner}！`
    // A scanned code passes without a warehouse on the bill. The picker and the camera button do
    // not, as they call this without the flag.
    const noStorehouse = list.leaving && !scanned && !hmxStorehouseId && '出库状态下请先选择出库仓库！'
    const reason = noPartner || noStorehouse
    if (reason) showText(reason, null, delays.noticeToast)
    return Boolean(reason)
  }

  function chooseGoods() {
    if (locked.value || isEarly()) return
    const { discountRate, hmxStorehouseId, hmxCompanyId } = bill.value
    page.open('/pages/goods_info/goods_select', {
      dr: discountRate,
      bid: definition.bid,
      sid: hmxStorehouseId,
      cid: hmxCompanyId,
      ...list.picker,
    })
  }

  // Lowers the quantity of a line to the stock and tells the user. If 8 are entered and
  // `withinStock` gives 5, the line gets 5; an equal figure changes nothing and shows no message.
  function keepWithinStock(line: BillLine) {
    // Serial numbers, colours and sizes are counted, not cut.
    const counted = hasSerials(line) || hasColors(line)
    const most = limited() && !counted ? withinStock(line) : line.number
    if (most === line.number) return
    changeLine(line, { number: most })
    showTextTimeout('数量已超出库存数量，已重置为最大库存数量')
  }

  // Appends goods to the bill as lines of this side. Picked goods and scanned ones both pass here,
  // so the lock is checked once more.
  function add(goods: GoodsLine[]) {
    if (locked.value) return showText('审核已通过，不能再选择！')
    // The new lines are read back from the bill by position, so that a correction reaches the
    // lines it holds and not the records passed in. With 3 lines before and 2 added, those at 3
    // and 4 are checked.
    const from = bill.value.lines.length
    bill.value.lines.push(...goods.map((record) => lineOf(record, list.side, bill.value.hmxStorehouseId)))
    bill.value.lines.slice(from).forEach(keepWithinStock)
  }

  const request = (goodsId: string, unit: string | undefined, unitScale: GoodsLine['unitScale'] = 1) => ({
    hmxAccountBookId: getAccountBookId(),
    hmxCompanyId: bill.value.hmxCompanyId,
    hmxGoodsId: goodsId,
    hmxStorehouseId: bill.value.hmxStorehouseId,
    unit,
    unitScale,
    bid: definition.bid,
  })

  async function takeScanned(barCode: string) {
    if (locked.value || isEarly(true)) return
    const { draft, hmxStorehouseId } = bill.value
    // Waits for a running save, then tells whether the same bill is still open for changes. The
    // draft is compared because it stays the same when a new bill is saved, so a scan during the
    // save is not lost.
    const stillOpen = async () => {
      await whenSaved()
      return bill.value.draft === draft && !locked.value
    }
    const goods = await scanByPda({ storehouseId: hmxStorehouseId, barCode }, hint())
    if (!goods || !(await stillOpen())) return
    const record = goods as unknown as Goods & { specialColorSize: boolean }
    // The code on a case is that of the case, not of what is in it.
    const unit = record.goodsManyNorms.find((row) => row.barCode === barCode)
    // If the code belongs to a unit, the line must have that unit, too. Scanning a case therefore
    // does not raise a line of single pieces. Any other code raises the first line of the goods.
    const known = lines.value.find(({ goodsId, unit_id }) => goodsId === goods.id && (!unit || unit_id === unit.id))
    if (!known) return addScanned(record, stillOpen, unit)
    // One more piece would not say which serial number or colour it is, so the scan leaves such a
    // line as it is.
    if (hasColors(known) || hasSerials(known)) return
    // The higher number is tried on a copy first. If 5 are in stock and the line has 5, the trial
    // with 6 is refused and the line stays at 5.
    const more = { ...known, number: known.number + 1 }
    if (limited() && withinStock(more) < more.number) return showText('已超出最大可用库存')
    changeLine(known, { number: more.number })
  }

  async function addScanned(
    goods: Goods & { specialColorSize: boolean },
    stillOpen: () => Promise<boolean>,
    unit?: GoodsUnit,
  ) {
    // Goods with a special function start at 0, others at 1 for the piece just scanned.
    const counted = !goods.specialFunctionType
    const line = newLine(
      goods,
      {
        selectNumber: counted ? 1 : 0,
        hmxStorehouseId: bill.value.hmxStorehouseId,
        specialColorSize: goods.specialColorSize,
      },
      unit,
    )
    if (!tracks()) return add([line])
    const { salePrice, discountRate } = await getAppPriorityValue(request(goods.id, line.unit, line.unitScale))
    // A tracked price of 0 or none falls back to the price that the line already has.
    const terms = { salePrice: salePrice || line.salePrice, discountRate: Number(discountRate), taxRate: line.taxRate }
    // The price request took time, so the bill is checked again before the line goes in.
    if (await stillOpen()) add([{ ...line, ...priceLine(terms, line.selectNumber) }])
  }

  async function scan() {
    if (locked.value || isEarly()) return
    const code = await scanCode()
    if (code) takeScanned(code)
  }

  async function setUnit(line: BillLine, id: string) {
    const unit = line.goodsManyNorms.find((row) => row.id === id)
    if (!unit) return
    const { scale, specs = '', barCode = '', retailPrice } = unit
    // A scale that is missing, zero or not a number counts as 1.
    const inUnit = { unit_id: id, unit: unit.unit, unitScale: Number(scale) || 1, norms: specs, goodsCode: barCode }
    // The unit and its retail price apply at once. A tracked price replaces the latter when it
    // arrives.
    changeLine(line, { ...inUnit, salePrice: Number(retailPrice) || 0 })
    if (!tracks()) return
    const { salePrice, discountRate } = await getAppPriorityValue(request(line.goodsId, unit.unit, scale))
    // The user may have chosen yet another unit meanwhile, whose price must not be overwritten.
    if (line.unit_id !== id) return
    changeLine(line, { salePrice: salePrice || line.salePrice, discountRate: Number(discountRate) })
  }

  async function setStorehouse(line: BillLine, storehouseId: string) {
    // The chosen serial numbers belong to the former warehouse, so they go, and the quantity with
    // them.
    const emptied = hasSerials(line) ? { number: 0, serialNumberList: [] } : {}
    changeLine(line, { hmxStorehouseId: storehouseId, ...emptied })
    const { success, message, result } = await getAction<{ useNumber: number }>(
      '/hmxStorehouseGoods/hmxStorehouseGoods/getNumberByGoodsIdAndStorehouseId',
      { goodsId: line.goodsId, storehouseId },
    )
    if (!success) return showText(message)
    // A late answer for a warehouse that the line has left is dropped.
    if (line.hmxStorehouseId !== storehouseId) return
    // The stock of the new warehouse must be on the line before the quantity is checked.
    line.useNumber = Number(result.useNumber)
    keepWithinStock(line)
  }

  /** Numbers that leave are chosen from the warehouse of the line; those that come in are written down. */
  async function takeSerials(line: BillLine) {
    const { goodsId, hmxStorehouseId, serialNumberList } = line
    const storehouseName = nameOfStorehouse(hmxStorehouseId)
    const chosen = {
      goodsId,
      hmxStorehouseId,
      from: 'serial',
      serialNumberId: serialNumberList.map(({ id }) => id).join(),
      orderNumber: bill.value.orderNumber,
    }
    const answer =
      list.serials === 'choose'
        ? await page.ask<[SerialNumber[]]>('/pages/selectSerial/selectSerial', chosen, 'visibleSerialList')
        : await page.ask<[SerialNumber[]]>(
            '/pages/serialNumber/serialManagement',
            { aItem: { ...line, storehouseName } },
            'visibleSerialLists',
          )
    // There is no answer to take over, or the bill was locked while the other page was open.
    if (!answer || locked.value) return
    const serials = answer[0].map((serial) => ({ ...serial, goodsId, hmxStorehouseId }))
    // The quantity follows from the list: three serial numbers make it 3, an empty list 0.
    changeLine(line, { number: serials.length, serialNumberList: serials })
  }

  const linesWith = (goodsId?: string) => lines.value.filter((line) => line.goodsId === goodsId)

  /** Every line of the goods counts with the formula; its text may have changed. */
  async function takeFormula({ id, name, goodsId }: { id: string; name: string; goodsId: string }) {
    const { success, message, result } = await getAction<Formula[]>(
      '/hmxGoodsExtendFormula/hmxGoodsExtendFormula/list',
      { goodsId },
    )
    if (!success) return showText(message)
    for (const line of linesWith(goodsId)) {
      const formula = { formulaId: id, formulaName: name, formulaList: result }
      // The text depends on the columns of the layout as well as on the formula.
      changeLine(line, { ...formula, formula: getFormulaText(id, formula, layout.columns.value) })
    }
  }

  function dropFormula(id: string) {
    const none = { formulaId: '', formulaName: '', formula: '' }
    lines.value.filter(({ formulaId }) => formulaId === id).forEach((line) => changeLine(line, none))
  }

  async function takePartnerNames(companyId: string, goodIds: string) {
    const { success, result } = await getAction<(PartnerGoods & { goodsId: string })[]>(
      '/hmxCustomerMaterialCode/hmxCustomerMaterialCode/getCustomerMaterialCodeByGroup',
      { companyId, goodIds },
    )
    // Partner names are an addition, so a refusal passes without a message.
    if (!success) return
    for (const { goodsId, outerGoodsName, outerGoodsNumber, outerGoodsSpecs, outerGoodsUnit } of result) {
      const names = { outerGoodsName, outerGoodsNumber, outerGoodsSpecs, outerGoodsUnit }
      linesWith(goodsId).forEach((line) => Object.assign(line, names))
    }
  }
  // Joined to a string, the ids compare by value. Lines of goods a, b and a give "a,b", and a
  // changed quantity does not ask the server again.
  const goodIds = computed(() => [...new Set(lines.value.map(({ goodsId }) => goodsId))].join())
  watch([() => bill.value.hmxCompanyId, goodIds], ([partner, ids]) => {
    if (partner && ids) takePartnerNames(partner, ids)
  })

  // Goods sent without a side are taken, too; those marked for another side are left to its list.
  page.on('billSelectGoods', (goods: GoodsLine[], from?: string) => {
    if (!from || from === list.side) add(goods)
  })
  page.on('scanCodeByPda', ({ code }: { code: string }) => void takeScanned(code))
  page.on('updateFormula', async ({ formulaId: id, formulaName: name, goodsId }) => {
    // The columns must be fresh before the formula text is built from them.
    await layout.reload()
    takeFormula({ id, name, goodsId })
  })
  page.on('deleteFormula', dropFormula)

  return { lines, chooseGoods, scan, setUnit, setStorehouse, takeSerials, takeFormula, dropFormula }
}

export type GoodsEntry = ReturnType<typeof useGoodsEntry>

import { hasColorSize, hasSerialNumbers } from '@rules/goods/record'
import { getAction } from '@/common/http/interface'
import { followsUnit, getTracked, isTracked } from '@/common/utils/priceTracking'
import { getAccountBookId } from '@/common/utils/session'
import { showText } from '@/common/utils/toast'
import { reactive, shallowRef, type Ref } from 'vue'
import { changeUnit, countLine, newLine, takeTracked } from './line'
import type { Goods, GoodsLine } from '@rules/goods/types'

/** What a bill says when it opens the goods picker. */
export interface GoodsPickerParams {
  /** The bill's warehouse. */
  sid?: string
  hmxOutStorehouseId?: string
  /** The bill's partner. */
  cid?: string
  /** Sales, purchases and finished goods (cprkd) have tracked prices. A cost adjustment (cbtzd) counts no colours and sizes. */
  bid?: 'sales' | 'purchase' | 'cprkd' | 'cbtzd' | 'production'
  /** A purchase receipt shows prices only to those who may see costs. */
  btype?: 'cgrkd' | 'cprkd'
  /** Goods that go out come from the bill's warehouse alone. */
  accessType?: 'in' | 'out'
  /** Comes back with the lines. */
  from?: string
  /** One goods alone is wanted, for a line that was recognised wrongly. */
  fromType?: 'AI'
  /** The goods itself is wanted, without a quantity. */
  MaterialCode?: boolean
  /** New serial numbers are entered, or none are asked for; else they are chosen from the stock. */
  sertialType?: 'add' | 'noserial'
  onlySerialNumbers?: 1
  goodsNatureId?: string
  /** A single serial number is chosen, to be changed. */
  tiaozheng?: boolean
  /** The bill hides its prices from the user, and takes none of his. */
  pricesHidden?: boolean
  /** All goods of the bill lie in its own warehouse. */
  inOneStorehouse?: boolean
  /** That there is nothing of a goods can be said of colours, sizes and serial numbers too. */
  countsNone?: boolean
}

/** How the quantity of a goods comes about in the bill that asks. */
export function countedBy(goods: Goods, { bid, sertialType }: GoodsPickerParams) {
  if (hasColorSize(goods) && bid !== 'cbtzd') return 'colorSizes'
  return hasSerialNumbers(goods) && sertialType !== 'noserial' ? 'serialNumbers' : 'hand'
}

/** Each goods has one line: a later one takes the place of the earlier. */
export const withLine = (lines: GoodsLine[], line: GoodsLine) =>
  lines.some(({ id }) => id === line.id)
    ? lines.map((other) => (other.id === line.id ? line : other))
    : [...lines, line]

const storehouseOf = ({ sid, hmxOutStorehouseId }: Pick<GoodsPickerParams, 'sid' | 'hmxOutStorehouseId'>) =>
  sid || hmxOutStorehouseId || ''

/** The line takes what the partner got before. An answer that comes late leaves alone what the user has chosen since. */
export async function takeTrackedTerms(
  line: GoodsLine,
  params: Pick<GoodsPickerParams, 'bid' | 'cid' | 'sid' | 'hmxOutStorehouseId'>,
  unitChosen: boolean,
) {
  const { bid, cid } = params
  if (!isTracked(bid) || (unitChosen && !followsUnit(bid))) return
  const { id, unit, unitScale, salePrice } = line
  const tracked = await getTracked(bid, {
    hmxAccountBookId: getAccountBookId(),
    hmxCompanyId: cid,
    hmxGoodsId: id,
    hmxStorehouseId: storehouseOf(params),
    ...(unitChosen ? { unit, unitRate: unitScale } : { unit: '', unitRate: '' }),
  })
  if (tracked && line.unit === unit && line.salePrice === salePrice)
    Object.assign(line, takeTracked(line, tracked, unitChosen))
}

async function readStock(line: GoodsLine) {
  const { id: goodsId, hmxStorehouseId } = line
  const { success, message, result } = await getAction<{ number: number; useNumber?: number }>(
    '/hmxStorehouseGoods/hmxStorehouseGoods/getNumberByGoodsIdAndStorehouseId',
    { goodsId, storehouseId: hmxStorehouseId },
  )
  if (!success) showText(message)
  else if (line.hmxStorehouseId === hmxStorehouseId)
    Object.assign(line, { number: result.number, useNumber: result.useNumber ?? result.number })
}

/** The lines that are being picked, with the prices and the stock that the server knows for them. */
export function usePickedLines(params: GoodsPickerParams, storehouseId: Ref<string>) {
  const cart = shallowRef<GoodsLine[]>([])
  const lookups = new Set<Promise<unknown>>()

  function track(line: GoodsLine, unitChosen: boolean) {
    const lookup = takeTrackedTerms(line, params, unitChosen).finally(() => lookups.delete(lookup))
    lookups.add(lookup)
  }

  /** A line of the goods that nobody has counted yet. */
  function start(goods: Goods): GoodsLine {
    const hmxStorehouseId = (!params.inOneStorehouse && storehouseId.value) || storehouseOf(params)
    const specialColorSize = countedBy(goods, params) === 'colorSizes'
    const line = reactive(newLine(goods, { selectNumber: 0, hmxStorehouseId, specialColorSize }))
    track(line, false)
    // The list shows the stock of the chosen warehouse, or of all together.
    if (hmxStorehouseId !== storehouseId.value) readStock(line)
    return line
  }

  return {
    cart,
    start,
    lineOf: (goods: Goods) => cart.value.find(({ id }) => id === goods.id),
    /** Until then a line may still have the price of the goods in place of the partner's. */
    priced: () => Promise.allSettled(lookups),

    /** Puts the line into the cart; without a quantity it leaves, unless that is what was counted. */
    keep(line: GoodsLine) {
      cart.value =
        line.selectNumber || params.countsNone
          ? withLine(cart.value, line)
          : cart.value.filter(({ id }) => id !== line.id)
    },

    /** What was counted for one warehouse does not hold for another. */
    changeWarehouse(line: GoodsLine, hmxStorehouseId: string) {
      const nothing = { serialNumberList: [], attributeOrderInfoRequest: [] }
      Object.assign(line, { hmxStorehouseId, ...nothing, ...countLine(line, 0) })
      readStock(line)
    },

    chooseUnit(line: GoodsLine, id: string) {
      const unit = line.goodsManyNorms.find((row) => row.id === id)!
      Object.assign(line, changeUnit(line, unit))
      track(line, true)
    },
  }
}

import { hasColorSize, hasSerialNumbers } from '@rules/goods/record'
import { getAction } from '@/common/http/interface'
import { getTracked, isTracked } from '@/common/utils/priceTracking'
import { getAccountBookId } from '@/common/utils/session'
import { showText } from '@/common/utils/toast'
import { reactive, shallowRef, type Ref } from 'vue'
import { changeUnit, countLine, newLine, takeTracked } from './pickedLine'
import type { RecognisedRow } from '@rules/recognisedOrder'
import type { Goods, GoodsLine, GoodsUnit } from '@rules/goods/types'

/** The parameters with which a bill opens the goods picker. */
export interface GoodsPickerParams {
  /** The bill's warehouse. */
  sid?: string
  hmxOutStorehouseId?: string
  /** The bill's partner. */
  cid?: string
  /** The kind of bill, for the proposed prices. In a cost adjustment (cbtzd), colours and sizes are not counted. */
  bid?: 'sales' | 'purchase' | 'cprkd' | 'cbtzd' | 'production' | 'opening'
  /** The goods go back to the partner, or come back from him. */
  isReturned?: boolean
  /** Lines have no discount of their own. That of the last bill is deducted from the proposed price. */
  withoutTrackedDiscount?: boolean
  /** For a purchase receipt (cgrkd), prices are shown only to users who may see costs. */
  btype?: 'cgrkd' | 'cprkd'
  /** With `out`, the goods leave the warehouse of the bill, so the user cannot change the warehouse filter. */
  accessType?: 'in' | 'out'
  /** Returned with the lines, so that a bill with two lists can tell them apart. */
  from?: string
  /** Allows only one goods, for a row of an order text. */
  fromType?: 'AI'
  /** The row for which the goods is picked. */
  ordered?: Omit<RecognisedRow, 'remark'>
  /** Returns the picked goods itself, without a quantity. */
  MaterialCode?: boolean
  /** `add`: serial numbers are entered. `noserial`: none are needed. Otherwise they are chosen from the stock. */
  sertialType?: 'add' | 'noserial'
  onlySerialNumbers?: 1
  goodsNatureId?: string
  /** Allows choosing only one serial number, which the bill will change. */
  tiaozheng?: boolean
  /** The user can neither see nor enter prices. */
  pricesHidden?: boolean
  /** All lines use the warehouse of the bill. */
  inOneStorehouse?: boolean
  /** The bill takes only one line for each goods. */
  isOnce?: boolean
  /** Allows a quantity of 0, also for goods with colours, sizes or serial numbers. */
  allowsZero?: boolean
  /** The id and the number of a saved bill. It can use the colours, sizes and serial numbers that it has reserved. */
  orderId?: string
  orderNumber?: string
}

/** How the quantity of a goods is entered: by colour and size, by serial number, or typed. */
export function countedBy(goods: Goods, { bid, sertialType }: GoodsPickerParams) {
  if (hasColorSize(goods) && bid !== 'cbtzd') return 'colorSizes'
  return hasSerialNumbers(goods) && sertialType !== 'noserial' ? 'serialNumbers' : 'hand'
}

/** Adds a line, or replaces the existing line of the same goods. */
export const withLine = (lines: GoodsLine[], line: GoodsLine) =>
  lines.some(({ id }) => id === line.id)
    ? lines.map((other) => (other.id === line.id ? line : other))
    : [...lines, line]

const storehouseOf = ({ sid, hmxOutStorehouseId }: Pick<GoodsPickerParams, 'sid' | 'hmxOutStorehouseId'>) =>
  sid || hmxOutStorehouseId || ''

/** Applies the tracked price and discount of the partner, unless the user has changed unit or price in the meantime. */
export async function takeTrackedTerms(
  line: GoodsLine,
  params: Pick<
    GoodsPickerParams,
    'bid' | 'cid' | 'sid' | 'hmxOutStorehouseId' | 'isReturned' | 'withoutTrackedDiscount'
  >,
  unitChosen: boolean,
) {
  const { bid, cid } = params
  if (!isTracked(bid)) return
  const { id, unit, unitScale, salePrice } = line
  const tracked = await getTracked(bid, {
    hmxAccountBookId: getAccountBookId(),
    hmxCompanyId: cid,
    hmxGoodsId: id,
    hmxStorehouseId: storehouseOf(params),
    isReturned: params.isReturned,
    afterDiscount: params.withoutTrackedDiscount,
    ...(unitChosen ? { unit, unitRate: unitScale } : { unit: '', unitRate: '' }),
  })
  if (!tracked || line.unit !== unit || line.salePrice !== salePrice) return
  const terms = params.withoutTrackedDiscount ? { price: tracked.price } : tracked
  Object.assign(line, takeTracked(line, terms, unitChosen))
}

async function readStock(line: GoodsLine) {
  const { id: goodsId, hmxStorehouseId } = line
  const { success, message, result } = await getAction<{ number: number; useNumber?: number; currentNumber?: number }>(
    '/hmxStorehouseGoods/hmxStorehouseGoods/getNumberByGoodsIdAndStorehouseId',
    { goodsId, storehouseId: hmxStorehouseId },
  )
  if (!success) showText(message)
  else if (line.hmxStorehouseId === hmxStorehouseId)
    Object.assign(line, {
      number: result.currentNumber ?? result.number,
      useNumber: result.useNumber ?? result.number,
    })
}

/** The lines in the cart of the goods picker. Their tracked prices and their stock are read from the server. */
export function usePickedLines(params: GoodsPickerParams, storehouseId: Ref<string>) {
  const cart = shallowRef<GoodsLine[]>([])
  const lookups = new Set<Promise<unknown>>()

  function track(line: GoodsLine, unitChosen: boolean) {
    const lookup = takeTrackedTerms(line, params, unitChosen).finally(() => lookups.delete(lookup))
    lookups.add(lookup)
  }

  /** Creates a line without a quantity. Its unit is the last one of the partner, unless another is passed. */
  function start(goods: Goods, unit?: GoodsUnit): GoodsLine {
    const hmxStorehouseId = (!params.inOneStorehouse && storehouseId.value) || storehouseOf(params)
    const specialColorSize = countedBy(goods, params) === 'colorSizes'
    const line = reactive(newLine(goods, { selectNumber: 0, hmxStorehouseId, specialColorSize }, unit, params.bid))
    track(line, Boolean(unit))
    // The stock in the list is that of the filtered warehouse, or of all together.
    if (hmxStorehouseId !== storehouseId.value) readStock(line)
    return line
  }

  function chooseUnit(line: GoodsLine, id: string) {
    const unit = line.goodsManyNorms.find((row) => row.id === id)!
    Object.assign(line, changeUnit(line, unit, params.bid))
    track(line, true)
  }

  return {
    cart,
    start,
    chooseUnit,
    lineOf: (goods: Goods) => cart.value.find(({ id }) => id === goods.id),
    /** Resolves with true when all tracked prices have been read. Until then, lines may have the retail price instead. */
    async priced() {
      while (lookups.size) await Promise.allSettled(lookups)
      return true
    },

    /** Puts a line into the cart. A line without a quantity is removed, unless the bill allows 0. */
    keep(line: GoodsLine) {
      cart.value =
        line.selectNumber || params.allowsZero
          ? withLine(cart.value, line)
          : cart.value.filter(({ id }) => id !== line.id)
    },

    /** Changes the warehouse of a line. The quantity is reset, because it was entered for the old warehouse. */
    changeWarehouse(line: GoodsLine, hmxStorehouseId: string) {
      const noCounts = { serialNumberList: [], attributeOrderInfoRequest: [] }
      // If the stock is read late, or not at all, that of the former warehouse must not limit the quantity.
      const unknown = { number: undefined, useNumber: undefined }
      Object.assign(line, { hmxStorehouseId, ...unknown, ...noCounts, ...countLine(line, 0) })
      readStock(line)
    },
  }
}

/*
 * Answers two read requests for serial numbers: a search within one goods and warehouse, and a
 * lookup by ids. Both end in shownTo, which drops numbers in warehouses that are not the caller's
 * own and replaces the internal holder with the order number of that bill.
 */
import type { SerialNumber } from '@rules/goods/types'
import { anyMember, list, text, type Call, type Routes } from '../core/api'
import { bills } from './store'
import { goods } from '../records/goods'
import { serialsIn, serialWithId, type StoredSerial } from '../ledger/serials'
import { field } from '../core/input'
import { memoize } from '../core/memo'
import { isOwnWarehouse } from '../records/warehouses'

/** Lists the serial numbers in stock, for choosing outgoing ones. */

const path = '/hmxserialnumber/hmxSerialNumber'

function shownTo(call: Call, serials: StoredSerial[]): SerialNumber[] {
  const isOwn = isOwnWarehouse(call)
  const numberOf = memoize((bill) => bills.head(bill)?.orderNumber)
  return serials
    .filter(({ hmxStorehouseId }) => isOwn(hmxStorehouseId))
    .map(({ holder, ...serial }) => (holder ? { ...serial, orderNumber: numberOf(holder) } : serial))
}

function inStock(call: Call): SerialNumber[] {
  const { data } = call
  const { id } = field.found('商品', goods)(data.goodsId)
  const [keywords, from, to] = [data.keywords, data.startSerial, data.endSerial].map((value) => text(value).trim())
  // An empty keyword is part of any text, so leaving it out filters nothing.
  const holds = (part: string) => part.toLowerCase().includes(keywords.toLowerCase())
  // The range compares text, not numbers: A10 lies before A2. An empty start admits everything,
  // but an empty end has to be skipped, since no number would be <= ''.
  const found = serialsIn(id, text(data.hmxStorehouseId))
    .filter(({ hmxSerialNumber1: first, hmxSerialNumber2: second }) => holds(first) || holds(second))
    .filter(({ hmxSerialNumber1: first }) => first >= from && (!to || first <= to))
  return shownTo(call, found)
}

/**
 * Ids without a serial number yield an empty array and drop out, so the reply can be shorter than
 * the request.
 */
export default {
  [`GET ${path}/listSerailNumber`]: anyMember(inStock),
  [`GET ${path}/listByIds`]: anyMember((call) =>
    shownTo(
      call,
      list(call.data.ids).flatMap((id) => serialWithId(id) ?? []),
    ),
  ),
} satisfies Routes

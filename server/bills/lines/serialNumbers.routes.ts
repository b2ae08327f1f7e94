import { inSerialRange } from '@rules/goods/serialRange'
import type { SerialNumber } from '@rules/goods/types'
import { anyMember, list, text, type Call, type Routes } from '../../core/api'
import { bills } from '../bill/store'
import { goods } from '../../records/goods'
import { serialsIn, serialWithId, type StoredSerial } from '../../ledger/serials'
import { field } from '../../core/input'
import { memoize } from '../../core/memo'
import { isOwnWarehouse } from '../../records/warehouses'
import { serialsMissedByCounts } from '../bill/serials'

/** Lists the serial numbers in stock, from which the user chooses outgoing ones, and those that a count has missed. */

const path = '/hmxserialnumber/hmxSerialNumber'

/** The serial numbers that the user may see, each with the number of the bill that has reserved or written it off. */
function serialsToReply(call: Call, serials: StoredSerial[]): SerialNumber[] {
  const isAllowed = isOwnWarehouse(call)
  const numberOf = memoize((bill) => bills.head(bill)?.orderNumber)
  return serials
    .filter(({ hmxStorehouseId }) => isAllowed(hmxStorehouseId))
    .map(({ holder, ...serial }) => (holder ? { ...serial, orderNumber: numberOf(holder) } : serial))
}

function searchSerials(call: Call): SerialNumber[] {
  const { data } = call
  const { id } = field.found('商品', goods)(data.goodsId)
  const [keywords, from, to] = [data.keywords, data.startSerial, data.endSerial].map((value) => text(value).trim())
  const matches = (part: string) => part.toLowerCase().includes(keywords.toLowerCase())
  const isInRange = inSerialRange(from, to)
  const storehouse = text(data.hmxStorehouseId)
  const found = [...serialsIn(id, storehouse), ...serialsMissedByCounts(id, storehouse)]
    .filter(({ hmxSerialNumber1: first, hmxSerialNumber2: second }) => matches(first) || matches(second))
    .filter(({ hmxSerialNumber1: first }) => isInRange(first))
  return serialsToReply(call, found)
}

export default {
  [`GET ${path}/listSerailNumber`]: anyMember(searchSerials),
  [`GET ${path}/listByIds`]: anyMember((call) =>
    serialsToReply(
      call,
      list(call.data.ids).flatMap((id) => serialWithId(id) ?? []),
    ),
  ),
} satisfies Routes

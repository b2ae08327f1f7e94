/*
 * Lets the user pick the serial numbers of a goods line on another page and turns the answer into
 * both its numbers and its quantity. takeSerials picks the page by the list's `serials` setting:
 * the choosing page gets only joined ids, while the entry page needs whole records, so serialsOf
 * runs before it opens. Either answer goes through withLineFields and then into the line by
 * enterPieces.
 */
import { getAction } from '@/common/http/interface'
import { getTime } from '@/common/utils/dateFormatter'
import { showText } from '@/common/utils/toast'
import type { BillEditor } from '@/features/bill/editor'
import { usePage } from '@/platform/page'
import type { BillLine } from '@rules/bill/types'
import type { SerialNumber } from '@rules/goods/types'
import type { GoodsBill, LineList } from './definition'
import type { LineState } from './lineState'
import { enterPieces } from './billLine'
import type { Storehouses } from './storehouses'
import { isLoaded } from './wire'

/** Reads the serial numbers of a line by their ids. If it fails, shows the message and returns undefined. */
async function serialsOf({ serialNumberList }: BillLine): Promise<SerialNumber[] | undefined> {
  // An empty list passes this test too, so a line without numbers causes no request. A single
  // entry with only an id makes the whole list be read.
  if (serialNumberList.every(isLoaded)) return serialNumberList
  const { success, message, result } = await getAction<SerialNumber[] | null>(
    '/hmxserialnumber/hmxSerialNumber/listByIds',
    { ids: serialNumberList.map(({ id }) => id).join() },
    'reading',
  )
  // A null result of a successful reply becomes an empty list, which callers can tell from the
  // undefined of a failure.
  return success ? (result ?? []) : void showText(message)
}

/** Chooses or enters the serial numbers of a line. */
export function useLineSerials<B extends GoodsBill>(
  { bill, locked }: BillEditor<B>,
  list: LineList<B>,
  { storehouseIdOf }: LineState<B>,
  storehouses: Storehouses,
) {
  const page = usePage()

  // The line's goods and warehouse come after the spread, so they replace whatever the page
  // returned for them.
  const withLineFields = (serials: SerialNumber[], { goodsId, hmxStorehouseId }: BillLine) =>
    serials.map((serial) => ({
      ...serial,
      goodsId,
      hmxStorehouseId,
      hmxStorehouseName: storehouses.nameOf(hmxStorehouseId),
    }))

  function chooseSerials(line: BillLine) {
    const { goodsId, serialNumberList } = line
    const hmxStorehouseId = storehouseIdOf(line)
    const serialNumberId = serialNumberList.map(({ id }) => id).join()
    const place = { hmxStorehouseId, hmxStorehouseName: storehouses.nameOf(hmxStorehouseId) }
    const params = { goodsId, ...place, from: 'serial', serialNumberId, orderNumber: bill.value.orderNumber }
    return page.openForResult<[SerialNumber[]]>('/pages/selectSerial/selectSerial', params, 'visibleSerialList')
  }

  async function enterSerials(line: BillLine) {
    const serialNumberList = await serialsOf(line)
    const aItem = { ...line, serialNumberList, storehouseName: storehouses.nameOf(line.hmxStorehouseId) }
    const entry = '/pages/serialNumber/serialManagement'
    // Only a failed reading stops here. An empty list is truthy, so the page still opens for a
    // line without numbers.
    return serialNumberList && page.openForResult<[SerialNumber[]]>(entry, { aItem }, 'visibleSerialLists')
  }

  /** Opens the page for choosing numbers from the stock, or for entering incoming ones. */
  async function takeSerials(line: BillLine) {
    const opened = getTime()
    const answer = await (list.serials === 'choose' ? chooseSerials : enterSerials)(line)
    // The bill can become locked while the page is open, so this is checked after the wait. An
    // answer with an empty list goes on and sets the quantity to 0.
    if (!answer || locked.value) return
    enterPieces(line, { number: answer[0].length, serialNumberList: withLineFields(answer[0], line) }, opened)
  }

  return { withLineFields, serialsOf, takeSerials }
}

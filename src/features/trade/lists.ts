/*
 * Builds the goods lists that the definitions of purchase and sales bills use. `listOf` holds what
 * is common, and the other functions spread its result and override parts of it, so the order of
 * the spreads matters. `picker` and `preventsAdding` take the bill as an argument and therefore go
 * by its partner and warehouse at the moment of the call.
 */
import { partnerMissing } from '@/features/lines/checks'
import type { LineList, StorehouseField } from '@/features/lines/definition'
import type { Params } from '@/platform/stack'
import type { BillKind } from '@rules/bill/kinds'
import type { Side, TradeBill } from '@rules/bill/types'
import { bidOf, partnerOf } from './definition'

/** The goods lists of purchase and sales bills. */

type List = LineList<TradeBill>

function listOf(kind: BillKind, side: Side, storehouse: StorehouseField, moreParams: (id: string) => Params): List {
  const bid = bidOf(kind)
  // Goods that leave on a purchase bill or come in on a sales bill are returns. Side 'none', as on
  // orders, is not a return.
  const isReturned = side === (bid === 'purchase' ? 'out' : 'in')
  return {
    side,
    title: '单据明细',
    layout: kind.layouts[0],
    storehouse,
    tracked: bid,
    isReturned,
    // `moreParams` is spread last and can replace the common parameters.
    picker: (bill) => ({
      dr: bill.discountRate,
      bid,
      isReturned,
      sid: bill[storehouse],
      cid: bill.hmxCompanyId,
      ...moreParams(bill[storehouse]),
    }),
    preventsAdding: (bill) => partnerMissing(bill, partnerOf(kind)),
  }
}

export const orderedGoods = (kind: BillKind): List =>
  listOf(kind, 'none', 'hmxStorehouseId', () => ({ sertialType: 'noserial' }))

export const incomingGoods = (kind: BillKind, picker: Params = {}): List => ({
  ...listOf(kind, 'in', 'hmxStorehouseId', () => ({ sertialType: 'add', ...picker })),
  serials: 'enter',
})

const storehouseFirst = '出库状态下请先选择出库仓库！'

export const outgoingGoods = (kind: BillKind, storehouse: StorehouseField = 'hmxStorehouseId'): List => ({
  ...listOf(kind, 'out', storehouse, (hmxOutStorehouseId) => ({ hmxOutStorehouseId, accessType: 'out' })),
  serials: 'choose',
  limitedToStock: true,
  // The first missing item is reported, the partner before the warehouse. A handset scan is not
  // held up by a missing warehouse here.
  preventsAdding: (bill, method) =>
    partnerMissing(bill, partnerOf(kind)) || (method !== 'handset' && !bill[storehouse] && storehouseFirst),
})

/** The list of a delivery. A scan with the camera asks for the warehouse first, then for the customer. */
export function deliveredGoods(kind: BillKind): List {
  const list = outgoingGoods(kind)
  // If customer and warehouse are both missing, the camera names the warehouse, while the picker
  // names the customer.
  const early: List['preventsAdding'] = (bill, method) =>
    method === 'camera' && !bill.hmxStorehouseId ? storehouseFirst : list.preventsAdding!(bill, method)
  return { ...list, preventsAdding: early, requiresTrackedPrice: true }
}

/**
 * The two lists of an exchange. The discount of the bill applies only to outgoing goods.
 * `ending` is the punctuation of the messages for the camera.
 */
export function exchangedGoods(kind: BillKind, ending: string): Record<'in' | 'out', List> {
  function exchangeList(list: List, way: '入' | '出', layout: string, picker: Params = {}): List {
    // The keys are the methods of adding goods, because `missing[method]` looks the text up.
    const missing = {
      picker: `请先选择${way}库仓库！`,
      camera: `请先选择${way}库仓库${ending}`,
      handset: `请先选择换${way}仓库`,
    }
    return {
      ...list,
      title: `换${way}明细`,
      layout,
      // The extra parameters come last, so `dr: undefined` for the incoming list removes the
      // discount that `listOf` has set.
      picker: (bill) => ({ ...list.picker(bill), from: list.side, ...picker }),
      // This replaces the check of the underlying list instead of adding to it, so on an exchange
      // a handset scan needs the warehouse too.
      preventsAdding: (bill, method) =>
        partnerMissing(bill, partnerOf(kind), method === 'camera' ? ending : undefined) ||
        (!bill[list.storehouse] && missing[method]),
    }
  }
  // `kind` needs a second layout here, for the outgoing goods.
  return {
    in: exchangeList(incomingGoods(kind), '入', kind.layouts[0], { dr: undefined }),
    out: exchangeList(outgoingGoods(kind, 'hmxOutStorehouseId'), '出', kind.layouts[1]),
  }
}

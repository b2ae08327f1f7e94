import { partnerFirst } from '@/features/lines/checks'
import type { LineList, Road, StorehouseField } from '@/features/lines/definition'
import type { Params } from '@/platform/stack'
import type { BillKind } from '@rules/bill/kinds'
import type { Side, TradeBill } from '@rules/bill/types'
import { bidOf, partnerOf } from './definition'

/** The lists of goods that are bought and sold. */

type List = LineList<TradeBill>

function listOf(kind: BillKind, side: Side, storehouse: StorehouseField, own: (id: string) => Params): List {
  const bid = bidOf(kind)
  return {
    side,
    title: '单据明细',
    layout: kind.layouts[0],
    storehouse,
    tracked: bid,
    picker: (bill) => ({
      dr: bill.discountRate,
      bid,
      sid: bill[storehouse],
      cid: bill.hmxCompanyId,
      ...own(bill[storehouse]),
    }),
    early: (bill) => partnerFirst(bill, partnerOf(kind)),
  }
}

export const orderedGoods = (kind: BillKind): List =>
  listOf(kind, 'none', 'hmxStorehouseId', () => ({ sertialType: 'noserial' }))

export const incomingGoods = (kind: BillKind, picker: Params = {}): List => ({
  ...listOf(kind, 'in', 'hmxStorehouseId', () => ({ sertialType: 'add', ...picker })),
  serials: 'enter',
})

export const outgoingGoods = (kind: BillKind, storehouse: StorehouseField = 'hmxStorehouseId'): List => ({
  ...listOf(kind, 'out', storehouse, (hmxOutStorehouseId) => ({ hmxOutStorehouseId, accessType: 'out' })),
  serials: 'choose',
  limited: true,
  early: (bill, road) =>
    partnerFirst(bill, partnerOf(kind)) || (road !== 'handset' && !bill[storehouse] && '出库状态下请先选择出库仓库！'),
})

/** The two lists of an exchange. The discount of the bill is that of the goods that go out. */
export function exchangedGoods(kind: BillKind): Record<'in' | 'out', List> {
  function asOneOfTwo(list: List, way: '入' | '出', layout: string, picker: Params = {}): List {
    const missing = (road: Road) => (road === 'handset' ? `请先选择换${way}仓库` : `请先选择${way}库仓库！`)
    return {
      ...list,
      title: `换${way}明细`,
      layout,
      picker: (bill) => ({ ...list.picker(bill), from: list.side, ...picker }),
      early: (bill, road) => partnerFirst(bill, partnerOf(kind)) || (!bill[list.storehouse] && missing(road)),
    }
  }
  return {
    in: asOneOfTwo(incomingGoods(kind), '入', kind.layouts[0], { dr: undefined }),
    out: asOneOfTwo(outgoingGoods(kind, 'hmxOutStorehouseId'), '出', kind.layouts[1]),
  }
}

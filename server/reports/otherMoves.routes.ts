import type { Menu } from '@rules/menus'
import { billTypes } from '@rules/bill/numbers'
import { billStatus } from '@rules/bill/types'
import type { Call, Routes } from '../core/api'
import { field } from '../core/input'
import { exactFilter, type Names } from './query'
import {
  aboutGoods,
  byCustomer,
  byDepartment,
  byGoods,
  byHandler,
  bySupplier,
  byWarehouse,
  type Grouping,
} from './groupings'
import { listing, summary, views } from './report'
import { billLines } from './sources'
import { amount, average, quantity, sumColumns } from './formats'

/** Reports on other inbound and outbound bills, at the entered amounts. */

interface Direction {
  kind: number
  menu: Menu
  partners: Grouping
  names?: Names
  /** The names of the summed quantity and amount in a reply. */
  number: string
  amount: string
}

const inbound: Direction = {
  menu: '其他入库单统计',
  kind: billTypes.otherIn,
  partners: bySupplier,
  number: 'allNumber',
  amount: 'allPrice',
}
const outbound: Direction = {
  menu: '其他出库单统计',
  kind: billTypes.otherOut,
  partners: byCustomer,
  number: 'saleNum',
  amount: 'salePrice',
  names: { search: ['companyName'] },
}

const basisOf = ({ menu, kind, names }: Direction) => ({
  menu,
  over: billLines,
  kinds: [kind],
  names,
})

function ofReason({ data }: Call) {
  const reason = field.text('出入库类型')(data.hmxInType || data.hmxOutType || data.inStoreType || data.outStoreType)
  return {
    where: [Boolean(reason) && '(SELECT category FROM bill WHERE bill.id = line.bill) = :reason'],
    values: { reason },
  }
}

/** Adds a row for bills without a department or a handler. Its id finds exactly these bills. */
const withRowForNone = (by: Grouping, key: string, name: string): Grouping => ({
  ...by,
  about: (id) => (id ? by.about(id) : { [key]: exactFilter(id), [name]: '未指定' }),
})

/** Makes the id of a category match this category only, since those below it have rows of their own. */
const withExactCategories = (by: Grouping, key: string): Grouping => ({
  ...by,
  categories: (ids) =>
    by.categories!(ids).map(({ members, about }) => ({
      members,
      about: () => ({ ...about(), [key]: exactFilter(about()[key]) }),
    })),
})

function statistics(direction: Direction) {
  const sum = (by: Grouping) =>
    summary({
      ...basisOf(direction),
      scope: { search: ['partner', 'goods', 'bill'], asks: { status: [billStatus.audited] } },
      scopeOf: ofReason,
      by,
      sums: sumColumns('number', 'amount'),
      largest: { sum: 'amount', shownAs: direction.amount },
      figures: (sums) => ({ [direction.number]: quantity(sums.number), [direction.amount]: amount(sums.amount) }),
      costs: [direction.amount],
    })
  return views('countType', {
    1: sum(withExactCategories(direction.partners, 'hmxCompanyTypeId')),
    2: sum(withExactCategories(byGoods, 'hmxGoodsTypeId')),
    3: sum(byWarehouse),
    4: sum(withRowForNone(byDepartment, 'deptId', 'deptId_dictText')),
    5: sum(withRowForNone(byHandler, 'userId', 'personName')),
  }).rows
}

/** Lists the lines in basic units, like the sums. The id of a row is that of its bill. */
const lines = (direction: Direction, number: string) =>
  listing({
    ...basisOf(direction),
    scopeOf: (call, { hideReversed }) => ({
      ...ofReason(call),
      asks: { status: hideReversed ? [billStatus.audited] : [billStatus.audited, billStatus.reversed] },
    }),
    row(found, { bill }) {
      const { id, orderNumber, verifyDate, orderStatus_dictText, storehouseName, personName, remark } = bill(
        found.bill,
      ).withLine(found.id)
      return {
        ...aboutGoods(found.goods),
        id,
        orderNumber,
        storehouseName,
        userName: personName,
        remark,
        checkDate: verifyDate,
        buyOrderStatusStr: orderStatus_dictText,
        orderDate: found.date,
        [number]: quantity(found.number),
        price: average(found.amount, found.number),
        total: amount(found.amount),
      }
    },
    costs: ['price', 'total'],
  }).rows

export default {
  'GET /hmxBuyOrder/hmxBuyOrder/buyCountByOtherOrder': statistics(inbound),
  'GET /hmxBuyOrder/hmxBuyOrder/otherInStoreOrderDetail': lines(inbound, 'inNumber'),
  'GET /hmxSaleStorehouseOrder/hmxSaleStorehouseOrder/saleCountByOtherOrder': statistics(outbound),
  'GET /hmxSaleStorehouseOrder/hmxSaleStorehouseOrder/otherOutStoreOrderDetail': lines(outbound, 'outNumber'),
} satisfies Routes as Routes

import type { Menu } from '@rules/menus'
import { billTypes } from '@rules/bill/numbers'
import { billStatus } from '@rules/bill/types'
import type { Call, Routes } from '../core/api'
import { field } from '../core/input'
import { exactFilter, type FilterFields } from './query'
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

/** Reports on other inbound and outbound bills (其他入库单, 其他出库单), at the entered amounts. */

interface Direction {
  kind: number
  menu: Menu
  partners: Grouping
  filterFields?: FilterFields
  /** The reply fields for the summed quantity and amount. */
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
  filterFields: { search: ['companyName'] },
}

const basisOf = ({ menu, kind, filterFields }: Direction) => ({
  menu,
  source: billLines,
  kinds: [kind],
  filterFields,
})

/** Filters by the type of the bill, which is the reason for the movement. */
function reasonFilter({ data }: Call) {
  const reason = field.text('出入库类型')(data.hmxInType || data.hmxOutType || data.inStoreType || data.outStoreType)
  return {
    where: [Boolean(reason) && '(SELECT category FROM bill WHERE bill.id = line.bill) = :reason'],
    values: { reason },
  }
}

/** Labels the row for bills without a department or without a handler. The id in this row finds exactly these bills. */
const withRowForNone = (by: Grouping, idField: string, nameField: string): Grouping => ({
  ...by,
  about: (id) => (id ? by.about(id) : { [idField]: exactFilter(id), [nameField]: '未指定' }),
})

/** Makes the id in the row of a category match only this category, since those below it have their own rows. */
const withExactCategories = (by: Grouping, idField: string): Grouping => ({
  ...by,
  categories: (ids) =>
    by.categories!(ids).map(({ members, about }) => ({
      members,
      about: () => ({ ...about(), [idField]: exactFilter(about()[idField]) }),
    })),
})

function statistics(direction: Direction) {
  const summaryBy = (by: Grouping) =>
    summary({
      ...basisOf(direction),
      scope: { search: ['partner', 'goods', 'bill'], filters: { status: [billStatus.audited] } },
      scopeOf: reasonFilter,
      by,
      sums: sumColumns('number', 'amount'),
      sortBy: { sum: 'amount', field: direction.amount },
      figures: (sums) => ({ [direction.number]: quantity(sums.number), [direction.amount]: amount(sums.amount) }),
      costs: [direction.amount],
    })
  return views('countType', {
    1: summaryBy(withExactCategories(direction.partners, 'hmxCompanyTypeId')),
    2: summaryBy(withExactCategories(byGoods, 'hmxGoodsTypeId')),
    3: summaryBy(byWarehouse),
    4: summaryBy(withRowForNone(byDepartment, 'deptId', 'deptId_dictText')),
    5: summaryBy(withRowForNone(byHandler, 'userId', 'personName')),
  }).rows
}

/** Lists the lines in basic units, like the sums. The id of a row is that of its bill. */
const lines = (direction: Direction, numberField: string) =>
  listing({
    ...basisOf(direction),
    scopeOf: (call, { hideReversed }) => ({
      ...reasonFilter(call),
      filters: { status: hideReversed ? [billStatus.audited] : [billStatus.audited, billStatus.reversed] },
    }),
    row(dbRow, { bill }) {
      const { id, orderNumber, verifyDate, orderStatus_dictText, storehouseName, personName, remark } = bill(
        dbRow.bill,
      ).withLine(dbRow.id)
      return {
        ...aboutGoods(dbRow.goods),
        id,
        orderNumber,
        storehouseName,
        userName: personName,
        remark,
        checkDate: verifyDate,
        buyOrderStatusStr: orderStatus_dictText,
        orderDate: dbRow.date,
        [numberField]: quantity(dbRow.number),
        price: average(dbRow.amount, dbRow.number),
        total: amount(dbRow.amount),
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

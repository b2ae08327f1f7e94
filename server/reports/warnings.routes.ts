import { limitsOf } from '@rules/goods/stock'
import type { ParameterCode } from '@rules/parameters'
import { inUse, warehouseState } from '@rules/states'
import { billKinds } from '@rules/bill/kinds'
import { billGroups, billTypes } from '@rules/bill/numbers'
import { billStatus, execution } from '@rules/bill/types'
import { isOn, parameterEntry } from '../access/books'
import { needs, pageOf, type Call, type Routes } from '../core/api'
import { today } from '../core/time'
import { balancesOf } from '../ledger/items'
import { fromUnits, toUnits } from '../ledger/units'
import { stockByGoods } from '../ledger/stock'
import { goods, stockedGoodsFilter } from '../records/goods'
import { partnerLedgers, partners } from '../records/partners'
import { goodsWithLimits } from '../records/stockLimits'
import { warehouses, warehouseRestriction } from '../records/warehouses'
import { viewable } from './billList'
import { listing } from './report'
import { billHeads } from './sources'
import { amount } from './formats'

/** Warnings about stock, credit and overdue bills. Parameters of the account book switch them on. */

const menu = '预警信息'

/** Goods beyond their stock limits, those below first. Users who are restricted to some warehouses get no totals. */
function stockWarnings(call: Call) {
  const { storehouseIds: allowed } = warehouseRestriction(call)
  const enabled = warehouses.find({ ...inUse(warehouseState), ...(allowed && { id: allowed }) })
  const places = (allowed ? enabled : [{ id: '', storehouseName: '全部仓库' }, ...enabled]).map(
    ({ id, storehouseName }) => ({ id, storehouseName, stocked: stockByGoods(id) }),
  )
  const warnings = goodsWithLimits(goods.ids({ match: stockedGoodsFilter('') })).flatMap((record) =>
    places.flatMap(({ id: storehouse, storehouseName, stocked }) => {
      const { miniStock: lowerLimit, highStock: upperLimit } = limitsOf(record, storehouse)
      const opNumber = fromUnits(stocked(record.id))
      const isLow = lowerLimit && opNumber < lowerLimit
      if (!isLow && !(upperLimit && opNumber > upperLimit)) return []
      const warningStatusName = isLow ? '库存低' : '库存高'
      return { id: record.id, storehouseName, lowerLimit, upperLimit, opNumber, warningStatusName }
    }),
  )
  return ['库存低', '库存高'].flatMap((name) => warnings.filter(({ warningStatusName }) => warningStatusName === name))
}

/** The credit limit, the balance and the excess. 0 means no limit. */
const beyondCredit = (total: number, quota = 0) => [
  quota,
  amount(total),
  quota && amount(Math.max(0, total - toUnits(quota))),
]

/** Partners beyond their credit limits, with a warning for each limit, since the page shows only one in a row. */
function creditWarnings() {
  const limited = partners.find().filter(({ receivableQuota, payableQuota }) => receivableQuota || payableQuota)
  const ids = limited.map(({ id }) => id)
  const [receivable, payable] = partnerLedgers.map((ledger) => balancesOf(ledger, ids))
  return limited
    .map(({ id, companyName, ...partner }) => {
      const [receivableQuota, totalReceivable, receivableBeyond] = beyondCredit(receivable(id), partner.receivableQuota)
      const [payableQuota, totalPayable, payableBeyond] = beyondCredit(payable(id), partner.payableQuota)
      return {
        id,
        companyName,
        receivableQuota,
        totalReceivable,
        receivableBeyond,
        payableQuota,
        totalPayable,
        payableBeyond,
      }
    })
    .flatMap((partner) => [
      { ...partner, payableBeyond: 0 },
      { ...partner, receivableBeyond: 0 },
    ])
    .filter(({ receivableBeyond, payableBeyond }) => receivableBeyond || payableBeyond)
}

const ifSwitchedOn = <Warning extends object>(
  alarm: ParameterCode,
  warnings: (call: Call) => Warning[],
  complete = (warning: Warning): object => warning,
) =>
  needs(menu, 'view', (call) => {
    const { records, ...counts } = pageOf(isOn(alarm) ? warnings(call) : [], call.data)
    return { ...counts, records: records.map((warning) => complete(warning)) }
  })

const withGoodsName = (warning: { id: unknown }) => ({ ...warning, goodsName: goods.get(warning.id)?.goodsName })

/** The payment terms of partners in days, as a JSON object by partner id. */
const termsOf = (term: 'receivableTime' | 'payableTime') =>
  JSON.stringify(Object.fromEntries(partners.find().flatMap((one) => (one[term] ? [[one.id, one[term]]] : []))))

/** SQL for the days that have passed since a date. */
const daysSince = (day: string) => `julianday(:today) - julianday(${day})`
/** SQL for the payment term of the partner, for receivables or payables. */
const term = `json_extract(iif(kind IN (${[billTypes.delivery, billTypes.salesExchange]}), :receivableTerms, :payableTerms), '$."' || partner || '"')`
const owesMoney = `kind NOT IN (${billGroups.orders}) AND owed > 0`

/** SQL for the first due date of the lines of an order that are still open. Those without one are due with the order. */
const firstDue = `iif((SELECT instr(doc, '"dueDate":"') FROM bill_lines WHERE id = bill.id), (
  SELECT min(nullif(coalesce(nullif(one.value ->> 'dueDate', ''), bill.dueDate), ''))
  FROM bill_lines CROSS JOIN json_each(doc) AS one CROSS JOIN line ON line.id = CAST(one.value ->> 'id' AS INTEGER)
  WHERE bill_lines.id = bill.id AND line.executed < line.number), dueDate)`

/** SQL for the days by which a bill is overdue, for each kind of warning. */
const daysLate = {
  order: `iif(:watchesOrders AND kind IN (${billGroups.orders}) AND execution = ${execution.open}, ${daysSince(firstDue)}, 0)`,
  debt: `iif(:watchesDebts AND ${owesMoney}, ${daysSince('date')} - ${term}, 0)`,
  handler: `iif(:watchesHandlers AND ${owesMoney} AND handler <> '', ${daysSince('date')} - :handlerDays, 0)`,
}

const handlerAlarm = 'salesman_not_received_payment_alarm'

const overdue = listing({
  menu,
  source: billHeads,
  scope: {
    where: [
      Object.values(daysLate)
        .map((days) => `${days} > 0`)
        .join(' OR '),
    ],
  },
  scopeOf: (call, { pageSize }) => ({
    // Short pages, since each row reads its bill. The phone requests the next page as the user scrolls.
    filters: {
      kind: viewable(call, [
        billTypes.purchaseOrder,
        billTypes.receipt,
        billTypes.purchaseExchange,
        billTypes.salesOrder,
        billTypes.delivery,
        billTypes.salesExchange,
      ]),
      status: [billStatus.audited],
      pageSize: Math.min(pageSize, 100),
    },
    values: {
      today: today(),
      watchesOrders: isOn('allow_order_overdue_alarm'),
      watchesDebts: isOn('allow_overdue_current_account_alarm'),
      watchesHandlers: isOn(handlerAlarm),
      handlerDays: Number(parameterEntry(handlerAlarm).options) || 0,
      receivableTerms: termsOf('receivableTime'),
      payableTerms: termsOf('payableTime'),
    },
  }),
  sums: daysLate,
  row({ id, kind, number }, { bill, figures }) {
    const { companyName, personName } = bill(id).head
    const { name, trade } = billKinds[kind]
    const side = trade === 'sells' ? '收' : '付'
    const [warningTypeCn, who, late] =
      figures.order > 0
        ? ['订单超期', companyName, `已过交货日期${figures.order}天`]
        : figures.debt > 0
          ? [`应${side}款超期`, companyName, `已超过${side}款期限${figures.debt}天`]
          : [`业务员未${side}款`, personName, `已逾期${figures.handler}天`]
    // The page breaks the text at its first comma.
    const waringContext = `${name} ${number}，${String(who).replaceAll('，', ',')} ${late}`
    return { id: String(id), orderTypeId: kind, warningTypeCn, waringContext }
  },
})

const path = 'GET /home/home/warning'

export default {
  [`${path}/getStorehouseWarningByPage`]: ifSwitchedOn('allow_storehouse_alarm', stockWarnings, withGoodsName),
  [`${path}/getCreditByPage`]: ifSwitchedOn('allow_company_credit_alarm', creditWarnings),
  [`${path}/getOtherWarningByPage`]: overdue.rows,
} satisfies Routes as Routes

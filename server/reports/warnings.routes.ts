import type { ParameterCode } from '@rules/parameters'
import { goodsState, inUse, warehouseState } from '@rules/states'
import { stockedNatures } from '@rules/goods/choices'
import { billKinds } from '@rules/bill/kinds'
import { billGroups, billTypes } from '@rules/bill/numbers'
import { billStatus, execution } from '@rules/bill/types'
import { isOn, parameterEntry } from '../access/books'
import { needs, pageOf, type Call, type Routes } from '../core/api'
import { sql } from '../core/database'
import { today } from '../core/time'
import { balance } from '../ledger/entries'
import { toUnits } from '../ledger/units'
import { goods } from '../records/goods'
import { partners } from '../records/partners'
import { warehouses, warehouseRestriction } from '../records/warehouses'
import { viewable } from './billList'
import { listing } from './report'
import { billHeads } from './sources'
import { amount } from './formats'

/** Warnings about stock, credit and overdue bills. Parameters of the account book switch them on. */

const menu = '预警信息'

/** SQL condition: this switch of the goods is not off. */
const isSwitchedOn = (flag: string) => `coalesce(doc -> '$.${flag}', '') NOT IN ('false', '"false"')`
const [isLow, isHigh] = ['lowerLimit AND opNumber < lowerLimit', 'upperLimit AND opNumber > upperLimit']

/**
 * SQL for the goods in use whose stock is beyond a limit, those below first. `place` is the warehouse of the limit, or
 * empty for all together. A limit of 0 is none. One JSON text is many times faster than reading row by row, and without
 * MATERIALIZED, SQLite would compute the limits and the stock several times.
 */
const beyondLimits = `
  WITH limits AS MATERIALIZED (
    SELECT CAST(goods.id AS TEXT) AS id, one.value ->> '$.hmxStorehouseId' AS place,
      CAST(one.value ->> '$.miniStock' AS REAL) AS lowerLimit, CAST(one.value ->> '$.highStock' AS REAL) AS upperLimit
    FROM goods, json_each(doc, '$.goodsWarnings') AS one
    WHERE goodsNatureId IN (${stockedNatures.map((code) => `'${code}'`)}) AND ${goodsState.field} = '${goodsState.on}'
      AND ${isSwitchedOn('stockWarningStatus')} AND (place = '' OR ${isSwitchedOn('multiStockWarningStatus')})),
  stocked AS MATERIALIZED (
    SELECT *, (SELECT coalesce(sum(number), 0) FROM stock WHERE goods = limits.id AND place IN ('', storehouse))
      / ${toUnits(1)}.0 AS opNumber
    FROM limits WHERE (lowerLimit OR upperLimit) AND place IN (SELECT value FROM json_each(:places))),
  found AS (
    SELECT *, iif(${isLow}, '库存低', '库存高') AS warning FROM stocked WHERE ${isLow} OR ${isHigh}
    ORDER BY ${isLow} DESC, CAST(id AS INTEGER), CAST(place AS INTEGER))
  SELECT json_group_array(json_array(id, place, lowerLimit, upperLimit, opNumber, warning)) AS rows FROM found`

/** Goods beyond their stock limits. Users who are restricted to some warehouses get no totals. */
function stockWarnings(call: Call) {
  const { storehouseIds: allowed } = warehouseRestriction(call)
  const enabled = warehouses.find({ ...inUse(warehouseState), ...(allowed && { id: allowed }) })
  const names = new Map(enabled.map(({ id, storehouseName }) => [id, storehouseName]))
  if (!allowed) names.set('', '全部仓库')
  const { rows } = sql(beyondLimits).get({ places: JSON.stringify([...names.keys()]) }) as { rows: string }
  return (JSON.parse(rows) as unknown[][]).map(([id, place, lowerLimit, upperLimit, opNumber, warningStatusName]) => ({
    id,
    storehouseName: names.get(place as string),
    lowerLimit,
    upperLimit,
    opNumber,
    warningStatusName,
  }))
}

/** The credit limit, the balance and the excess. 0 means no limit. */
function beyondCredit(ledger: 'receivable' | 'payable', partner: string, quota = 0) {
  const total = balance(ledger, partner)
  return [quota, amount(total), quota && amount(Math.max(0, total - toUnits(quota)))]
}

const creditWarnings = () =>
  partners
    .find()
    .filter(({ receivableQuota, payableQuota }) => receivableQuota || payableQuota)
    .map(({ id, companyName, ...partner }) => {
      const [receivableQuota, totalReceivable, receivableBeyond] = beyondCredit(
        'receivable',
        id,
        partner.receivableQuota,
      )
      const [payableQuota, totalPayable, payableBeyond] = beyondCredit('payable', id, partner.payableQuota)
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
    .filter(({ receivableBeyond, payableBeyond }) => receivableBeyond || payableBeyond)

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

/** SQL for the days by which a bill is overdue, for each kind of warning. */
const daysLate = {
  order: `iif(:watchesOrders AND kind IN (${billGroups.orders}) AND execution = ${execution.open}, ${daysSince('dueDate')}, 0)`,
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

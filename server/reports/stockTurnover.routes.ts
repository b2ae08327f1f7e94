import { round } from '@rules/exact'
import { needs, text, type Call, type Routes } from '../core/api'
import { categoryName, goods, units, type KeptGoods } from '../records/goods'
import { fromUnits } from '../ledger/figures'
import { isSet, range } from './filter'
import { opening } from '../ledger/postings'
import { movementsSince, purchaseFreight } from './movements'
import { goodsExtensions, pageOf, reader, withoutCosts } from './rows'
import { goodsIn, lyingOf } from './stock'

/** What came and went of each goods in a time, by the kinds of bills that moved it. */

/** The column of each kind of bill, by what came in and what went out. */
const inColumns: Record<number, string> = {
  2: 'buyIn',
  4: 'buyExchangeIn',
  7: 'saleBackIn',
  8: 'saleExchangeIn',
  11: 'beyondIn',
  12: 'allotIn',
  13: 'priceChangeIn',
}
const outColumns: Record<number, string> = {
  3: 'buyBackOut',
  4: 'buyExchangeOut',
  6: 'saleOut',
  8: 'saleExchangeOut',
  10: 'lossOut',
  12: 'allotOut',
  13: 'priceChangeOut',
}
const columns = [...Object.values(inColumns), ...Object.values(outColumns), 'before', 'sumIn', 'sumOut', 'final']

type Sums = Record<string, number>

const freights = ['beforeTransportFee', 'transportFee', 'finalTransportFee']

const none = () =>
  Object.fromEntries(
    [...columns.flatMap((name) => [`${name}Number`, `${name}Account`]), ...freights].map((key) => [key, 0]),
  )

function addUp(sums: Sums, column: string, number: number, value: number) {
  sums[`${column}Number`] += number
  sums[`${column}Account`] += value
}

/** The sums of each goods, or of all that its category holds. */
function sumUp(call: Call, ids: string[], keyOf: (id: string) => string): Map<string, Sums> {
  const storehouse = text(call.data.storehouseId)
  const [from, to] = range(call.data)
  const sums = new Map(ids.map((id) => [keyOf(id), none()]))
  for (const [id, { number, value }] of lyingOf(ids, storehouse)) {
    const row = sums.get(keyOf(id))!
    addUp(row, 'before', number, value)
    addUp(row, 'final', number, value)
  }
  for (const { goods: id, kind, side, later, number, value } of movementsSince(ids, storehouse, from, to)) {
    const row = sums.get(keyOf(id))!
    // What the account book began with lay there before anything came or went.
    if (kind === opening && !later) continue
    addUp(row, 'before', -number, -value)
    if (later) {
      addUp(row, 'final', -number, -value)
      continue
    }
    const column = (side > 0 ? inColumns : outColumns)[kind]
    if (column) addUp(row, column, side * number, side * value)
    addUp(row, side > 0 ? 'sumIn' : 'sumOut', side * number, side * value)
  }
  for (const { goods: id, before, within } of purchaseFreight(ids, storehouse, from, to)) {
    const row = sums.get(keyOf(id))!
    row.beforeTransportFee += before
    row.transportFee += within
    row.finalTransportFee += before + within
  }
  return sums
}

const written = (sums: Sums) =>
  Object.fromEntries(Object.entries(sums).map(([column, sum]) => [column, round(fromUnits(sum), 4)]))

function aboutGoods(id: string) {
  const record = goods.get(id) as KeptGoods
  const [base] = record.goodsManyNorms
  return {
    goodsId: id,
    goodsId_dictText: record.goodsName,
    goodsNumber: record.goodsNumber,
    norms: base.specs,
    unit: units.get(record.baseUnit)?.unitName,
    goodsExtendFields: goodsExtensions(record),
  }
}

function purchaseSalesStock(call: Call) {
  const { data } = call
  const ids = goodsIn(call, data.goodsTypeId, data.keywords)
  const amounts = [...columns.map((name) => `${name}Account`), ...freights]
  const hide = (rows: Record<string, unknown>[]) => withoutCosts(call, rows, amounts)
  if (isSet(data.groupByGoodsTypeFlag)) {
    const categories = [
      ...sumUp(
        call,
        ids,
        reader((id) => text(goods.get(id)?.hmxGoodsTypeId)),
      ),
    ]
    const { records, ...counts } = pageOf(data, categories)
    const rows = records.map(([id, sums]) => ({ goodsName_dictText: categoryName(id), ...written(sums) }))
    return { ...counts, records: hide(rows) }
  }
  const { records, ...counts } = pageOf(data, ids)
  const sums = sumUp(call, records, (id) => id)
  return { ...counts, records: hide(records.map((id) => ({ ...aboutGoods(id), ...written(sums.get(id)!) }))) }
}

export default {
  'GET /hmxStorehouseGoods/hmxStorehouseGoods/goodsOutSaleStore': needs('商品进销存明细表', 'view', purchaseSalesStock),
} satisfies Routes as Routes

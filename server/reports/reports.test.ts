import { expect, test } from 'vitest'
import { round } from '@rules/exact'
import type { Call, Routes } from '../core/api'
import { roles } from '../access/books'
import home from './home.routes'
import salesReports from './salesReports.routes'
import billLists from './billLists.routes'
import stockLedger from './stockLedger.routes'
import stockReports from './stockReports.routes'
import stockTurnover from './stockTurnover.routes'
import { bill, createBusiness, line } from '../testing'

const routes: Routes = { ...home, ...salesReports, ...billLists, ...stockReports, ...stockLedger, ...stockTurnover }
const sales = '/hmxSaleStorehouseOrder/hmxSaleStorehouseOrder'
const stock = '/hmxStorehouseGoods/hmxStorehouseGoods'
const month = { startDate: '2026-05-01', finishDate: '2026-05-31', beginTime: '2026-05-01', endTime: '2026-05-31' }

type Row = Record<string, number>
interface List {
  records: Row[]
}

const asker =
  (call: Call) =>
  <T = List>(name: string, data: object): T => {
    const route = routes[name]
    const answer = typeof route === 'function' ? route : route.answer
    return answer({ ...call, data: { ...month, pageSize: 100, ...data } }) as T
  }

/** A day with purchases, sales, a gift, a rebate, and bills that were taken back or never audited. */
function day() {
  const { addGoods, addPartner, save, command, call } = createBusiness()
  const [nail, screw] = [addGoods('钉子'), addGoods('螺丝')]
  const [maker, buyer, other] = [addPartner('厂家'), addPartner('客户'), addPartner('散客')]
  const incoming = { side: 'in' } as const
  const audit = (kind: number, ...given: Parameters<typeof bill>) => {
    const { id } = save(kind, bill(...given), {})
    return command(id, 5, {}).id
  }
  audit(2, maker, [line(nail, 100, 2, incoming), line(screw, 50, 4, incoming)])
  audit(2, maker, [line(nail, 100, 3, incoming)], { date: '2026-04-30' })
  audit(6, buyer, [line(nail, 10, 5), line(screw, 5, 8), line(nail, 1, 5, { isGive: true })], { rebate: 3 })
  audit(6, other, [line(nail, 2, 6, { unitScale: 12 })])
  command(audit(6, buyer, [line(screw, 20, 9)]), 20, {})
  command(audit(6, buyer, [line(screw, 7, 9)]), 15, {})
  return { nail, screw, buyer, ask: asker(call), call }
}

const sum = (rows: Row[], field: string) => rows.reduce((total, row) => total + row[field], 0)

test('every report tells the same of a day', () => {
  const { nail, screw, ask } = day()

  const byPartner = ask(`GET ${sales}/saleStorehouseCount`, { countType: 1 }).records
  const byGoods = ask(`GET ${sales}/saleStorehouseCount`, { countType: 2 }).records
  const byHandler = ask(`GET ${sales}/saleStorehouseCount`, { countType: 3 }).records
  const summary = ask(`POST ${sales}/saleStorehouseCountList`, { orderStatusStr: '5' }).records
  const statement = ask<Row>('POST /homePage/operationsStatement/getOperationsStatementNew2', {})
  const counts = ask<Record<string, Row>>('GET /saleCount/saleCount/getSaleCountNew', {
    startDateStr: month.startDate,
    endDateStr: month.finishDate,
  })

  // 35 nails at 2.5 and 5 screws at 4 were sold for 102, less a rebate of 3.
  for (const rows of [byPartner, byGoods, byHandler]) {
    expect(sum(rows, 'taxPrice')).toBe(102)
    expect(sum(rows, 'costPrice')).toBe(107.5)
    expect(sum(rows, 'grossProfit')).toBe(-8.5)
  }
  expect(sum(summary, 'receivablePrice')).toBe(99)
  expect(sum(summary, 'salesMargin')).toBe(-8.5)
  expect(statement).toMatchObject({ sumRevenue: 99, sumCost: 107.5, salesGrossProfit: -8.5 })
  expect(counts.saleroom.saleroomNum).toBe(99)
  expect(counts.orders.saleroomNum).toBe(2)

  const lying = ask(`GET ${stock}/storehouseGoods2`, {}).records as (Row & { id: unknown })[]
  const moved = ask(`GET ${stock}/goodsOutSaleStore`, {}).records as (Row & { goodsId: unknown })[]
  for (const [goodsId, left] of [
    [nail, 165],
    [screw, 45],
  ] as const) {
    const ledger = ask(`GET ${stock}/storehouseChangeDetail`, { goodsId, showFlag: '0' }).records
    const ends = ask<Row>(`GET ${stock}/storehouseChangeDetailCount`, { goodsId })
    const row = moved.find((one) => one.goodsId === goodsId)!
    expect(lying.find(({ id }) => id === goodsId)!.opNumber).toBe(left)
    expect(ledger.at(-1)!.opNumber).toBe(left)
    expect(ends.finalNumber).toBe(left)
    expect(row.finalNumber).toBe(left)
    expect(row.beforeNumber + row.sumInNumber - row.sumOutNumber).toBe(left)
    expect(row.saleOutNumber).toBe(sum(ledger, 'outNumber'))
  }
  expect(ask<Row>(`GET ${stock}/storehouseGoods2Total`, {}).stockPrice).toBe(sum(lying, 'stockPrice'))
})

/** Months of trade with taxes, discounts, rebates, gifts, several units, short stock and bills that are taken back. */
function history(seed: number) {
  const { addGoods, addPartner, setParameter, save, command, call } = createBusiness()
  setParameter('allow_negative_inventory', '1')
  const roll = (sides: number) => (seed = (seed * 48271) % 2147483647) % sides
  const pick = <T>(list: T[]) => list[roll(list.length)]
  const [wares, partners] = [
    ['钉子', '螺丝', '垫片'].map((name) => addGoods(name)),
    ['甲', '乙'].map((name) => addPartner(name)),
  ]
  const consent = { negativeInventory: true, allowZeroCost: true }
  const cents = (amount: number) => round(amount, 2)
  const known: string[] = []
  for (let step = 0; step < 120; step++) {
    const kind = pick([2, 6])
    const lines = Array.from({ length: 1 + roll(3) }, () => {
      const [discountRate, taxRate] = [pick([100, 90, 33]), pick([0, 6, 13])]
      const salePrice = (100 + roll(9999)) / 100
      const discountUnitPrice = cents((salePrice * discountRate) / 100)
      const taxUnitPrice = cents((discountUnitPrice * (100 + taxRate)) / 100)
      const prices = { discountRate, discountUnitPrice, taxRate, taxUnitPrice }
      const more = { unitScale: pick([1, 3, 12]), isGive: !roll(8), hmxStorehouseId: pick(['1', '2']) }
      return line(pick(wares), (100 + roll(999)) / 100, salePrice, {
        side: kind === 2 ? 'in' : 'out',
        ...prices,
        ...more,
      })
    })
    const date = pick(['2026-04-03', '2026-05-01', '2026-05-17', '2026-06-09'])
    const given = lines.every(({ isGive }) => isGive)
    const { id } = save(kind, bill(pick(partners), lines, { date, rebate: given ? 0 : roll(30) / 100 }), consent)
    known.push(command(id, 5, consent).id)
    if (!roll(3)) command(known.splice(roll(known.length), 1)[0], pick([15, 20]), consent)
  }
  return asker(call)
}

test.for([1, 2, 3])('every report tells the same to the cent, whatever has happened: %s', (seed) => {
  const ask = history(seed)
  const total = (rows: Row[], field: string) => round(sum(rows, field), 2)
  const counts = [1, 2, 3].map((countType) => ask(`GET ${sales}/saleStorehouseCount`, { countType }).records)
  const figures = [
    'saleNum',
    'salePrice',
    'discountAmount',
    'taxPrice',
    'taxAmount',
    'costPrice',
    'giftPrice',
    'grossProfit',
  ]
  const [byPartner, byGoods, byHandler] = counts.map((rows) => figures.map((figure) => total(rows, figure)))
  expect(byGoods).toEqual(byPartner)
  expect(byHandler).toEqual(byPartner)

  const [rows] = counts
  const bills = ask(`POST ${sales}/saleStorehouseCountList`, { orderStatusStr: '5' }).records
  const statement = ask<Row>('POST /homePage/operationsStatement/getOperationsStatementNew2', {})
  expect(total(bills, 'salesMargin')).toBe(total(rows, 'grossProfit'))
  expect(total(bills, 'receivablePrice')).toBe(round(total(rows, 'taxPrice') - total(rows, 'discountAmount'), 2))
  expect(statement.salesGrossProfit).toBe(total(rows, 'grossProfit'))
  expect(round(statement.sumRevenue - statement.sumCost, 2)).toBe(statement.salesGrossProfit)

  const moved = ask(`GET ${stock}/goodsOutSaleStore`, {}).records
  expect(total(moved, 'saleOutAccount')).toBe(total(rows, 'costPrice'))
  for (const row of moved) {
    expect(round(row.beforeAccount + row.sumInAccount - row.sumOutAccount, 2)).toBe(row.finalAccount)
    const ledger = ask(`GET ${stock}/storehouseChangeDetail`, { goodsId: row.goodsId }).records
    expect(ledger.at(-1)!.opNumber).toBe(row.finalNumber)
  }
  const [now] = ask(`GET ${stock}/storehouseGoods2`, {}).records.slice(-1)
  const whole = ask(`GET ${stock}/goodsOutSaleStore`, { finishDate: '2026-12-31' }).records.at(-1)!
  expect([now.opNumber, now.stockPrice]).toEqual([whole.finalNumber, whole.finalAccount])
})

test('bills are found by what is known of them, and a wanted status beats what is hidden', () => {
  const { buyer, ask } = day()
  const found = (data: object) => ask(`GET ${sales}/queryPageList`, { orderType: 6, ...data }).records.length
  const hides = { hideRedRushFlag: 'true', hideInvalidFlag: 'true' }
  expect(found({})).toBe(4)
  expect(found(hides)).toBe(3)
  expect(found({ ...hides, orderStatus: '20' })).toBe(1)
  expect(found({ hmxCompanyId: buyer, orderStatus: '5' })).toBe(1)
  expect(found({ outTime_begin: '2026-06-01' })).toBe(0)
  expect(found({ orderNumber: '**', orderNumberParam: '散客' })).toBe(1)
  expect(ask<Row>(`GET ${sales}/queryPageListTotal`, { orderType: 6, ...hides })).toMatchObject({ totalCount: 3 })
})

test('costs are hidden from those without the right, in every report', () => {
  const { ask, call, nail } = day()
  const permissions = { 库存查询: ['view'] }
  const { id } = roles.add({ roleName: '仓管', roleCode: '', permissions })
  Object.assign(call.member, { isLeader: 0, userRoleId: id })
  const open = { countType: 1, goodsId: '' }
  const answers = [
    ask(`GET ${stock}/storehouseChangeDetail`, { goodsId: nail }).records[0],
    ask('POST /homePage/operationsStatement/getOperationsStatementNew2', open),
  ]
  expect(answers).toMatchObject([
    { costPrice: '******', sumCostPrice: '******', singlePrice: '******' },
    { sumCost: '******', salesGrossProfit: '******' },
  ])
})

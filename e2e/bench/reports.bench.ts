/*
 * Times the reports over the large business, first for its owner and then for a user who sees one
 * warehouse. `timeReports` goes through the table of reports one by one, so they do not slow each
 * other down, and records the slowest as the figure. The last test measures something else: how
 * long other requests wait while the account book is reset and restored. The tests share one
 * `owner` and its data, so their order matters: the changed parameter and role stay in force, and
 * the reset comes at the end.
 */
import type { RunnerTestCase } from 'vitest'
import { roles, setParameter } from '../../server/access/books'
import { allPermissions } from '@rules/menus'
import { enterBook } from '../../server/core/database'
import { daysAgo } from '../../server/core/time'
import { connect } from '../client'
import { samplePassword } from '../server'
import { test } from './largeBusiness'
import { longestWait, measureMedian, recordResult } from './result'

/**
 * The default parameters of every report. Those of an entry in the table are merged over them and
 * win.
 */
const year = { startDate: daysAgo(365), endDate: daysAgo(0), pageNo: 1, pageSize: 10 }

const sales = '/hmxSaleStorehouseOrder/hmxSaleStorehouseOrder'
const buys = '/hmxBuyOrder/hmxBuyOrder'
const stock = '/hmxStorehouseGoods/hmxStorehouseGoods'
const losses = '/hmxProfitLossOrder/hmxProfitLossOrder'
const debts = '/hmxCollectionPay/hmxCollectionPay'
/**
 * A complete path, unlike the prefixes above: the table uses it as it is and with `Total` or
 * `Detail` appended. The same holds for `earned` with `Sum`.
 */
const cash = '/financialstatements/cashBankStatistics/countCashBankStatistics'
const earned = '/financialstatements/customercreationstatistics/count'
/**
 * Replaces the page size of 10 from `year`, so that the whole result comes in one answer.
 */
const everything = { pageSize: 10_000_000 }
/**
 * Shared by several reports with single lines. An entry that needs more spreads it and adds its
 * own parameters, such as a search text.
 */
const hidden = { orderStatus: '5,0,10,20', hideRedOrder: true, isShowZfdj: true }

/** The requests that the page of each report sends at the same time, and their parameters besides the period. */
const reports: [name: string, requests: string[], data?: object][] = [
  ['销售统计(按客户)', [`GET ${sales}/saleStorehouseCount`], { countType: 1 }],
  ['销售统计(按商品)', [`GET ${sales}/saleStorehouseCount`], { countType: 2 }],
  ['销售统计(按商品类别)', [`GET ${sales}/saleStorehouseCount`], { countType: 2, showCompanyType: true }],
  ['销售统计(按经手人)', [`GET ${sales}/saleStorehouseCount`], { countType: 3 }],
  ['销售优惠汇总表', [`POST ${sales}/querySalesPromotionList`], { countType: 1 }],
  ['销售单汇总表', [`POST ${sales}/saleStorehouseCountList`], hidden],
  ['销售明细查询', [`POST ${sales}/querySaleStorehouseOrderDetail`], hidden],
  ['销售毛利明细, searched', [`POST ${sales}/salesMarginDetailList`], { ...hidden, fuzzyQueryParam: '钉' }],
  ['销售毛利明细, by number', [`POST ${sales}/salesMarginDetailList`], { ...hidden, fuzzyQueryParam: '003' }],
  ['销售订单统计', ['GET /hmxSaleOrder/hmxSaleOrder/saleOrderCount'], { type: 1 }],
  ['销售订单明细', ['POST /hmxSaleOrder/hmxSaleOrder/querySaleOrderDetail'], hidden],
  [
    '销售订单明细, by due date',
    ['POST /hmxSaleOrder/hmxSaleOrder/querySaleOrderDetail'],
    { ...hidden, arrivalTimeBegin: daysAgo(7), arrivalTimeEnd: daysAgo(0) },
  ],
  [
    '颜色尺码销售统计',
    ['GET /hmxGoods/colorSize/saleStatByColorSizeGoods', 'GET /hmxGoods/colorSize/saleCountTotalByColorSizeGoods'],
  ],
  ['采购统计(按商品)', [`GET ${buys}/buyCount`], { countType: 1 }],
  ['采购明细查询', [`POST ${buys}/queryBuyOrderDetail`], hidden],
  ['销售订单执行情况', ['GET /hmxSaleOrder/hmxSaleOrder/saleOrderCount'], { type: 4 }],
  ['报损记录', [`GET ${losses}/queryRecords`, `GET ${losses}/queryRecordsTotal`], { billOrderType: 10, ...everything }],
  ['今日要办', ['GET /home/home/todayNeedDo/getUnPayedByPage'], everything],
  ['销售出库单据', [`GET ${sales}/queryPageList`, `GET ${sales}/queryPageListTotal`], { orderType: 6, ...everything }],
  ['库存查询', [`GET ${stock}/storehouseGoods2`, `GET ${stock}/storehouseGoods2Total`]],
  [
    '库存查询(按类别)',
    [`GET ${stock}/storehouseGoods2`, `GET ${stock}/storehouseGoods2Total`],
    { groupByGoodsTypeFlag: '1' },
  ],
  ['商品进销存表', [`GET ${stock}/goodsOutSaleStore`]],
  ['商品进销存表(按类别)', [`GET ${stock}/goodsOutSaleStore`], { groupByGoodsTypeFlag: '1' }],
  ['物流往来对账', [`POST ${debts}/queryLogisticsVerify`, `POST ${debts}/queryHistoryLogisticsSum`]],
  ['物流应收应付汇总', [`POST ${debts}/sumReceivableLogistics`]],
  ['物流按单结算查询', ['GET /hmxExpress/statement/getExpressSettlementListApp']],
  ['收支统计表', ['GET /costOrder/analyze/queryPageList', 'GET /costOrder/analyze/queryPageListTotal'], { type: 27 }],
  [
    '支出明细表(按部门)',
    ['GET /costOrder/analyze/spendDetail', 'GET /costOrder/analyze/spendDetailTotal'],
    { type: 3 },
  ],
  ['出入库明细', [`POST ${buys}/queryOutInDetail`], hidden],
  ['出入库明细, of a warehouse', [`POST ${buys}/queryOutInDetail`], { ...hidden, storehouseId: '2' }],
  ['商品序列号跟踪', ['POST /hmxserialnumber/hmxSerialNumber/querySerialNumberFollowList'], hidden],
  [
    '颜色尺码库存',
    ['GET /hmxGoods/colorSize/storeStatByColorSizeGoods', 'GET /hmxGoods/colorSize/storeCountTotalByColorSizeGoods'],
  ],
  ['其他出库单统计(按部门)', [`GET ${sales}/saleCountByOtherOrder`], { countType: 4 }],
  ['库存预警', ['GET /home/home/warning/getStorehouseWarningByPage']],
  ['信用预警', ['GET /home/home/warning/getCreditByPage']],
  ['其他预警', ['GET /home/home/warning/getOtherWarningByPage'], { pageSize: 1_000_000 }],
  ['生产计划单明细', ['POST /hmxProductionPlan/hmxProductionPlan/queryProductionPlanDetail'], hidden],
  ['生产领料统计', ['GET /hmxClaimMaterialOrderInfo/hmxClaimMaterialOrderInfo/statistics']],
  ['经营报表', ['POST /homePage/operationsStatement/getOperationsStatementNew2']],
  ['应收应付汇总', [`GET ${debts}/countPayAndCollectionVoByCompany`], { showGtZero: true }],
  ['应收款汇总(按业务员)', [`GET ${debts}/countCollectionVoByUser`]],
  ['现金银行统计表', [`POST ${cash}`, `POST ${cash}Total`]],
  ['现金银行统计表明细', [`POST ${cash}Detail`], { bankId: '1', hideRedRush: true }],
  ['客户创利统计', [`POST ${earned}`, `POST ${earned}Sum`]],
  [
    '往来对账(按单据)',
    [`GET ${debts}/queryPayAndCollectionDetail`, `GET ${debts}/sumPayAndCollectionPrice`],
    { hideRedRush: true },
  ],
  [
    '往来对账(按明细)',
    [`GET ${debts}/queryDetailForPayAndCollection`, `GET ${debts}/sumPayAndCollectionPrice`],
    { hideRedRush: true },
  ],
  ['销售状况', ['GET /saleCount/saleCount/getSaleCountNew']],
]

/**
 * The time is in milliseconds.
 */
type Timed = [name: string, time: number]
/**
 * Sorts a copy, since `sort` would otherwise change the order of the caller's list.
 */
const slowest = (times: Timed[], count: number) => [...times].sort(([, one], [, other]) => other - one).slice(0, count)
/**
 * A report that took 183.6 ms is listed with its name and 184.
 */
const listed = (times: Timed[]) => times.map(([name, time]) => `${name} ${Math.round(time)}`).join(', ')

async function timeReports({ call }: Awaited<ReturnType<typeof connect>>, task: Readonly<RunnerTestCase>) {
  const times: Timed[] = []
  // The first request takes longer, because the server then stores the sums of past months.
  const firstTimes: Timed[] = []
  for (const [name, requests, data] of reports) {
    // Takes a request that was split at its space: 'GET /a/b' becomes the method and the path. A
    // path in the table must therefore not contain a space.
    const ask = ([method, path]: string[]) => call(method as 'GET' | 'POST', path, { ...year, ...data })
    const measure = async () => {
      // The requests of a report run at the same time, as on its page, so the result is the time
      // until the last answer. Two requests of 40 and 70 ms give about 70, not 110.
      const start = performance.now()
      await Promise.all(requests.map((request) => ask(request.split(' '))))
      return performance.now() - start
    }
    // Has to run before the median is measured, because only the very first request of a report
    // shows the cost of what the server does not have ready yet.
    firstTimes.push([name, await measure()])
    times.push([name, await measureMedian(5, measure)])
  }
  // The limit applies to the slowest median, so if that one keeps it, every other report does too.
  // The note names the five slowest, and the three slowest first requests, which have no limit.
  const five = slowest(times, 5)
  recordResult(task, five[0][1], 200, 'ms', `${listed(five)}; first requests: ${listed(slowest(firstTimes, 3))}`)
}

// Five minutes, because each report is requested six times: once for the first time and five times
// for the median.
test('the slowest report over a year of 100,000 bills', { timeout: 300_000 }, ({ owner, task }) =>
  timeReports(owner, task),
)

test(
  'the same for a user who is restricted to one warehouse',
  { timeout: 300_000 },
  async ({ owner, server, task }) => {
    // The calls below name no account book, so the right one has to be entered before them.
    enterBook(owner.accountBookId)
    setParameter('enable_storehouse_permission_area', '1')
    // The role gets every permission, so that no report is refused and the same table can be used.
    // What differs from the test above is the restriction to one warehouse.
    roles.change(roles.find().find(({ roleName }) => roleName === '业务员')!.id, {
      permissions: allPermissions,
      storehouseIds: ['1'],
    })
    // Connects only after the role was changed, and as another user than the owner.
    await timeReports(await connect(server, '13800000001'), task)
  },
)

test('longest wait while this account book is reset, or restored', { timeout: 60_000 }, async ({ owner, task }) => {
  const path = '/sysConfig/systemReset'
  const sendOther = () => owner.call('GET', '/hmxGoods/hmxGoods/listYouHua', { pageSize: 20 })
  // Not awaited here: `longestWait` has to send other requests while this one is still being
  // answered.
  const reset = owner.call('POST', `${path}/setSystemReset`, { password: samplePassword })
  const waits = [await longestWait(reset, sendOther)]
  // The restore starts only after the reset is finished, since the wait above ends with its
  // answer. The worse of both waits is recorded.
  waits.push(await longestWait(owner.call('GET', `${path}/systemRestored`), sendOther))
  recordResult(task, Math.max(...waits), 500, 'ms')
})

/*
 * Runs whole business cases through the requests of a simulated shop and compares the listed rows
 * with figures worked out by hand. Most cases start from the same stock of nails, save and audit
 * further bills through short helpers, and then read chosen fields of a report as plain arrays.
 * Since the bills share one running stock, their order decides the cost at which later ones are
 * booked, and changing a quantity early in a test shifts the expected values after it. Hired users
 * with fewer rights repeat some requests to show which rows disappear and which amounts are
 * masked.
 */
import { billTypes, commandCodes } from '@rules/bill/numbers'
import type { BillLine } from '@rules/bill/types'
import { expect, test } from 'vitest'
import { costData } from '../access/books'
import { departments } from '../access/departments'
import { bills } from '../bills/bill/store'
import { daysAfter, today } from '../core/time'
import { toUnits } from '../ledger/units'
import { postOpening } from '../ledger/postings'
import { attributes } from '../records/attributes'
import { goodsCategories } from '../records/goods'
import { otherTypes } from '../records/otherTypes'
import { partners } from '../records/partners'
import { warehouses } from '../records/warehouses'
import { bill, createBusiness, line } from '../testing'

const buys = '/hmxBuyOrder/hmxBuyOrder'
const sales = '/hmxSaleStorehouseOrder/hmxSaleStorehouseOrder'
const incoming = { side: 'in' } as const

/**
 * Asking is all that a reader needs, so both the shop itself and a hired user fit.
 */
type Phone = Pick<ReturnType<typeof createBusiness>, 'ask'>

/** Returns a function that requests a list and returns these fields of each row. */
const reader = (phone: Phone, request: string, fields: string) => async (data?: object) => {
  // The large page keeps the rows of a test together; data comes last and can override it.
  const { records } = await phone.ask(request, { pageSize: 100, ...data })
  // Values follow the order of the names in fields. A field that the row lacks gives undefined,
  // which one test below expects.
  return (records as Record<string, unknown>[]).map((row) => fields.split(' ').map((field) => row[field]))
}

/** There are a hundred nails at 2 in the first warehouse. */
function business() {
  const shop = createBusiness()
  shop.setParameter('enable_storehouse_permission_area', '1')
  const [nail, party] = [shop.addGoods('钉子'), shop.addPartner('老王')]
  const save = (kind: number, lines: ReturnType<typeof line>[], more = {}) =>
    shop.save(kind, bill(party, lines, more)).id
  // Takes the same arguments as save and returns the id too, so that a test can pass it on to
  // reverse the bill or to call one of its lines.
  const audit: typeof save = (...given) => shop.command(save(...given), commandCodes.audit, { compulsory: true }).id
  // Dated before the begin time used in the test of movement lines, so this receipt stays out of
  // those lists.
  audit(billTypes.receipt, [line(nail, 100, 2, incoming)], { date: '2026-04-01' })
  return { shop, nail, party, save, audit }
}

test('the changes of a stock name the price of the unit in which each bill has its quantity', async () => {
  const { shop, nail, audit } = business()
  // The price of 0 entered here is not what the report shows: a loss is valued at cost, so a unit
  // of 12 nails at 2 costs 24, and two of them 48. The inbound bill and the delivery show their
  // own prices instead.
  audit(billTypes.loss, [line(nail, 2, 0, { unitScale: 12 })])
  audit(billTypes.otherIn, [line(nail, 3, 30, { ...incoming, unitScale: 12 })])
  audit(billTypes.delivery, [line(nail, 1, 60, { unitScale: 12 })])
  const path = 'GET /hmxStorehouseGoods/hmxStorehouseGoods/storehouseChangeDetail'
  expect(await reader(shop, path, 'number singlePrice sumPrice')({ goodsId: nail })).toEqual([
    [100, 2, 200],
    [2, 24, 48],
    [3, 30, 90],
    [1, 60, 60],
  ])
})

test('the lines of stock movements are listed at booked values, which are hidden with the costs', async () => {
  const { shop, nail, audit, save } = business()
  // Leaves 100 - 24 = 76 nails. The loss then leaves 73 and the transfer 63 in the first
  // warehouse, which is the quantity that the cost adjustment finds.
  audit(billTypes.delivery, [line(nail, 2, 60, { unitScale: 12 })])
  audit(billTypes.loss, [line(nail, 3, 99)])
  audit(billTypes.transfer, [line(nail, 10, 99, { allotPrice: 0 } as object)], {
    hmxOutStorehouseId: '1',
    hmxStorehouseId: '2',
    commitType: '1',
  })
  // Raises the cost of the remaining 63 nails from 2 to 3, so the line is listed with an amount of
  // 63 × (3 - 2) = 63, not 63 × 3.
  audit(billTypes.costAdjustment, [line(nail, 0, 3)])
  // Reversed and cancelled bills get prices of 5 and 7, so that their rows can be told apart
  // below.
  shop.command(audit(billTypes.delivery, [line(nail, 1, 5)]), commandCodes.reverse)
  shop.command(save(billTypes.delivery, [line(nail, 1, 7)]), commandCodes.cancel)

  const query = { beginTime: '2026-05-01 00:00:00', orderStatus: [0, 5, 20, 10], hideRedRushFlag: true, hideZfdj: true }
  const read = (phone: Phone, data = {}) =>
    reader(
      phone,
      `POST ${buys}/queryOutInDetail`,
      'storehouseId_dictText conversionNumber price amount',
    )({ ...query, ...data })
  // Latest bill first. Loss and transfer show the cost of 2 although 99 was entered, and the
  // delivery shows its sales price.
  const [adjusted, moved, lost, sold] = [
    ['一仓', 63, 3, 63],
    ['一仓 → 二仓', 10, 2, 20],
    ['一仓', 3, 2, 6],
    ['一仓', 24, 60, 120],
  ]
  expect(await read(shop)).toEqual([adjusted, moved, lost, sold])
  // The transfer is found through its receiving warehouse as well.
  expect(await read(shop, { storehouseId: '2' })).toEqual([moved])
  expect(await read(shop, { orderType: '10' })).toEqual([lost])
  // Asking for this status alone brings up the reversed delivery even though hideRedRushFlag is
  // still set; in the mixed list above it stays hidden.
  expect(await read(shop, { orderStatus: [20] })).toEqual([['一仓', 1, 5, 5]])
  expect(await read(shop, { hideZfdj: false, orderType: '6' })).toEqual([['一仓', 1, 7, 7], sold])

  const elsewhere = warehouses.add({ storehouseName: '三仓', disableStatus: '1' }).id
  // These users may view the report but have no right to costs.
  const keeperOf = (id: string) => shop.hire({ 出入库明细查询: ['view'] }, { storehouseIds: [id] })
  // Masks price and amount. The delivery is expected unmasked, because its figures are sales
  // prices and not costs.
  const hidden = (row: unknown[]) => [row[0], row[1], '******', '******']
  expect(await read(keeperOf('1'))).toEqual([hidden(adjusted), hidden(moved), hidden(lost), sold])
  expect(await read(keeperOf('2'))).toEqual([hidden(moved)])
  expect(await read(keeperOf(elsewhere))).toEqual([])
})

test('a stock count is listed with the difference that it found, also while it waits for its confirmation', async () => {
  const { shop, nail } = business()
  const path = '/hmxCheckOrder/hmxCheckOrder'
  // Enters a count, checks how it is listed before its audit, then audits it. Returns the
  // difference in value followed by the two latest movement rows of that warehouse.
  async function count(hmxStorehouseId: string, number: number): Promise<unknown[]> {
    const hmxCheckOrderInfoList = [{ goodsId: nail, number, unitId: '1', costPrice: 0 }]
    const { id } = await shop.ask(`POST ${path}/add`, { hmxStorehouseId, hmxCheckOrderInfoList })
    const { orderInfoList } = await shop.ask(`GET ${path}/preAudit`, { id })
    const unaudited = reader(shop, `POST ${buys}/queryOutInDetail`, 'id orderStatus_dictText')
    // The preaudited count must appear both when status 0 is asked for alone and when it is one of
    // several.
    for (const orderStatus of [[0], [0, 5, 20, 10]])
      expect(await unaudited({ orderStatus, hideRedRushFlag: true, hideZfdj: true, orderType: '9' })).toContainEqual([
        id,
        '已预审',
      ])
    await shop.ask(`GET ${path}/audit`, { id })
    const moved = reader(shop, `POST ${buys}/queryOutInDetail`, 'orderType_dictText conversionNumber amount')
    return [orderInfoList[0].plusOrMinusPrice, ...(await moved({ storehouseId: hmxStorehouseId })).slice(0, 2)]
  }
  // The second warehouse has never had any nails, so they get the cost of the first.
  expect(await count('2', 50)).toEqual([100, ['报溢单', 50, 100], ['盘点单', 50, 100]])
  // 97 counted against 100 booked is 3 short at a cost of 2. The count reports this as -3 and -6,
  // while the loss bill that results from it has positive figures.
  expect(await count('1', 97)).toEqual([-6, ['报损单', 3, 6], ['盘点单', -3, -6]])
})

test('a serial number is listed with every bill that contains it', async () => {
  const { shop, audit, save } = business()
  const pump = shop.addGoods('水泵', { specialFunctionType: '2' })
  // The quantity is taken from the list of serial numbers, so the two cannot disagree.
  const pumps = (side: 'in' | 'out', ...numbers: string[]) => [
    line(pump, numbers.length, 50, {
      side,
      serialNumberList: numbers.map((hmxSerialNumber1) => ({ hmxSerialNumber1 })),
    }),
  ]
  const place = { goods: pump, storehouse: '1' }
  // Stock from before the first bill. Its serial number 007 has an incoming row without a bill
  // behind it, hence the undefined status expected below.
  postOpening('2026-01-01', {
    moves: [{ ...place, line: '1', number: toUnits(1), value: toUnits(40) }],
    serials: [{ ...place, leaves: false, first: '007', second: '', remark: '' }],
  })
  audit(billTypes.receipt, pumps('in', 'A1', 'A2', 'B1'))
  audit(billTypes.delivery, pumps('out', 'A1'))
  // The reversal brings A2 back into stock, so it can be put on another delivery.
  shop.command(audit(billTypes.delivery, pumps('out', 'A2')), commandCodes.reverse)
  const edited = save(billTypes.delivery, pumps('out', 'A2'))
  // Replaces A2 with B1 on the saved delivery. The rows expected for A2 below therefore contain no
  // trace of this bill.
  save(billTypes.delivery, pumps('out', 'B1'), { id: edited, revision: 1 })

  const path = 'POST /hmxserialnumber/hmxSerialNumber/querySerialNumberFollowList'
  const read = reader(shop, path, 'hmxSerialNumber1 inOutType_dictText orderStatus_dictText serialNumberStatus')
  const [bought, reversed] = [
    ['A2', '入库', '已审核', '在库'],
    ['A2', '出库', '已红冲', '在库'],
  ]
  // The search ignores case. The last field tells where the number is now and not at the time of
  // the bill, so the receipt of A1 also says that it has left.
  expect(await read({ fuzzyQueryParam: 'a1' })).toEqual([
    ['A1', '出库', '已审核', '不在库'],
    ['A1', '入库', '已审核', '不在库'],
  ])
  expect(await read({ hmxSerialNumber: 'A2', hideRedOrder: false })).toEqual([reversed, bought])
  // As plain text A10 would sort before A2 and the range would be empty. Finding A2 shows that the
  // digits are compared as a number.
  expect(await read({ hmxSerialNumberBegin: 'A2', hmxSerialNumberEnd: 'A10', hideRedOrder: true })).toEqual([bought])
  // A range without an end is open. The delivery of B1 still waits for its audit, so the number
  // counts as in stock.
  expect((await read({ hmxSerialNumberBegin: 'B' }))[0]).toEqual(['B1', '出库', '待审核', '在库'])
  expect(await read({ hmxSerialNumber: '007', hideRedOrder: true })).toEqual([['007', '入库', undefined, '在库']])
  expect(await read({ hmxStorehouseId: '2' })).toEqual([])
})

test('the stock of each warehouse is reported by colour and size', async () => {
  const { shop, audit } = business()
  const [red, blue, large] = ['红', '蓝', 'L'].map((attributeValue) => attributes.add({ attributeValue } as never).id)
  const glove = shop.addGoods('手套', {
    specialFunctionType: '1',
    specialFunctionColorId: `${red},${blue}`,
    specialFunctionSizeId: large,
  })
  // States the quantity twice, on the line and on its colour and size, and both must agree.
  const gloves = (colorId: string, number: number, more: object) =>
    line(glove, number, 3, { attributeOrderInfoRequest: [{ goodsId: glove, colorId, sizeId: large, number }], ...more })
  audit(billTypes.receipt, [
    gloves(red, 5, incoming),
    gloves(blue, 7, incoming),
    gloves(red, 2, { ...incoming, hmxStorehouseId: '2' }),
  ])
  // Takes out the whole 5 red gloves of the first warehouse, so that this combination drops out of
  // the list and 7 + 2 = 9 remain.
  audit(billTypes.delivery, [gloves(red, 5, {})])

  const path = 'GET /hmxGoods/colorSize'
  expect(await reader(shop, `${path}/storeStatByColorSizeGoods`, 'storehouseId_dictText colorName total')()).toEqual([
    ['一仓', '蓝', 7],
    ['二仓', '红', 2],
  ])
  expect(await shop.ask(`${path}/storeCountTotalByColorSizeGoods`)).toMatchObject({ totalNumber: 9 })
  const colors = reader(shop, `${path}/storeCountByColorSizeGoods`, 'storehouseId_dictText sizeList')
  expect(await colors({ goodsId: glove, storehouseId: '2' })).toEqual([['二仓', [{ sizeId: large, number: 2 }]]])
})

test('the detail lines of each sum of other inbound bills add up to that sum', async () => {
  const { shop, nail, audit } = business()
  const tools = goodsCategories.add({ goodsTypeName: '五金', pid: '0' }).id
  const small = goodsCategories.add({ goodsTypeName: '小件', pid: tools }).id
  // One goods sits in the parent category and one in its child, to show that the sums by category
  // keep them apart: 40 and 5, not 45.
  const [saw, screw] = [tools, small].map((hmxGoodsTypeId) => shop.addGoods(`货${hmxGoodsTypeId}`, { hmxGoodsTypeId }))
  const [gift, found, used] = [1, 1, 2].map((type) => otherTypes.add({ description: '原因', type }).id)
  const departmentId = departments.add({ deptName: '仓储部' } as never).id
  const parentId = departments.add({ deptName: '运营部' } as never).id
  // Puts the department below another one, whose id alone must later find the bill of 2 × 30 + 1 ×
  // 40 = 100.
  departments.change(departmentId, { parentId })
  audit(billTypes.otherIn, [line(nail, 2, 30, { ...incoming, unitScale: 12 }), line(saw, 1, 40, incoming)], {
    typeId: gift,
    departmentId,
  })
  audit(billTypes.otherIn, [line(screw, 5, 1, { ...incoming, hmxStorehouseId: '2' })], {
    typeId: found,
    sysUserId: shop.call.user.id,
  })
  // Reversed, so its 9 × 40 = 360 is missing from the sums and appears only in the last request
  // for lines, which does not hide reversed bills.
  shop.command(audit(billTypes.otherIn, [line(saw, 9, 40, incoming)], { typeId: gift }), commandCodes.reverse)
  audit(billTypes.otherOut, [line(nail, 4, 7)], { typeId: used })

  const lines = reader(shop, `GET ${buys}/otherInStoreOrderDetail`, 'total')
  // Each case holds the way to count, the field that identifies a row, the filter that selects the
  // same bills in the list of lines, and the expected sums in descending order.
  for (const [countType, field, key, amounts, showCompanyType] of [
    [1, 'companyId', 'companyId', [105]],
    [1, 'hmxCompanyTypeId', 'companyType', [105], true],
    [2, 'goodsId', 'goodsId', [60, 40, 5]],
    [2, 'hmxGoodsTypeId', 'goodsType', [60, 40, 5], true],
    [3, 'storehouseId', 'storehouseId', [100, 5]],
    [4, 'deptId', 'deptId', [100, 5]],
    [5, 'userId', 'userId', [100, 5]],
  ] as const) {
    const sums = await reader(
      shop,
      `GET ${buys}/buyCountByOtherOrder`,
      `${field} allPrice`,
    )({ countType, showCompanyType })
    expect(
      sums.map(([, amount]) => amount),
      field,
    ).toEqual(amounts)
    // Feeds the id of each row back as a filter. This also covers the row of the bill that was
    // entered without a department.
    for (const [id, amount] of sums) {
      const behind = (await lines({ [key]: id, hideRedRushFlag: true })).flat() as number[]
      expect(
        behind.reduce((sum, total) => sum + total, 0),
        field,
      ).toBe(amount)
    }
  }
  expect(await lines({ inStoreType: gift, goodsId: saw, hideRedRushFlag: false })).toEqual([[360], [40]])
  expect(await reader(shop, `GET ${buys}/buyCountByOtherOrder`, 'allPrice')({ deptId: parentId })).toEqual([[100]])

  const outbound = (phone: Phone) => reader(phone, `GET ${sales}/saleCountByOtherOrder`, 'saleNum salePrice')
  // The parameter companyName is matched here against the name of the goods: 4 nails at 7 make 28.
  expect(await outbound(shop)({ companyName: '钉', hmxOutType: used })).toEqual([[4, 28]])
  expect(await outbound(shop)({ companyName: '锯' })).toEqual([])
  expect(await outbound(shop.hire({ 其他出库单统计: ['view'] }))()).toEqual([[4, '******']])
})

test('production bills are reported at their booked values, and plans with their finished quantities', async () => {
  const { shop, nail, audit, save } = business()
  const box = shop.addGoods('工具箱')
  // Links a line to the line at this place of an earlier bill, which must be saved already because
  // its line id is looked up.
  const calling = (id: string, kind: number, place = 0) => ({
    callDocumentId: bills.get(id)!.lines[place].id,
    callDocumentType: String(kind),
  })
  const plan = audit(billTypes.plan, [line(box, 10, 50, { side: 'none' })])
  // The first line names the product and moves no stock; the second takes 3 × 12 = 36 nails. At
  // the cost of 2 they are worth 72, whatever price was entered.
  const picking = audit(billTypes.picking, [line(box, 10, 0, { side: 'none' }), line(nail, 3, 99, { unitScale: 12 })])
  // Saved without an audit, so it must not add to the 36 nails reported below.
  save(billTypes.picking, [line(nail, 1, 2)])
  // Calls the second line of the picking bill, the nails, since places count from 0. The return is
  // valued at 6 × 2 = 12.
  audit(billTypes.materialReturn, [line(nail, 6, 99, { ...incoming, ...calling(picking, 38, 1) })])
  audit(billTypes.finishedGoods, [line(box, 4, 15, { ...incoming, ...calling(plan, 37) })])

  const pickings = 'GET /hmxClaimMaterialOrderInfo/hmxClaimMaterialOrderInfo'
  const receipts = 'GET /hmxProductReceive/hmxProductReceive'
  const plans = 'POST /hmxProductionPlan/hmxProductionPlan/queryProductionPlanDetail'
  const sums = 'goodsName hmxStorehouseId_dictText number allPrice'
  // The last field in each case is the one that is masked without the right to costs. The last
  // entry narrows the request until nothing is left; the keyword of the first matches the product
  // but not the picked nails.
  for (const [menu, request, fields, row, narrowed] of [
    ['生产领料出库单统计', `${pickings}/statistics`, sums, ['钉子', '一仓', 36, 72], { keyWords: '箱' }],
    ['生产领料明细查询', `${pickings}/queryDetail`, 'number zsNumber price', [3, 36, 24], { status: '10' }],
    [
      '生产退料入库单统计',
      'GET /hmxReturnedMaterialOrder/hmxReturnedMaterialOrderInfo/statistics',
      sums,
      ['钉子', '一仓', 6, 12],
      { hmxStorehouseId: '2' },
    ],
    ['生产成品入库单统计', `${receipts}/productReceiveCount`, 'number price', [4, 60], { sysOrgCode: '9' }],
    [
      '生产成品入库明细查询',
      `${receipts}/productReceiveDetail`,
      'status_dictText allPrice',
      ['已完成', 60],
      { orderState: '0' },
    ],
  ] as const) {
    // A status among the narrowing data replaces the default one.
    const read = (phone: Phone, data = {}) => reader(phone, request, fields)({ status: '5', ...data })
    expect(await read(shop.hire({ [menu]: ['view'], [costData]: ['view'] })), menu).toEqual([row])
    expect(await read(shop.hire({ [menu]: ['view'] })), menu).toEqual([[...row.slice(0, -1), '******']])
    expect(await read(shop, narrowed), menu).toEqual([])
  }
  const planned = reader(shop, plans, 'finishedCount unfinishCount allPrice finishTime')
  // The day of the last receipt, which was entered late.
  const day = '2026-05-01'
  const finishedThen = { finishTimeBegin: day, finishTimeEnd: day }
  // 4 of 10 boxes are finished, so 6 are open and there is no finish time yet. The price stays
  // that of the whole plan, 10 × 50.
  expect(await planned({ status: '0' })).toEqual([[4, 6, 500, '']])
  expect(await planned(finishedThen)).toEqual([])
  // Brings the finished quantity to 4 + 6 = 10. The plan then gets its finish time and leaves the
  // list of unfinished ones.
  audit(billTypes.finishedGoods, [line(box, 6, 15, { ...incoming, ...calling(plan, 37) })])
  expect(await planned(finishedThen)).toEqual([[10, 0, 500, day]])
  expect(await planned({ status: '0' })).toEqual([])
})

test('stock, credit and overdue warnings appear once their parameters are on', async () => {
  const { shop, party, nail, audit } = business()
  const limits = (hmxStorehouseId: string, miniStock: number, highStock: number) => ({
    hmxStorehouseId,
    miniStock,
    highStock,
  })
  // An empty warehouse id sets limits for the total stock. With 30 screws in the first warehouse,
  // its limits of 30 and 30 are met exactly and give no warning, the total exceeds 20, and the
  // second warehouse with 0 is below 5.
  const screw = shop.addGoods('螺丝', { goodsWarnings: [limits('', 0, 20), limits('1', 30, 30), limits('2', 5, 0)] })
  // Counted back from the current day, because the warnings depend on it. Both parsing and
  // formatting use UTC, so the date cannot slip by a day.
  const daysAgo = (days: number) => new Date(Date.parse(today()) - days * 24 * 3600_000).toJSON().slice(0, 10)
  const { id: sysUserId } = shop.call.user
  audit(billTypes.receipt, [line(screw, 30, 1, incoming)], { date: today() })
  const late = audit(billTypes.delivery, [line(nail, 10, 15)], { date: daysAgo(13), sysUserId })
  const recent = audit(billTypes.delivery, [line(nail, 1, 10)], { date: daysAgo(10), sysUserId })
  const order = audit(billTypes.salesOrder, [line(nail, 1, 10, { side: 'none' })], {
    date: daysAgo(5),
    dueDate: daysAgo(2),
  })
  audit(billTypes.salesOrder, [line(nail, 1, 10, { side: 'none' })], { date: daysAgo(5), dueDate: today() })
  // The partner owes 10 × 15 + 10 = 160, which is 60 over the quota. The shop owes 200 + 30 = 230,
  // exactly the quota, so nothing is exceeded on that side.
  partners.change(party, { receivableQuota: 100, payableQuota: 230, receivableTime: 10 })

  const path = 'GET /home/home/warning'
  const warnings = (phone: Phone) =>
    Promise.all([
      reader(phone, `${path}/getStorehouseWarningByPage`, 'storehouseName opNumber warningStatusName')(),
      reader(phone, `${path}/getCreditByPage`, 'totalReceivable receivableBeyond payableBeyond')(),
      reader(phone, `${path}/getOtherWarningByPage`, 'id warningTypeCn')(),
    ])
  expect(await warnings(shop)).toEqual([[], [], []])

  for (const alarm of ['storehouse', 'company_credit', 'order_overdue', 'overdue_current_account'] as const)
    shop.setParameter(`allow_${alarm}_alarm`, '1')
  // With a limit of 7 days the delivery of 10 days ago is reported for its salesman. It is not
  // beyond the partner's own 10 days, whereas the one of 13 days ago is, and that one is listed
  // just once.
  shop.setParameter('salesman_not_received_payment_alarm', '1', '7')
  const [low, credit] = [
    ['二仓', 0, '库存低'],
    [160, 60, 0],
  ]
  expect(await warnings(shop)).toEqual([
    [low, ['全部仓库', 30, '库存高']],
    [credit],
    [
      [order, '订单超期'],
      [recent, '业务员未收款'],
      [late, '应收款超期'],
    ],
  ])
  // A user of the second warehouse loses the warning on the total stock and those on bills, but
  // keeps the credit warning.
  expect(await warnings(shop.hire({ 预警信息: ['view'] }, { storehouseIds: ['2'] }))).toEqual([[low], [credit], []])
})

test('a partner who both buys and sells has a warning for each credit limit that is exceeded', async () => {
  const { shop, party, nail, audit } = business()
  shop.setParameter('allow_company_credit_alarm', '1')
  audit(billTypes.receipt, [line(nail, 10, 20, incoming)])
  audit(billTypes.delivery, [line(nail, 10, 30)])
  const [{ totalReceivable, totalPayable }] = (await shop.ask('GET /hmxCompany/hmxCompany/list', {})).records
  const warnings = reader(shop, 'GET /home/home/warning/getCreditByPage', 'receivableBeyond payableBeyond')
  for (const [receivable, payable] of [
    [100, 50],
    [100, 0],
    [0, 50],
    [0, 0],
  ]) {
    // Sets the quotas below the current totals by the wanted excess, so the cases hold whatever
    // the totals are. An excess of 0 puts the quota exactly at the total, which must not warn.
    const quotas = { receivableQuota: totalReceivable - receivable, payableQuota: totalPayable - payable }
    partners.change(party, quotas)
    // Exceeding both limits gives two rows, each with 0 for the other side.
    const expected = [...(receivable ? [[receivable, 0]] : []), ...(payable ? [[0, payable]] : [])]
    expect(await warnings(), `${receivable}, ${payable}`).toEqual(expected)
  }
})

test('an order is overdue from the first due date of its open lines', async () => {
  const shop = createBusiness()
  shop.setParameter('allow_order_overdue_alarm', '1')
  const [party, cream] = [shop.addPartner('客户'), shop.addGoods('面霜')]
  const inDays = (days: number) => daysAfter(today(), days)
  const enter = (kind: number, lines: BillLine[], dueDate = '') => {
    const entered = shop.save(kind, bill(party, lines, { date: inDays(-9), dueDate }))
    shop.command(entered.id, commandCodes.audit)
    return entered
  }
  // Takes the due date of the order itself and then one date per line; an empty string makes a
  // line without a date of its own.
  const order = (dueDate: string, ...dates: string[]) =>
    enter(
      billTypes.salesOrder,
      dates.map((date) => line(cream, 1, 10, { side: 'none', dueDate: date || undefined })),
      dueDate,
    )
  enter(billTypes.receipt, [line(cream, 9, 5, { side: 'in' })])
  // The earliest line date counts: 2 days overdue.
  order('', inDays(-2), inDays(3))
  // The line without a date falls back on that of the order: 4 days overdue.
  order(inDays(-4), inDays(3), '')
  // The line has its own later date, which takes precedence over the past one of the order, so
  // there is no warning.
  order(inDays(-4), inDays(3))
  // The line that was due 5 days ago is delivered below and no longer counts. The open one makes
  // the order 1 day overdue.
  const [delivered] = order(inDays(3), inDays(-5), inDays(-1)).lines
  enter(billTypes.delivery, [
    line(cream, 1, 10, { callDocumentId: delivered.id, callDocumentType: String(billTypes.salesOrder) }),
  ])
  const { records } = await shop.ask('GET /home/home/warning/getOtherWarningByPage')
  // Keeps the part of the message after the due date label, which holds the number of days.
  const texts = records.map(({ waringContext }: { waringContext: string }) => waringContext.split('日期')[1])
  expect(texts.sort()).toEqual(['1天', '2天', '4天'])
})

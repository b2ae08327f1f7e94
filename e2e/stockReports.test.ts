/*
 * Opens report pages of the phone app and checks what they request, show and store. The first test
 * runs through a table of pages, request paths and expected fields: it catches the request that a
 * page sends while it opens and compares its fields as texts. The other tests sign in, open one
 * report or list and work it by taps on visible names, then check the next request, the page that
 * was reached or the stored columns. The dates of the current month are shared by the
 * expectations, so they must stay the ones that the pages use by default.
 */
import { getMonthEndDate, getMonthStartDate } from '@/common/utils/dateFormatter'
import type { Request } from 'playwright-core'
import { expect } from 'vitest'
import { test, type Phone } from './harness'

const folder = 'pages/baobiao/ReportClassification'
/**
 * Both dates are read once, when the module loads, so all expectations below refer to the same
 * month.
 */
const [first, last] = [getMonthStartDate(), getMonthEndDate()]
/**
 * 'goodsId deptId' becomes { goodsId: '', deptId: '' }. Filters that are not set are expected as
 * empty texts, not as missing fields, and the comparison tells the two apart.
 */
const emptyFields = (keys: string) => Object.fromEntries(keys.split(' ').map((key) => [key, '']))

const month = { beginTime: first, endTime: last }
const hidden = { hideInvalidOrder: true, hideRedOrder: true }
/**
 * The same month in another form: the times stretch it from the first second of the first day to
 * the last second of the last day, while finishDate stays a bare date.
 */
const materials = { startDate: `${first} 00:00:00`, endDate: `${last} 23:59:59`, finishDate: last }
const materialSums = { ...materials, ...emptyFields('keyWords hmxStorehouseId goodsTypeId goodsId sysUserId deptId') }
/**
 * Shared by the inbound and the outbound statistics, which add their own countRange and their own
 * names for the type of goods and of movement.
 */
const otherMoves = {
  ...month,
  countType: 1,
  showCompanyType: false,
  showZero: false,
  ...emptyFields('companyId goodsId deptId companyTypeIds userId storehouseId'),
}

/**
 * The action is compared with the end of the request path. The two statistics of materials need
 * one more path segment, because 'statistics' alone would fit both. Page number and size are left
 * out here, since the first test adds them to each entry.
 */
const reportRequests: [page: string, action: string, keys: object][] = [
  [
    'StockInAndstockOutDetails/StockInAndstockOutDetails',
    'queryOutInDetail',
    {
      beginTime: materials.startDate,
      endTime: materials.endDate,
      orderStatus: [0, 5, 20, 10],
      hideRedRushFlag: true,
      hideZfdj: true,
      ...emptyFields('storehouseId goodsId goodsName orderNumber orderType showFlag'),
    },
  ],
  [
    'ColorSizeStoreQuery/ColorSizeStoreQuery',
    'storeStatByColorSizeGoods',
    emptyFields('fuzzyQueryParam goodsId storehouseId'),
  ],
  [
    'CommoditySerialNumberTrackingQuery/CommoditySerialNumberTrackingQuery',
    'querySerialNumberFollowList',
    {
      ...month,
      ...hidden,
      ...emptyFields('fuzzyQueryParam hmxCompanyId goodsId hmxStorehouseId'),
      ...emptyFields('hmxSerialNumber hmxSerialNumberBegin hmxSerialNumberEnd'),
    },
  ],
  [
    'otherInboundStatistics/otherInboundStatistics',
    'buyCountByOtherOrder',
    { ...otherMoves, countRange: 25, goodsName: '商品名称', ...emptyFields('fuzzyQueryParam goodsTypeIdUp hmxInType') },
  ],
  [
    'otherOutboundStatistics/otherOutboundStatistics',
    'saleCountByOtherOrder',
    { ...otherMoves, countRange: 26, ...emptyFields('companyName goodsTypeId hmxOutType') },
  ],
  [
    'productionPlanDetails/list',
    'queryProductionPlanDetail',
    {
      ...month,
      ...hidden,
      ...emptyFields('finishTimeBegin finishTimeEnd fuzzyQueryParam'),
      ...emptyFields('companyId status goodsId sysUserId storehouseId orderNumber'),
    },
  ],
  [
    'finishedProductStatistics/list',
    'productReceiveCount',
    {
      beginDate: first,
      endDate: last,
      ...emptyFields('keyword goodsId goodsTypeId sysUserId storehouseIds sysOrgCode'),
    },
  ],
  [
    'finishedProductDetails/list',
    'productReceiveDetail',
    { ...month, ...hidden, ...emptyFields('fuzzyQueryParam goodsId sysUserId storehouseId orderNumber orderState') },
  ],
  [
    'productionPickingDetails/productionPickingDetails',
    'queryDetail',
    { ...materials, ...emptyFields('keyWords storehouseId status goodsId sysUserId') },
  ],
  ['productionPickingStatistics/productionPickingStatistics', 'ClaimMaterialOrderInfo/statistics', materialSums],
  ['productionReturnStatistics/productionReturnStatistics', 'ReturnedMaterialOrderInfo/statistics', materialSums],
]

/** Converts all values to texts, as in URL parameters, and leaves out the fields that every request has. */
const texts = (keys: object) =>
  Object.fromEntries(
    Object.entries(keys).flatMap(([key, value]) => (/book|^abId$|^_t$/i.test(key) ? [] : [[key, String(value)]])),
  )

/**
 * A request without a body gives null here, and its fields are then read from the address. Since
 * both ways end in texts, 10 in a body equals '10' in an address, and the list [0, 5, 20, 10]
 * becomes '0,5,20,10'.
 */
const sent = (request: Request) =>
  texts(request.postDataJSON() ?? Object.fromEntries(new URL(request.url()).searchParams))

/**
 * The name may be just a part of the button's name. Where several buttons fit, the last one in the
 * document is tapped.
 */
const tap = ({ page }: Phone, name: string) => page.getByRole('button', { name }).last().click()

test(
  'each report on stock and production requests the current month with its own field names',
  { timeout: 90_000 },
  async ({ phone }) => {
    await phone.signIn()
    for (const [page, action, keys] of reportRequests) {
      // Listening must start before the page opens, or a quick request would be missed and the
      // wait would time out.
      const asking = phone.page.waitForRequest((request) => new URL(request.url()).pathname.endsWith(action))
      await phone.open(`${folder}/${page}`)
      // A surplus field fails the comparison just as a missing one does. The second argument names
      // the page in the failure, as all reports share this line.
      expect(sent(await asking), page).toEqual(texts({ ...keys, pageNo: 1, pageSize: 10 }))
      await phone.open('pages/baobiao/baobiao')
    }
  },
)

test('a period chosen in the filter panel applies only after 查询, even if the filter bar is used before', async ({
  phone,
}) => {
  // Returns the fields of the first matching request after the call. Of several taps, the earlier
  // ones must not cause a request, or its fields would be returned instead.
  const asks = async (...taps: string[]) => {
    const asking = phone.page.waitForRequest(/queryOutInDetail/)
    for (const name of taps) await tap(phone, name)
    return sent(await asking)
  }
  await phone.signIn()
  await phone.open(`${folder}/StockInAndstockOutDetails/StockInAndstockOutDetails`)
  await phone.rows().first().waitFor()
  // The panel is closed without 查询, so last year stays a pending choice while the bar goes on with
  // the current month.
  for (const name of ['更多筛选', '本月', '去年', '关闭筛选']) await tap(phone, name)
  await phone.page.getByRole('heading', { name: '更多筛选' }).waitFor({ state: 'hidden' })
  // [^] also matches line breaks, which may stand between the labels of the bar.
  expect(await phone.page.locator('.above-list:visible').innerText()).toMatch(/本月[^]*单据状态/)
  // The request of the bar carries the new state, but still the current month: the pending year
  // must not slip in.
  expect(await asks('单据状态', '已作废')).toMatchObject({ orderStatus: '10', beginTime: materials.startDate })
  const lastYear = new Date().getFullYear() - 1
  // 查询 now applies the year that was chosen before, and the state from the bar is kept.
  expect(await asks('更多筛选', '查询')).toMatchObject({ orderStatus: '10', beginTime: `${lastYear}-01-01 00:00:00` })
})

test('the statistics of other outbound bills lead to the lines, and those to their bill', async ({ phone }) => {
  await phone.signIn()
  await phone.open(`${folder}/otherOutboundStatistics/otherOutboundStatistics`)
  // Grouping and period are both changed before the page settles, so that the name read next comes
  // from the final list.
  await tap(phone, '按客户')
  await tap(phone, '按商品')
  await tap(phone, '本月')
  await tap(phone, '当前账期')
  await phone.settles()
  const goods = (await phone.rows().first().locator('.name').innerText()).trim()
  await phone.rows().first().click()
  await tap(phone, '查看明细')
  // Six characters are enough to find the tab, so one that shortens a longer name still fits.
  await phone.page
    .getByRole('tab', { name: goods.slice(0, 6) })
    .first()
    .waitFor()
  const names = await phone.page.getByRole('tab').allInnerTexts()
  // A size of 1 means that all lines belong to the tapped goods. An empty list would give 0 and
  // fail too.
  expect(new Set(names).size).toBe(1)
  await tap(phone, '查看单据')
  await phone.shows('pages/stockManage/stockBill/billOtherDelivary')
  await phone.page.getByText(goods).filter({ visible: true }).first().waitFor()
})

test('the fields for a custom period of stock movements are hidden when 自定义 is chosen again', async ({ phone }) => {
  await phone.signIn()
  await phone.open(`${folder}/WarehouseInventoryQuery/InventoryChangeDetails`, { id: '1' })
  // The first round switches from 本月 to 自定义, which brings one button with the first day of the
  // month. The second round chooses 自定义 although it is set already, and the button must go.
  for (const [shown, rows] of [
    ['本月', 1],
    ['自定义', 0],
  ] as const) {
    await phone.page.locator('.above-list').getByRole('button', { name: shown }).click()
    await phone.page.getByRole('dialog').getByRole('button', { name: '自定义' }).click()
    await expect.poll(() => phone.page.getByRole('button', { name: first }).count()).toBe(rows)
  }
})

test('each kind of warning opens the record or bill that it is about', async ({ phone }) => {
  await phone.signIn()
  await tap(phone, '预警')
  for (const [name, text, page] of [
    ['库存预警', '库存低', 'pages/goods_info/goods_infos'],
    ['库存预警', '库存高', 'pages/goods_info/goods_infos'],
    ['信用预警', '应收款超限', 'pages/wanglai_company/wanglai_company_infos'],
    ['信用预警', '应付款超限', 'pages/wanglai_company/wanglai_company_infos'],
    ['其他预警', '销售订单', 'pages/salesBills/salesOrder/salesOrder'],
  ]) {
    await phone.page.getByRole('tab', { name }).click()
    await phone.settles()
    // One tab can hold several kinds of warning, such as low and high stock, so the row is found
    // by its text.
    await phone.rows().filter({ hasText: text }).first().click()
    await phone.shows(page)
    await phone.settles()
    await tap(phone, '返回')
  }
})

test('column groups are stored on the phone, and can be reset to their defaults', async ({ phone }) => {
  const { page } = phone
  // The groups are passed as JSON text. 当前 is the third of them, hence the index 2 in the stored
  // lists below.
  const openGroups = () =>
    phone.open('pages/baobiao/WarehouseInventoryQueryDetailsBaoBiaoLiePeiZhis', {
      titletext: '["商品","期初","当前","价格"]',
    })
  // Steps up from the heading to its parent, so that the checkbox and the buttons are those of
  // this group and not of its neighbours.
  const group = page.getByRole('heading', { name: '当前' }).locator('..')
  const cost = group.getByRole('checkbox', { name: '成本单价' })
  const storedGroups = () =>
    page.evaluate(() => JSON.parse(localStorage.WarehouseInventoryQueryDetails_BaoBiaoLiePeiZhis))
  await phone.signIn()
  await openGroups()
  await cost.uncheck()
  await group.getByRole('button', { name: '保存' }).click()
  // Saving one group stores all four, and the lengths show that no group has lost entries.
  expect((await storedGroups()).map((entries: object[]) => entries.length)).toEqual([6, 2, 7, 4])
  expect((await storedGroups())[2][1]).toEqual({
    id: '1',
    name: '成本单价',
    newName: '',
    isShow: false,
    isdisabled: false,
    order: 1,
  })

  // Leaving and opening the page again makes it build its checkboxes anew, so the unchecked one
  // has to come from the storage.
  await phone.open('pages/baobiao/baobiao')
  await openGroups()
  expect(await cost.isChecked()).toBe(false)
  await group.getByRole('button', { name: '还原默认' }).click()
  // The reset is expected in the storage at once, without a tap on 保存.
  expect((await storedGroups())[2][1].isShow).toBe(true)
})

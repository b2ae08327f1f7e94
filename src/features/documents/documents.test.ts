/*
 * Checks what the document lists ask of the server and how rows are turned into texts and totals,
 * without a network. The HTTP function is replaced by one that records list requests in `sent` and
 * answers with an empty list. requestsAfter makes a list from a tab, changes its filters as a user
 * would, loads the first page and returns what was recorded. The clock stands still at 11 March
 * 2026, so that preset periods give fixed dates. The last two tests need no request and feed rows
 * straight to the code.
 */
import { hiddenFigure } from '@rules/exact'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { presetChoice, withPreset } from '@/features/report/dates'
import { userChoices, ticked, type Choices } from '@/features/report/filter'
import { useList } from '@/features/report/useList'
import { domainTabs, pickerList } from './domains'
import { costTabs, invoiceTabs } from './finance'
import { productionTabs } from './production'
import { sidesOf } from './stock'
import type { DocumentTab, Tab } from './tab'
import { todoTabs } from './todo'

/**
 * Vitest moves vi.mock above the imports, so the array is created just as early and exists
 * whenever the mock is called.
 */
const sent = vi.hoisted(() => [] as { path: string; query: Record<string, unknown> }[])
vi.mock('@/common/http/interface', () => ({
  httpAction: async (_method: string, path: string, query: Record<string, unknown>) => {
    // Requests for totals are answered but not recorded, so that loading a tab with totals still
    // counts as one request.
    if (!path.endsWith('Total')) sent.push({ path, query })
    return { code: 200, result: [] }
  },
}))

// A Wednesday.
beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 2, 11) }))
afterEach(() => void vi.useRealTimers())

/** Filters, 'panel' for applying the panel as it is, or a search text. */
type Step = Choices | string

/** The requests, as action and fields, of a tab that is loaded after these changes of its filters. */
async function requestsAfter(listTab: Tab, ...steps: Step[]) {
  const tab = listTab as DocumentTab
  const { load, apply, shown, searched } = useList(
    () => tab,
    () => tab.pageSize,
  )
  // The tests share this array, so what earlier ones left is dropped. It is emptied in place
  // because the mock pushes into this very array.
  sent.length = 0
  // Steps run in order, each on the filters that the previous ones left. An object changes just
  // the filters it names, 'panel' applies the shown filters as the user's own choices, and any
  // other text becomes the search.
  for (const step of steps)
    if (typeof step !== 'string') apply({ ...shown.value, ...step })
    else if (step === 'panel') apply(userChoices(shown.value))
    else searched.value = step
  await load(1)
  // A path that ends in /queryPageList gives the action queryPageList, so a case can also check
  // which list of a kind is asked.
  return sent.map(({ path, query }) => ({ action: path.split('/').at(-1), ...query }))
}

/**
 * The text stays empty, since these tests look at the values only.
 */
const choice = (value: string) => ({ value, text: '' })
const todo = (domain: number, state: string, index: number, opening = false) => todoTabs(domain, state, opening)[index]
const undated = { createTime_begin: '', createTime_end: '' }

// Each case builds its tabs in a function, because the table is evaluated before beforeEach sets
// the clock, and periods computed that early would follow the real date. At Wednesday 11 March,
// preset 1 covers the week from the 9th to the 15th and preset 2 the whole month.
test.for<[string, () => [Tab, ...Step[]], object]>([
  [
    'deliveries',
    () => [domainTabs(1, true)[1]],
    { action: 'queryPageList', orderType: 6, outTime_begin: '2026-03-01', hideRedRushFlag: true, pageSize: 10_000_000 },
  ],
  [
    'receipts to choose for a call-in',
    () => [domainTabs(2, true, pickerList)[1], { createTime_begin: presetChoice(1) }],
    { action: 'list', buyType: 2, orderType: '', createTime_begin: '2026-03-09', createTime_end: '2026-03-15' },
  ],
  [
    'overflows',
    () => [domainTabs(3, false)[2]],
    { action: 'queryRecords', billOrderType: 11, billTypeId: 11, finishDate: '2026-03-31 23:59:59' },
  ],
  [
    'other outbound bills',
    () => [domainTabs(1, false)[4]],
    {
      action: 'queryByOrder',
      billTypeId: '26',
      sysUserId: '',
      showRedFlag: '0',
      fuzzyQueryParam: '',
      pageSize: '10000',
    },
  ],
  [
    'orders to audit, without dates at first',
    () => [todo(11, '待审核', 0, true)],
    { orderState: '0', orderNumber: '', ...undated },
  ],
  [
    'orders to audit of this month, after a filter was set',
    () => [todo(11, '待审核', 0), { performState: choice('1') }],
    { orderState: '0', orderStatus: 0, performState: '1', createTime_begin: '2026-03-01' },
  ],
  [
    'orders to deliver without the preset statuses, after the filter panel was applied',
    () => [todo(11, '待发货', 0), 'panel'],
    { orderState: '', orderStatus: '', performState: '', orderNumber: '**' },
  ],
  [
    'receipts to pay',
    () => [todo(12, '待收付', 1, true)],
    { buyType: 2, buyOrderStatus: '5', closingStatus: '0', ...undated },
  ],
  [
    'deliveries to collect from a customer, of all dates',
    () => [todo(11, '待收付', 1, true), '老街'],
    { orderNumberParam: '老街', closingStatus: 0, ...undated },
  ],
  [
    'deliveries to collect from a customer, after a date was set',
    () => [todo(11, '待收付', 1), { createTime_begin: presetChoice(2) }, '老街'],
    { orderNumberParam: '老街', createTime_begin: '2026-03-01', createTime_end: '2026-03-31' },
  ],
  [
    'losses to audit of a goods, of all dates',
    () => [todo(13, '待审核', 1), '圆钉'],
    { action: 'queryRecords', billStatus: 0, keywords: '圆钉', startDate: '', finishDate: '' },
  ],
  [
    'losses to audit, as bills at first',
    () => [todo(13, '待审核', 1)],
    { action: 'billQuery', billStatus: 0, billTypeId: 10, billOrderType: 10, startDate: '' },
  ],
  [
    'losses to audit, as lines after a filter was set',
    () => [todo(13, '待审核', 1), { storehouseId: choice('2') }],
    { action: 'queryRecords', billStatus: 0, billOrderType: 10, storehouseId: '2' },
  ],
  [
    'fund adjustments to audit, of all types at first',
    () => [todo(15, '待审核', 0)],
    { action: 'billQuery', billTypeId: '19,20', billStatus: 0 },
  ],
  [
    'fund adjustments of the chosen type',
    () => [todo(15, '待审核', 0), { billTypeId: choice('20') }],
    { action: 'billQuery', billTypeId: 20, billStatus: 0 },
  ],
  [
    'plans to audit, without dates at first',
    () => [productionTabs('待审核', true)[0]],
    { orderState: '0', orderTime_begin: '', orderTime_end: '' },
  ],
  [
    'material returns to audit, with custom dates',
    () => [productionTabs('待审核', false)[2], { inStorehouseDate_begin: withPreset(presetChoice(0), 6) }],
    { orderState: '0', orderStatus: '0', inStorehouseDate_end: '2026-03-11 23:59:59', hideInvalidFlag: false },
  ],
  [
    'output invoices that are not void',
    () => [invoiceTabs()[1], { invoiceStatus: ticked }],
    { action: 'list', type: 1, invoiceStatus: '0', startDate: '2026-03-01', endTime: '2026-03-31', invoiceNumber: '' },
  ],
  [
    'other income to audit, without dates at first',
    () => [costTabs('待审核')[3]],
    { action: 'orderManageList', orderType: 28, orderStatus: '0', startDate: '', endDate: '' },
  ],
])('the request of the list of %s', async ([, listAndSteps, request]) => {
  // Only the fields named in a case are compared, so a request may hold more. The arrays must have
  // the same length, however, so a second request or none at all fails the test.
  expect(await requestsAfter(...listAndSteps())).toMatchObject([request])
})

test('status and search are only sent once the user has set them, and empty once he has cleared them', async () => {
  const deliveries = domainTabs(1, false)[1]
  const optionalKeys = ['orderStatus', 'collectionState', 'hmxOutStorehouseId', 'orderNumberParam']
  const keysAfter = async (...steps: Step[]) => {
    const [request] = await requestsAfter(deliveries, ...steps)
    // Looks for the key and not for its value, since an empty string is sent too, while a filter
    // that was never set must be absent.
    return optionalKeys.filter((key) => key in request)
  }
  expect(await keysAfter()).toEqual([])
  expect(await keysAfter({ orderStatus: choice('') })).toEqual(['orderStatus'])
  // Applying the panel sends its three filters although nothing was picked in them.
  // orderNumberParam stays absent, because nothing was searched.
  expect(await keysAfter('panel')).toEqual(['orderStatus', 'collectionState', 'hmxOutStorehouseId'])
})

test('the list of stock bills that wait for delivery is empty, without a request', async () => {
  expect(await requestsAfter(todo(13, '待发货', 0, true))).toEqual([])
})

test('a line of a debt adjustment shows the head of its bill, and opens the page and the editor of its type', () => {
  const tab = domainTabs(5, false)[1]
  // Type and status are strings here, so their conversion is covered too: 23 must give 应付款增加 and
  // 15 must give 已反审.
  const head = { id: '9', orderType: '23', billStatus: '15', companyName: '老街', remark: '补差' }
  // The line has the id 1 and its bill the id 9. The target below must carry 9, or the page would
  // look for the wrong record.
  const [row] = tab.prepare!([{ id: '1', feeMoney: 12.5, hmxShouldCollectionPayChange: head }], {})
  expect(tab.summary(row)).toMatchObject({ title: '应付款增加', note: '老街', states: ['已反审'], amount: '￥12.50' })
  expect(tab.target(row)).toMatchObject([
    '/pages/baobiao/DetailsOfIncreaseInAccountsPayable',
    { id: '9', type: 5, currentIndex: 1, item: { changeRemark: '补差' } },
  ])
  // Without a choice newKind returns undefined and the first kind of the tab stands in. The choice
  // 22 must lead to the editor for decreases.
  expect(
    [tab.newKind!({}) ?? tab.kinds[0], tab.newKind!({ orderType: choice('22') })!].map(({ page }) => page),
  ).toEqual(['/pages/yingShouKuanZengJia/yingShouKuanZengJia', '/pages/yingShouKuanJianShao/yingShouKuanJianShao'])
})

test('the totals of a disassembly are hidden if the amounts of its lines are', () => {
  // One line of type 1 and two of type 2, with 3 pieces each, give 3 out and 6 in. The prices must
  // remain the hidden mark instead of being added up.
  const hmxDisAssemblyOrderInfoList = [1, 2, 2].map((commitGoodsType) => ({
    commitGoodsType,
    number: 3,
    allPrice: hiddenFigure,
  }))
  const totals = { outNumber: 3, inNumber: 6, outPrice: hiddenFigure, inPrice: hiddenFigure }
  expect(sidesOf({ hmxDisAssemblyOrderInfoList })).toMatchObject(totals)
})

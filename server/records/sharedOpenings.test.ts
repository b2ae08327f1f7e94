/*
 * Plays two people entering opening data at once. The pages of the signed-in user run against the
 * app in this process, while direct requests and changes to the collections stand for the
 * colleague. The usual course is to open a page, change the stored data behind it and save. The
 * tests then compare the stored records and the last message. Where both changed the same data,
 * the first save is held back with a message, and a second one stores what the user typed.
 */
import openingBalances from '@/pages/opening/qichuzhanghuyue'
import openingDebts from '@/pages/opening/qichuyingshouyingfu'
import OpeningFigures from '@/features/opening/OpeningFigures.vue'
import type { OpeningDefinition } from '@/features/opening/definition'
import { enterCost, openingLine, type OpeningBill } from '@/features/opening/stock'
import OpeningSteps from '@/pages/login/billProcess.vue'
import GoodsEditor from '@/pages/goods_info/goods_add.vue'
import OpeningStock from '@/pages/opening/qichukucun.vue'
import type { MasterRecord } from '@/features/record/recordKind'
import { navigateBack, navigateTo, topPage } from '@/platform/stack'
import { messages, open, settled, signIn } from '@/testing/phone'
import type { EditedGoods, GoodsLine } from '@rules/goods/types'
import { allPermissions } from '@rules/menus'
import { beforeEach, expect, test } from 'vitest'
import type { VNode } from 'vue'
import { changeBookState, roles } from '../access/books'
import { startSession } from '../access/users'
import { createApp } from '../app'
import { createBusiness } from '../testing'
import { goods as goodsRecords, type StoredGoods } from './goods'
import { openingLines } from './openingStock'
import { moneyAccounts } from './moneyAccounts'
import { partners } from './partners'

/** Two people enter the opening data together. The one has a page open while the other saves. */

const app = createApp('')
let shop: ReturnType<typeof createBusiness>
/**
 * The ids in the order of the names below; the tests pick goods by index.
 */
let goods: string[]

// Each test starts with its own business and a signed-in user. The business has to come first,
// since the goods and the session belong to it.
beforeEach(async () => {
  shop = createBusiness()
  goods = ['圆钉', '木螺丝', '合页'].map((name) => shop.addGoods(name, { goodsWarnings: [] }))
  // The last test sets this to true and then expects to leave the opening steps.
  changeBookState({ opened: false })
  await enter(shop.call.user)
})

/**
 * Passes the requests of the pages straight to the app, without a network.
 */
const send = (url: unknown, init?: RequestInit) => app.request(String(url), init) as Promise<Response>
/**
 * Starts a new session, so a test can call it again to go on as another user.
 */
const enter = (user: { id: string }) => signIn(user, startSession(user.id), shop.id, send)

const debtsPath = 'POST /openAccount/enterOpeningCollectionAndPay'

// A record that is added or deleted between two page requests can shift the later rows by one,
// which would repeat a partner or skip one.
test.each(['added', 'deleted'])(
  'the exported opening debts name each partner once, also if one is %s meanwhile',
  async (change) => {
    // Enough partners to need a second page. Without a request for it, the change below would not
    // happen and the test would prove nothing.
    const ids = Array.from({ length: 501 }, (_, index) => shop.addPartner(`诊所${index}`))
    // The setup of the page returns its render function. Calling that gives the node whose props
    // hold the definition, so the shared component can be opened directly with them.
    const { props } = (openingDebts as unknown as { setup(): () => VNode }).setup()()
    const { fetch } = globalThis
    let isChanged = false
    globalThis.fetch = (url, ...rest) => {
      // The change comes after the first page was read and before the second is. The flag keeps it
      // to one change, even if the second page is requested again.
      if (String(url).includes('pageNo=2') && !isChanged) {
        isChanged = true
        if (change === 'added') shop.addPartner('新诊所')
        else partners.remove({ id: ids.at(-1) })
      }
      return fetch(url, ...rest)
    }
    const { table } = await open<{ table(): Promise<string[][]> }>(
      '/pages/opening/qichuyingshouyingfu',
      {},
      OpeningFigures,
      props!,
    )
    // The first row holds the headings.
    const [, ...rows] = await table()
    // Read after the export, so the added partner is expected and the deleted one is not. Sorting
    // makes the order irrelevant, but a name that is missing or doubled still fails.
    const names = partners.find().map(({ companyName }) => companyName)
    expect(rows.map(([name]) => name).sort()).toEqual(names.sort())
  },
)

/**
 * The members of the opened component that the tests use.
 */
interface Figures {
  listData: { value: MasterRecord[] }
  enter(record: MasterRecord, key: string, text: string): void
  save(): Promise<void>
  getList(): Promise<void>
}

/**
 * Opens the shared component with the definition of the given page. That definition decides which
 * figures are edited; the path is the same for debts and balances.
 */
function openFigures(page: object) {
  const { props } = (page as { setup(): () => VNode }).setup()()
  const { definition } = props as { definition: OpeningDefinition }
  return open<Figures>('/pages/opening/qichuyingshouyingfu', {}, OpeningFigures, { definition })
}

test('opening debts are saved without those that somebody else has entered since', async () => {
  const [first, second] = ['甲厂', '乙店'].map((name) => shop.addPartner(name, { beginReceivable: 0, beginPayable: 0 }))
  const { listData, enter, save, getList } = await openFigures(openingDebts)
  await getList()
  // Looks the row up at each call, so that no row from before a reload is used.
  const row = (id: string) => listData.value.find((record) => record.id === id)!
  const debts = (id: string) => [partners.get(id)!.beginReceivable ?? 0, partners.get(id)!.beginPayable ?? 0]

  // The page was loaded with 0 for both debts. The colleague enters the payable and the user the
  // receivable, so neither figure may displace the other.
  await shop.ask(debtsPath, [{ id: first, beginPayable: 80 }])
  enter(row(first), 'beginReceivable', '100')
  await save()
  expect(debts(first)).toEqual([100, 80])

  // The page sends the first partner again, together with the second.
  await shop.ask(debtsPath, [{ id: first, beginReceivable: 150 }])
  // The page last saved 100 for the first partner, but 150 is stored now. As the user has not
  // typed that figure again, 150 must stay.
  enter(row(second), 'beginPayable', '7')
  await save()
  expect([debts(first), debts(second)]).toEqual([
    [150, 80],
    [0, 7],
  ])

  // Both type the same figure.
  await shop.ask(debtsPath, [{ id: second, beginPayable: 70 }])
  // The page knows 7 and 70 is stored, so the 8 must not be saved before the user has heard of the
  // 70.
  enter(row(second), 'beginPayable', '8')
  await save()
  expect([messages.at(-1), debts(second)]).toEqual([expect.stringContaining('“乙店”已改为70'), [0, 70]])
  // He has been told of this figure, but not of those that he types from now on.
  enter(row(second), 'beginPayable', '9')
  await shop.ask(debtsPath, [{ id: first, beginPayable: 90 }])
  enter(row(first), 'beginPayable', '6')
  await save()
  // The pattern is anchored at both ends of the notice: it tells of “甲厂” alone, as the change of
  // “乙店” was reported by the previous save.
  expect([messages.at(-1), debts(first)]).toEqual([expect.stringMatching(/^您打开后，“甲厂”已改为90。/), [150, 90]])
  // Nothing has changed since the message, so the same save now stores both typed figures, 6 and
  // 9.
  await save()
  expect([debts(first), debts(second)]).toEqual([
    [150, 6],
    [0, 9],
  ])
})

// Both pages share one component, but their records are deleted by different requests.
test.each([
  { page: openingDebts, figure: 'beginReceivable', records: partners, path: 'DELETE /hmxCompany/hmxCompany/delete' },
  { page: openingBalances, figure: 'initialBalance', records: moneyAccounts, path: 'GET /hmxBank/hmxBank/delete' },
])('$figure can be saved after somebody else has deleted a record, also what is typed meanwhile', async (given) => {
  const { page, figure, records, path } = given
  // Each record gets the name field of partners and that of accounts, so the same lines serve both
  // collections.
  const [first, deleted, unsaved] = ['宏达', '宏达2', '宏达3'].map(
    (name) => records.add({ companyName: name, bankName: name, status: '0' }).id,
  )
  const { listData, enter, save, getList } = await openFigures(page)
  await getList()
  const row = (id: string) => listData.value.find((record) => record.id === id)!
  const type = (id: string, text: string) => enter(row(id), figure, text)
  const stored = () => Reflect.get(records.get(first)!, figure)

  type(deleted, '5')
  await save()
  // When the records are deleted, the 5 of “宏达2” has been saved already, but the 6 of “宏达3” is
  // still only typed.
  type(unsaved, '6')
  type(first, '7')
  for (const id of [deleted, unsaved]) await shop.ask(path, { id })
  await save()
  // The message starts with “宏达3”, whose typed figure is lost. The 7 for the first record is held
  // back too, until the next save.
  expect([messages.at(-1), stored()]).toEqual([expect.stringMatching(/^您打开后，“宏达3”已被删除/), undefined])
  // Not awaited yet, so the 8 is typed while the 7 is on its way. The running save must store 7
  // and still leave the 8 to be saved by the next one.
  const saving = save()
  type(first, '8')
  await saving
  expect(stored()).toBe(7)
  await save()
  expect(stored()).toBe(8)
})

test('an open editor of a partner does not overwrite opening debts that were entered since', async () => {
  const id = shop.addPartner('甲厂')
  // Read before the debts are entered. Sending this copy back with a new address could otherwise
  // put the old debts in place of the 100.
  const read = await shop.ask('GET /hmxCompany/hmxCompany/queryById', { id })
  await shop.ask(debtsPath, [{ id, beginReceivable: 100 }])
  await expect(shop.ask('PUT /hmxCompany/hmxCompany/edit', { ...read, address: '文三路' })).rejects.toThrow(
    '已被他人修改',
  )
})

test('the opening stock of a warehouse does not lose goods that somebody else has added since', async () => {
  const lineOf = (goodsId: string) => ({ goodsId, number: 2, costPrice: 5 })
  // Each line has quantity 2 and cost 5, so any other figure in the store comes from a page.
  const save = (action: string, ids: string[], more = {}) =>
    shop.ask(`POST /openAccount/${action}`, {
      hmxStorehouseId: '1',
      hmxInitialInventoryInfoList: ids.map(lineOf),
      ...more,
    })
  const { id: billId } = await save('enterOpeningInventory', goods.slice(0, 1))
  interface Page {
    bill: { value: OpeningBill }
    onSubmit(): Promise<void>
  }
  const openPage = () => open<Page>('/pages/opening/qichukucun', { billId }, OpeningStock)
  const stored = () => openingLines.find().map(({ goodsId, costPrice }) => [goodsId, costPrice])
  // Changes the first line only, which belongs to the first goods.
  const changeCost = async ({ bill, onSubmit }: Page, cost: number) => {
    enterCost(bill.value.lines[0], cost)
    await onSubmit()
    await settled()
  }

  // This page knows one line, while the colleague then saves three. Storing its lines as they are
  // would delete the other two goods, so the cost of 6 is not stored and all three keep 5.
  const outdated = await openPage()
  await save('editOpeningInventory', goods, { id: billId })
  await changeCost(outdated, 6)
  expect(messages.at(-1)).toContain('他人的修改已加入')
  expect(stored()).toEqual(goods.map((one) => [one, 5]))

  // The page can go on after its own save, and after one whose reply it did not get.
  const page = await openPage()
  // Kept until the page has saved twice, so that it is outdated when it is sent below.
  const shown = await shop.ask('GET /hmxGoods/hmxGoods/queryById', { id: goods[0] })
  await changeCost(page, 7)
  await changeCost(page, 8)
  expect(stored()[0]).toEqual([goods[0], 8])

  // The page of a goods changes the same lines.
  await expect(shop.ask('PUT /hmxGoods/hmxGoods/appEdit', shown)).rejects.toThrow('已被他人修改')
  const record = await shop.ask('GET /hmxGoods/hmxGoods/queryById', { id: goods[1] })
  const edit = (changes: object) => shop.ask('PUT /hmxGoods/hmxGoods/appEdit', { ...record, ...changes })
  const [row] = record.initialInventoryInfos
  // A new remark leaves the opening lines alone, so the open page can still save its 9.
  await edit({ goodsRemark: '靠墙' })
  await changeCost(page, 9)
  expect(stored()[0]).toEqual([goods[0], 9])
  // The record was read before the remark was saved, so it is sent without its revision. This edit
  // does change a line of the bill, and the cost of 10 that follows is therefore held back: the
  // first line stays at 2 and 9.
  await edit({ revision: undefined, initialInventoryInfos: [{ ...row, number: 3, stockPrice: '' }] })
  await changeCost(page, 10)
  expect(openingLines.find().map(({ number, costPrice }) => [number, costPrice])[0]).toEqual([2, 9])
})

test.each(['changed', 'created'])(
  'what the user has typed into opening stock can still be saved after somebody else has %s the bill',
  async (change) => {
    const save = (action: string, numbers: number[], more = {}) =>
      shop.ask(`POST /openAccount/${action}`, {
        hmxStorehouseId: '1',
        hmxInitialInventoryInfoList: numbers.map((number, index) => ({ goodsId: goods[index], number, costPrice: 5 })),
        ...more,
      })
    // In the second case there is no bill yet. The page opens without an id, and the colleague
    // creates the bill for the same warehouse.
    const { id: billId } = change === 'changed' ? await save('enterOpeningInventory', [1]) : {}
    const { bill, onSubmit } = await open<{ bill: { value: OpeningBill }; onSubmit(): Promise<void> }>(
      '/pages/opening/qichukucun',
      { billId },
      OpeningStock,
    )
    // The figures agree with each other: 4 at a cost of 5 make 20.
    const figures = { number: 4, scale: 1, zsNumber: 4, costPrice: 5, stockPrice: 20, unit: '1个', unitId: '1' }
    const typed = { goodsId: goods[1], goodsName: '木螺丝', attributeOrderInfoRequest: [], serialNumberList: [] }
    Object.assign(bill.value, { hmxStorehouseId: '1', remark: '二楼' })
    bill.value.lines.push({ ...typed, ...figures } as unknown as OpeningBill['lines'][0])
    // The colleague enters 9 for the second goods, for which the user has typed 4.
    await save(billId ? 'editOpeningInventory' : 'enterOpeningInventory', [2, 9, 3], { id: billId })

    const stored = () => Object.fromEntries(openingLines.find().map(({ goodsId, number }) => [goodsId, number]))
    await onSubmit()
    await settled()
    expect(messages.at(-1)).toContain('他人的修改已加入')
    // The first submit only brings the other lines into the page; nothing of the user's is stored
    // yet.
    expect(Object.values(stored())).toEqual([2, 9, 3])
    await onSubmit()
    // The typed 4 replaces the 9, while the first and third goods keep the colleague's figures.
    expect(stored()).toEqual({ [goods[0]]: 2, [goods[1]]: 4, [goods[2]]: 3 })
    // Three lines, not four: the typed line took the place of the colleague's line for the same
    // goods. The typed remark has survived as well.
    expect([openingLines.find().length, bill.value.remark]).toEqual([3, '二楼'])
  },
)

// The first case renames the basic unit, the second changes how many basic units a larger one
// holds.
test.each([
  { unitId: '1', corrected: { unit: '盒' }, refusal: '基本单位已由“1个”改为“盒”' },
  { unitId: '12', corrected: { scale: 10 }, refusal: '“12个”的换算比例已更改' },
])('opening stock is refused if its unit was corrected since it was typed: $refusal', async (given) => {
  const { unitId, corrected, refusal } = given
  const { bill, onSubmit } = await open<{ bill: { value: OpeningBill }; onSubmit(): Promise<void> }>(
    '/pages/opening/qichukucun',
    {},
    OpeningStock,
  )
  const { id, goodsName, goodsManyNorms } = goodsRecords.get(goods[0]) as StoredGoods
  const { unit, scale } = goodsManyNorms.find((row) => row.id === unitId)!
  bill.value.hmxStorehouseId = '1'
  const picked = { id, goodsName, goodsManyNorms, selectNumber: 25, unit, unit_id: unitId, unitScale: scale }
  bill.value.lines.push(openingLine({ ...picked, salePrice: 20, isPriceTyped: true } as GoodsLine))
  // Works from the units as they were read before the correction, so a call without changes
  // restores them.
  const change = (changes: object) =>
    goodsRecords.change(id, {
      goodsManyNorms: goodsManyNorms.map((row) => (row.id === unitId ? { ...row, ...changes } : row)),
    })
  change(corrected)
  await onSubmit()
  expect([messages.at(-1), openingLines.find()]).toEqual([expect.stringContaining(refusal), []])
  change({})
  await onSubmit()
  // The typed line was kept through the refusal: 25 at a price of 20 make 500.
  expect(openingLines.find()).toMatchObject([{ number: 25, unit, stockPrice: 500 }])
})

test('the page of a goods does not delete opening stock in warehouses that its user may use only since', async () => {
  shop.setParameter('enable_storehouse_permission_area', '1')
  for (const hmxStorehouseId of ['1', '2'])
    await shop.ask('POST /openAccount/enterOpeningInventory', {
      hmxStorehouseId,
      hmxInitialInventoryInfoList: [{ goodsId: goods[0], number: 5, costPrice: 2 }],
    })
  // Hired after both warehouses have their stock. With the parameter on, this user sees only the
  // first of them.
  const clerk = shop.hire(allPermissions, { storehouseIds: ['1'] })
  await enter(clerk.user)
  interface Page {
    goods: { value: EditedGoods }
    load(): Promise<void>
    form: { save(): Promise<unknown> }
  }
  // Saves a new quantity for the first opening line. What `meanwhile` does falls between loading
  // the page and saving it.
  const edit = async (number: number, meanwhile = () => {}) => {
    const {
      goods: shown,
      load,
      form,
    } = await open<Page>('/pages/goods_info/goods_add', { goodsId: goods[0] }, GoodsEditor)
    await load()
    meanwhile()
    Object.assign(shown.value.initialInventoryInfos[0], { number, stockPrice: '' })
    await form.save()
    await settled()
    return openingLines.find().map((line) => line.number)
  }

  // The line of the second warehouse is not on the clerk's page, and its absence must not count as
  // a deletion.
  expect(await edit(6)).toEqual([6, 5])
  const allowAll = () => void roles.change(clerk.member.userRoleId, { storehouseIds: undefined })
  // By the time of the save the clerk may use both warehouses, but the page was loaded with one.
  // The missing line would now look deleted, so the save is refused until the page is opened
  // again.
  expect(await edit(7, allowAll)).toEqual([6, 5])
  expect(messages.at(-1)).toContain('重新打开')
  expect(await edit(7)).toEqual([7, 5])
})

test('who enters opening data gets to the home page after a colleague has opened the account book', async () => {
  await open('/pages/login/billProcess', {}, OpeningSteps)
  // Leaves the opening steps for the stock list and returns, then tells which page is on top.
  const comeBack = async () => {
    navigateTo('/pages/opening/openingStockList')
    await settled()
    navigateBack()
    await settled()
    return topPage.value?.path
  }
  expect(await comeBack()).toBe('pages/login/billProcess')
  changeBookState({ opened: true })
  expect(await comeBack()).toBe('pages/home/home')
})

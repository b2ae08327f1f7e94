/*
 * Runs pages and components of the phone in one process with the server and checks what they show,
 * store or send while the line is bad. Requests of the phone pass through a replacement for fetch,
 * which delays replies and can refuse, lose, slow down or hold back those whose path has a given
 * ending. A test usually prepares records through the shop, opens a page, sets one of these
 * endings, acts, clears it and acts again. Many calls are left without await on purpose, because
 * the moment before the reply is what is being tested. The endings are shared by the whole module
 * and are reset before each test.
 */
import { collection } from '@/features/settlement/partners'
import PartnerSettlement from '@/features/settlement/PartnerSettlement.vue'
import WriteOffs from '@/features/settlement/WriteOffs.vue'
import type { OpeningBill } from '@/features/opening/stock'
import type { Rights } from '@/features/permissions/useRights'
import type { SettlementBill } from '@/features/settlement/definition'
import MoreAccountPay from '@/pages/purchaseBills/public/moreAccountPay.vue'
import type { Column } from '@/common/columns/column'
import CostPriceInput from '@/pages/common/CostPriceInput.vue'
import PrintSet from '@/pages/printSet/printSet.vue'
import SystemConfig from '@/pages/system_config/system_config.vue'
import type { Entry } from '@/features/settings/ParameterRow.vue'
import OpeningStock from '@/pages/opening/qichukucun.vue'
import BillLogistics from '@/features/trade/BillLogistics.vue'
import { noLogistics } from '@/features/trade/requestParts'
import TradePage from '@/features/trade/TradeBill.vue'
import { definition as receipt } from '@/pages/purchaseBills/purchaseWarehousing/purchaseWarehousing'
import { definition as delivery } from '@/pages/salesBills/salesDelivery/salesDelivery'
import BookEdit from '@/pages/account_manage/account_manage_edit.vue'
import FormFrame from '@/features/record/FormFrame.vue'
import { partners } from '@/features/record/partners'
import RecordDialog from '@/features/record/RecordDialog.vue'
import RecordEditor from '@/features/record/RecordEditor.vue'
import type { RecordForm } from '@/features/record/useRecordForm'
import RoleRights from '@/pages/power_sets/power_sets.vue'
import Home from '@/pages/home/home.vue'
import Login from '@/pages/login/login.vue'
import GoodsEdit from '@/pages/productionManage/goodsEdit/goodsEdit.vue'
import TemplateAdd from '@/pages/productionManage/productionTemplate/productionTemplateAdd.vue'
import FinishedGoods from '@/pages/productionManage/finishedProductWarehousing/finishedProductWarehousing.vue'
import Picking from '@/pages/productionManage/productionPicking/productionPicking.vue'
import type { ProductionEditor } from '@/features/production/editor'
import { useBill, type BillEditor } from '@/features/bill/editor'
import { useBillGoods } from '@/features/lines/billGoods'
import type { GoodsEntry } from '@/features/lines/entry'
import type { Count } from '@/features/stock/count'
import StockCount from '@/pages/stockManage/stockBill/billInventoryOrder.vue'
import GoodsAdjust from '@/pages/goods_info/goods_adjust.vue'
import Disassembly from '@/pages/stockManage/stockBill/billDisassemble.vue'
import Transfer from '@/pages/stockManage/stockBill/billTransferOrder.vue'
import LossOrOverflow from '@/features/stock/LossOrOverflowBill.vue'
import { overflow } from '@/features/stock/lossAndOverflow'
import ReplenishmentDetails from '@/pages/smartReplenish/smartDetail.vue'
import { loadParameters, switchAccountBook } from '@/common/utils/accountBooks'
import { putAction, type Data } from '@/common/http/interface'
import { setAccountBookId, type AccountBook } from '@/common/utils/session'
import { answer, emitToTop } from '@/platform/events'
import { navigateBack, navigateTo, openPages, topPage } from '@/platform/stack'
import { storage } from '@/platform/storage'
import { loading, mayLeave, toast } from '@/platform/dialogs'
import { delays } from '@/platform/timing'
import { messages, open, run, settled, signIn } from '@/testing/phone'
import { billTypes, commandCodes } from '@rules/bill/numbers'
import { billStatus, type TradeBill } from '@rules/bill/types'
import { beforeEach, expect, test, vi } from 'vitest'
import type { Component, Ref } from 'vue'
import { changeBookState, createBook, parameter, roles } from './access/books'
import { sql } from './core/database'
import { hashPassword, startSession, users } from './access/users'
import { createApp } from './app'
import { toUnits } from './ledger/units'
import { partners as partnerRecords } from './records/partners'
import { bill, createBusiness, line } from './testing'

/** A user goes on before a slow line has replied: what he chooses and types stays, and nothing of others is left. */

const app = createApp('')
/**
 * Assigned in beforeEach, so the tables of test.each may use it only inside functions that run
 * later, not while the module is being loaded.
 */
let shop: ReturnType<typeof createBusiness>
/** The end of the path whose requests are refused. */
let broken = ''
/** The end of the path whose replies are lost. */
let lost = ''
/** The end of the path whose requests the phone gives up, although the network still delivers them later. */
let delayed = ''
/**
 * Requests held back by the delayed ending, oldest first. Calling an entry hands the request to
 * the server, which is how a test lets it arrive after newer ones.
 */
let onTheirWay: (() => unknown)[] = []
/** The end of the path whose replies take longer than others. */
let slow = ''

// Each test begins with no fault set, nothing held back, a new business and a signed-in user. The
// sign-in comes last because it needs the business, its user and the replacement for fetch.
beforeEach(async () => {
  // Several tests end with an ending still set, and a failing one may stop anywhere, so these
  // values must not reach the next test.
  broken = lost = delayed = slow = ''
  onTheirWay = []
  shop = createBusiness()
  // Stands in for fetch. The order matters: a held request returns before the server sees it,
  // whereas a refused or lost one has already been handled by the server when its reply is
  // replaced or dropped.
  const send = async (url: unknown, init?: RequestInit) => {
    // The base lets a relative address be parsed; new URL would throw without it. Only the path is
    // compared later, so a query string does not disturb the endings.
    const { pathname } = new URL(String(url), 'http://phone')
    // The check that an ending is set comes first, since endsWith accepts any path for an empty
    // one. The path is put into lower case here, unlike below, so a delayed ending must be written
    // in lower case.
    if (delayed && pathname.toLowerCase().endsWith(delayed)) {
      // The request is kept as a function and not started. The phone sees the same kind of error
      // as for a broken connection and cannot tell whether the server will still get it.
      onTheirWay.push(() => app.request(String(url), init))
      throw new TypeError('Failed to fetch')
    }
    // The server does its work before a fault is applied. After a lost reply its data may
    // therefore have changed although the phone was told of a failure, which is what the tests
    // that set something back rely on.
    const reply = await app.request(String(url), init)
    // Even an ordinary reply takes 20 ms, so code that follows a call without await runs before
    // the reply. A slow one takes 80 ms, so a request that starts later can overtake it.
    await new Promise((resolve) => setTimeout(resolve, slow && pathname.endsWith(slow) ? 80 : 20))
    if (lost && pathname.endsWith(lost)) throw new TypeError('Failed to fetch')
    // A refusal is a readable reply with success set to false, sent with the default HTTP status
    // 200. It tests another path than a lost reply, where the call itself rejects.
    const isBroken = broken && pathname.endsWith(broken)
    return isBroken ? Response.json({ success: false, code: 500, message: '系统繁忙' }) : reply
  }
  // The session is started directly on the server, so a test need not go through the sign-in page
  // unless that page is its subject.
  await signIn(shop.call.user, startSession(shop.call.user.id), shop.id, send as typeof fetch)
})

// The frame shares the form of the editor, and its leave is called after startAnew, in the order
// of a user who is quicker than the page. Nothing may ask a question, and the new record must be
// empty.
test('the next record can be begun while the page still says that the last one was saved', async () => {
  const path = 'pages/wanglai_company/wanglai_company_info_add'
  type Page = { record: Ref<object>; form: RecordForm; startAnew(): Promise<void> }
  const { record, form, startAnew } = await open<Page>(`/${path}`, {}, RecordEditor, { kind: partners })
  Object.assign(record.value, { companyName: '五金店', beginReceivable: 100 })
  await form.confirmSave()
  const { leave } = await run<{ leave(): void }>(FormFrame, { form })
  await startAnew()
  // Without a question, whose answer could store the same record again.
  expect(messages).toEqual([])
  // The name of the first record must be gone; otherwise saving again could store the same partner
  // twice.
  expect(record.value).not.toHaveProperty('companyName')
  // Leaving belongs to the record that is already saved. If it still took effect, it would close
  // the page on which the next one has been begun.
  leave()
  expect(topPage.value?.path).toBe(path)
})

// The page is opened twice with the same payment of 15, first with the list of accounts refused
// and then with it available, so the accounts are the only difference.
test('a payment cannot be split before the accounts are there', async () => {
  const split = () =>
    open<{ actions: Ref<object[]>; total: Ref<number> }>(
      '/pages/purchaseBills/public/moreAccountPay',
      { params: [{ bankId: '1', bankName: '一仓现金', price: 15 }] },
      MoreAccountPay,
    )
  broken = 'listNoPage'
  const early = await split()
  // The 15 from the parameters must not be counted yet: the total is 0 and the single action is
  // disabled. With the accounts there, the same parameters give 15 and an enabled action.
  expect([early.total.value, early.actions.value]).toMatchObject([0, [{ disabled: true }]])
  broken = ''
  const later = await split()
  expect([later.total.value, later.actions.value]).toMatchObject([15, [{ disabled: false }]])
})

// The freight of 45 is entered while no account is known. It must be kept and put on an account as
// soon as a repeated request brings the list.
test('freight that is typed before the accounts are there is paid from the default one', async () => {
  // The repeated request has to come soon, because vi.waitFor gives up after one second unless
  // told otherwise.
  delays.askAgain = 1
  lost = '/hmxBank/listNoPage'
  const { editor, setFreight } = await open<{ editor: BillEditor<TradeBill>; setFreight(price: number): void }>(
    '/pages/salesBills/salesDelivery/salesDelivery',
    {},
    TradePage,
    { definition: delivery },
    [BillLogistics, { carried: '物流代收' }],
  )
  // The bill needs a logistics part before the freight is set, since the price is kept in it.
  editor.bill.value.logistics = noLogistics()
  setFreight(45)
  lost = ''
  // The reply is no longer lost, but nothing here asks for the accounts again. The page has to do
  // so by itself and then enter the 45 that was typed before.
  await vi.waitFor(() => expect(editor.bill.value.logistics!.accounts).toMatchObject([{ price: 45 }]))
  expect(editor.bill.value.logistics!.expressPayStatus).toBe(true)
})

test('a settlement never lists the open bills of another partner', async () => {
  const service = shop.addGoods('安装', { goodsNatureId: '2' })
  const partners = ['甲', '乙'].map((name) => shop.addPartner(name))
  // Each partner gets one audited delivery, so each has exactly one open bill. The single line
  // that is expected below would otherwise prove nothing.
  for (const partner of partners)
    shop.command(shop.save(billTypes.delivery, bill(partner, [line(service, 1, 30)])).id, commandCodes.audit)
  const { bill: shown, partyChange } = await open<{ bill: Ref<SettlementBill>; partyChange(): void }>(
    '/pages/paymentBills/billCollectionSettlement',
    {},
    PartnerSettlement,
    { definition: collection },
  )
  // Assigning the partner does not replace the call of partyChange: the test does both steps, the
  // id first, because the handler has to find the new partner in the bill.
  const choose = (partner: string) => {
    shown.value.hmxCompanyId = partner
    partyChange()
  }
  choose(partners[0])
  await settled()
  expect(shown.value.lines).toHaveLength(1)
  // With the answer for the second partner refused, no new list can cover up the old one. Bills of
  // the first partner that were not removed at the change would still be there at the end.
  broken = 'querySettlementOrderInfo'
  // There is no await before the next check, so it sees the moment between the choice and the
  // reply. The old lines must already be gone and the mask must be up.
  choose(partners[1])
  // Amounts that are typed now would be lost when the bills come.
  expect([loading.value, shown.value.lines]).toEqual(['加载中...', []])
  await settled()
  expect(shown.value.lines).toEqual([])
})

// The partner has no bills at all, so both readings end with an empty list. Only the text can tell
// the user whether that is a fact or a failed request.
test('a settlement whose open bills could not be read does not say that there are none', async () => {
  const partner = shop.addPartner('甲')
  type Page = { bill: Ref<SettlementBill>; openBills: { getSettlementOrders(): Promise<void> }; empty: Ref<string> }
  const path = '/pages/paymentBills/billCollectionSettlement'
  // The write-offs are mounted inside the settlement page, so that both work on the same bill and
  // the text for the empty list can be read from there.
  const inside: [Component, object] = [WriteOffs, { tools: true }]
  const page = await open<Page>(path, {}, PartnerSettlement, { definition: collection }, inside)
  Object.assign(page.bill.value, { hmxCompanyId: partner, settlementTypeId: '1' })
  const read = async () => {
    // A lost reply may make the call reject. That is ignored here, since the text shown afterwards
    // is what counts.
    await page.openBills.getSettlementOrders().catch(() => undefined)
    return page.empty.value
  }
  lost = 'querySettlementOrderInfo'
  expect(await read()).toContain('没有加载出来')
  lost = ''
  expect(await read()).toContain('没有未结清的单据')
})

test('the rights of the first role do not replace those of a role that was chosen meanwhile', async () => {
  // Not awaited, so that the mask can be checked while the page is still reading. If it were
  // missing, a role chosen now could be overwritten by the late rights of the first one.
  const opening = open('/pages/power_sets/power_sets', {}, RoleRights)
  // Under the mask, no role can be chosen yet.
  expect(loading.value).toBe('加载中...')
  await opening
  expect(loading.value).toBe('')
})

// The save is started without await and the mask is checked at once. It has to be up before the
// first reply, or a cost typed meanwhile would be neither sent nor kept reliably.
test('a cost cannot be changed any more while it is being saved', async () => {
  const goodsId = shop.addGoods('螺丝')
  const params = { list: [{ goodsId, unitScale: 1, hmxStorehouseId: '1' }] }
  const { lines, save } = await open<{ lines: Ref<{ costPrice: number }[]>; save(): Promise<void> }>(
    '/pages/common/CostPriceInput',
    params,
    CostPriceInput,
  )
  lines.value[0].costPrice = 5
  const saving = save()
  expect(loading.value).toBe('加载中...')
  await saving
})

test('a receipt template cannot be changed any more while it is being saved', async () => {
  const params = { name: '销售出库单' }
  const { saveTemplate } = await open<{ saveTemplate(): Promise<void> }>('/pages/printSet/printSet', params, PrintSet)
  // Saving must raise the mask before it waits for anything. The last check makes sure that the
  // mask also goes away again and that the save has really succeeded.
  const saving = saveTemplate()
  expect(loading.value).toBe('加载中...')
  await saving
  expect([loading.value, messages.at(-1)]).toEqual(['', '添加成功！'])
})

test('an opening stock is neither typed nor saved while scanned goods are on their way', async () => {
  const barCode = '6901234567892'
  const goodsManyNorms = [{ id: '1', unit: '个', scale: 1, barCode }]
  const goodsId = shop.addGoods('螺丝', { barCodes: ` ${barCode} `, goodsWarnings: [], goodsManyNorms })
  const { bill } = await open<{ bill: Ref<OpeningBill> }>('/pages/opening/qichukucun', {}, OpeningStock)
  bill.value.hmxStorehouseId = '1'
  // The scan is only announced, not awaited. The mask must go up in the same step, because a save
  // that starts before the goods are found would store the stock without them.
  emitToTop('scanCodeByPda', { code: barCode })
  expect(loading.value).toBe('加载中...')
  await settled()
  expect([loading.value, bill.value.lines]).toMatchObject(['', [{ goodsId, number: 1 }]])
})

// Each row names a page, the request whose reply is lost and the component to open. Besides the
// search by bar code, the third row loses another request that a scanned line of a delivery
// depends on.
test.each<[place: string, unread: string, component: Component, props?: object]>([
  ['pages/stockManage/stockBill/billInventoryOrder', 'queryByBarCode', StockCount],
  ['pages/salesBills/salesDelivery/salesDelivery', 'queryByBarCode', TradePage, { definition: delivery }],
  ['pages/salesBills/salesDelivery/salesDelivery', 'getAppPriorityConfValById', TradePage, { definition: delivery }],
  ['pages/opening/qichukucun', 'queryByBarCode', OpeningStock],
])('%s: scanned goods that are missing because %s got no reply are named', async (path, unread, component, props) => {
  shop.setParameter('enable_price_tracking', '1')
  const barCodes = ['6901234567892', '6909876543210']
  for (const barCode of barCodes) {
    const goodsManyNorms = [{ id: '1', unit: '个', scale: 1, barCode }]
    shop.addGoods(barCode, { barCodes: ` ${barCode} `, goodsWarnings: [], goodsManyNorms })
  }
  // The opening stock hands out its bill itself. For the other pages, a small component inside the
  // page calls useBill, which gives the test the bill that the page works on.
  const inner: [Component, object] | undefined =
    component === OpeningStock ? undefined : [{ setup: () => useBill() }, {}]
  const { bill } = await open<{ bill: Ref<TradeBill> }>(`/${path}`, {}, component, props, inner)
  const parties = { hmxStorehouseId: '1', hmxOutStorehouseId: '1', hmxCompanyId: shop.addPartner('五金店') }
  Object.assign(bill.value, parties)
  await settled()
  // Set only after the page has settled, so that the loss hits the scans and not the requests with
  // which the page was opened.
  lost = unread
  // The list is emptied in place, because it is imported and cannot be replaced. What is found in
  // it below then comes from the scans alone.
  messages.length = 0
  for (const code of barCodes) emitToTop('scanCodeByPda', { code })
  await settled()
  // Two codes are scanned in a row, and each must be named. A message that replaced the one
  // before, or named just the last code, would leave the user unaware of a missing article.
  for (const code of barCodes) expect(messages.join()).toContain(code)
  expect(bill.value.lines).toEqual([])
})

// Both goods are scanned once and saved, then the next save gets no answer. It is repeated with
// one scan right before it and one during it, and no reply may undo either of them.
test('goods that are scanned while an unanswered save is repeated are not replaced by the reply to it', async () => {
  const barCodes = ['6901234567892', '6909876543210']
  for (const barCode of barCodes) {
    const goodsManyNorms = [{ id: '1', unit: '个', scale: 1, barCode }]
    shop.addGoods(barCode, { barCodes: ` ${barCode} `, goodsWarnings: [], goodsManyNorms })
  }
  const path = '/pages/purchaseBills/purchaseWarehousing/purchaseWarehousing'
  const inside: [Component, object] = [{ setup: () => useBill() }, {}]
  const { bill, confirmSave } = await open<BillEditor<TradeBill>>(path, {}, TradePage, { definition: receipt }, inside)
  Object.assign(bill.value, { hmxStorehouseId: '1', hmxCompanyId: shop.addPartner('渔船') })
  const scan = (code: string) => emitToTop('scanCodeByPda', { code })
  barCodes.forEach(scan)
  await confirmSave()
  bill.value.remark = '码头'
  // The stored bill cannot be read back either, so after the failed save the phone has no way to
  // learn what the server holds.
  lost = 'getBuyOrderById'
  delayed = 'edit'
  await expect(confirmSave()).rejects.toThrow()
  delayed = ''
  // The repeated save now takes 80 ms and a lookup of goods 20 ms, so the second scan can be in
  // the bill before the reply to the save arrives.
  slow = 'edit'
  scan(barCodes[1])
  const saving = confirmSave()
  scan(barCodes[0])
  await saving
  await settled()
  // Each article was scanned once before the first save and once around the repeated one, 1 + 1 =
  // 2. If the reply replaced the lines, the last scan would be lost and a 1 would appear.
  expect(bill.value.lines.map(({ number }) => number)).toEqual([2, 2])
})

test('goods that are scanned into a count before its default warehouse has arrived are counted there', async () => {
  const barCode = '6901234567892'
  const goodsManyNorms = [{ id: '1', unit: '个', scale: 1, barCode }]
  const goodsId = shop.addGoods('螺丝', { barCodes: ` ${barCode} `, goodsWarnings: [], goodsManyNorms })
  // Without this reply the count opens with no warehouse. The scan below therefore comes at a time
  // when it is not known where the goods are to be counted.
  lost = 'queryListByPole'
  const path = '/pages/stockManage/stockBill/billInventoryOrder'
  const { editor } = await open<{ editor: BillEditor<Count> }>(path, {}, StockCount)
  emitToTop('scanCodeByPda', { code: barCode })
  lost = ''
  // The page must ask again on its own after the loss. The limit is raised to three seconds
  // because expect.poll otherwise stops after one.
  await expect.poll(() => editor.bill.value.hmxStorehouseId, { timeout: 3000 }).toBe('1')
  await settled()
  expect(editor.bill.value.lines).toMatchObject([{ goodsId, hmxStorehouseId: '1', number: 1 }])
})

// The page is opened three times: 甲 is stored, then 乙 is entered while the stored columns cannot
// be read, and the last visit must still find 甲.
test('columns that are arranged before the stored ones are known do not replace them', async () => {
  const show = () =>
    open<{ columns: Ref<Column[]>; keepLayout(answer: { list: Column[] }): Promise<void> }>(
      '/pages/smartReplenish/smartDetail',
      {},
      ReplenishmentDetails,
    )
  const arrange = ({ columns, keepLayout }: Awaited<ReturnType<typeof show>>, zidingyiName: string) =>
    keepLayout({ list: columns.value.map((column) => ({ ...column, zidingyiName })) })
  await arrange(await show(), '甲')
  broken = 'getByApiAndAccountBookId'
  // The page shows columns here without knowing the stored ones. Storing them would overwrite an
  // arrangement that the user has not seen.
  await arrange(await show(), '乙')
  broken = ''
  expect((await show()).columns.value[0].zidingyiName).toBe('甲')
})

test('goods that are on their way to a picking are there before its lines are edited together', async () => {
  const barCodes = ['6901234567892', '6909876543210']
  const [nails, screws] = barCodes.map((barCode) => {
    const goodsManyNorms = [{ id: '1', unit: '个', scale: 1, barCode }]
    return shop.addGoods(barCode, { barCodes: ` ${barCode} `, goodsWarnings: [], goodsManyNorms })
  })
  // No receipt is booked for these goods, so a picking takes them from a stock that does not
  // exist. The parameter keeps that from getting in the way.
  shop.setParameter('allow_negative_inventory', '1')
  const chair = shop.addGoods('椅子')
  // One chair takes 4 screws. The last part of the test needs this to have materials offered for a
  // finished product.
  await shop.ask('POST /hmxProductionTemplate/hmxProductionTemplate/add', {
    templateName: '椅子',
    goodsId: chair,
    goodsUnitId: '1',
    hmxProductionMaterialList: [{ goodsId: screws, goodsUnitId: '1', count: 4 }],
  })
  const { production, materials, offerMaterials } = await open<{
    production: ProductionEditor
    materials: GoodsEntry
    offerMaterials(products: object[]): Promise<void>
  }>('/pages/productionManage/productionPicking/productionPicking', {}, Picking)
  const { bill } = production.editor
  bill.value.hmxStorehouseId = '1'
  await materials.handlePDAGoods(barCodes[0])
  // Opens the joint editor for the goods that go out and saves it unchanged. The saved list
  // replaces nothing correctly unless it was complete when the editor opened.
  const editTogether = async () => {
    production.editGoods('out')
    await settled()
    const { save } = await run<{ save(): void }>(GoodsEdit)
    save()
    await settled()
  }
  // Deliberately not awaited: the editor is opened while the screws are still being looked up. If
  // it began with the nails alone, saving it could drop the screws.
  materials.handlePDAGoods(barCodes[1])
  await editTogether()
  expect(bill.value.lines).toMatchObject([{ goodsId: nails }, { goodsId: screws }])

  offerMaterials([{ goodsId: chair, goodsName: '椅子', number: 1 }])
  // Under the mask, the lines cannot be edited yet.
  expect(loading.value).toBe('加载中...')
  await settled()
  // The scanned screw and the 4 for one chair are added on the same line, 1 + 1 × 4 = 5; no second
  // line for the screws appears.
  expect(bill.value.lines).toMatchObject([{ goodsId: nails }, { goodsId: screws, number: 5 }])
})

test('after a switch with lost replies, nothing of the account book before is left', async () => {
  const { id } = createBook('分店', shop.call.user)
  // The page object itself is kept, since toContain compares objects by identity. A new page with
  // the same path would not be mistaken for it.
  const [before] = openPages.value
  const nameOnPapers = () => storage.get<AccountBook>('account_book')?.companyName
  expect(nameOnPapers()).toBe('测试商行')
  // The switch goes on although the data of the new account book is refused. The name must then be
  // missing, because the old one would be printed on papers of another business.
  broken = 'hmxAccountBook/queryById'
  await switchAccountBook(id)
  expect(nameOnPapers()).toBe(undefined)
  broken = ''
  await setAccountBookId(id)
  expect(nameOnPapers()).toBe('分店')

  // Here the switch itself fails. The pages of the account book before must be closed
  // nevertheless, as their contents belong to the other one.
  lost = 'getUserIsLeader'
  await expect(switchAccountBook(shop.id)).rejects.toThrow('无法连接服务器')
  expect(openPages.value).not.toContain(before)
})

/** Enters the user's name and password on the sign-in page. Returns the function that signs him in. */
async function enterUser({ id, phone: username }: { id: string; phone: string }, params = {}) {
  // Gives the user a known password and an account book on the server. It has to be done before
  // the returned function is called, which sends what is typed below.
  users.change(id, { password: await hashPassword('secret1'), accountBookId: shop.id })
  type Page = Record<'phone' | 'password' | 'agreed', Ref> & { goToJudgeIsHaveAccount(): Promise<void> }
  const { phone, password, agreed, goToJudgeIsHaveAccount } = await open<Page>('/pages/login/login', params, Login)
  Object.assign(phone, { value: username })
  Object.assign(password, { value: 'secret1' })
  Object.assign(agreed, { value: true })
  // Returned without being called, so that a test can set a fault after the typing and call it
  // twice for a second attempt.
  return goToJudgeIsHaveAccount
}

test('papers name the business after the sign-in, also before the home page has listed the account books', async () => {
  const enter = await enterUser(shop.call.user)
  await enter()
  // The home page is not run in this test, so the stored name can only come from the sign-in.
  expect(storage.get('account_book_info')).toMatchObject({ companyName: '测试商行' })
})

test('who signs in over the unsaved bill of another user never gets to it, even if replies are lost', async () => {
  // Puts a bill on the stack for the user who is signed in at first. The sign-in page is then
  // opened above it for somebody else.
  navigateTo('/pages/salesBills/salesDelivery/salesDelivery')
  const enter = await enterUser(shop.hire().user, { keepsWork: true })
  // The sign-in breaks off in the middle. Even then only the sign-in page may be left on the
  // stack, or going back would lead the second user to the bill.
  lost = 'getOpenAccountType'
  await expect(enter()).rejects.toThrow('无法连接服务器')
  expect(openPages.value.map(({ path }) => path)).toEqual(['pages/login/login'])
  lost = ''
  await enter()
  expect(openPages.value.map(({ path }) => path)).toEqual(['pages/home/home'])
})

test.each<[string, (bookId: string) => unknown]>([
  [
    'the user has switched to another account book',
    (accountBookId) => users.change(shop.call.user.id, { accountBookId }),
  ],
  ['somebody has taken the opening of the account book back', () => changeBookState({ opened: false })],
])('a bill that is being entered stays if %s on another phone', async (_, change) => {
  // The first row uses the id of the new account book and the second ignores it. Both change the
  // server directly, so the phone does not know of it yet.
  change(createBook('分店', shop.call.user).id)
  // The home page starts asking but is not awaited. The bill is opened before the reply arrives,
  // and what the home page then finds out must not close it.
  const showing = run(Home)
  navigateTo('/pages/salesBills/salesDelivery/salesDelivery')
  await showing
  expect(topPage.value?.path).toBe('pages/salesBills/salesDelivery/salesDelivery')
})

test('who has his bills audited as soon as they are saved cannot leave before that', async () => {
  const barCode = '6901234567892'
  const goodsManyNorms = [{ id: '1', unit: '个', scale: 1, barCode }]
  shop.addGoods('圆钉', { barCodes: ` ${barCode} `, goodsWarnings: [], goodsManyNorms })
  shop.setParameter('verify_order_after_document_saved', '1')
  // The parameter was changed on the server, so the phone has to read its parameters again before
  // it knows that a save is followed by an audit.
  await loadParameters()
  type Page = { stock: { editor: BillEditor; list: GoodsEntry } }
  const path = '/pages/stockManage/stockBill/billOverflowOrder'
  const { stock } = await open<Page>(path, {}, LossOrOverflow, { definition: overflow })
  const { bill, confirmSave } = stock.editor
  Object.assign(bill.value, { hmxStorehouseId: '1' })
  await stock.list.handlePDAGoods(barCode)
  Object.assign((bill.value as Count).lines[0], { salePrice: 2 })
  const saving = confirmSave()
  // The id appears with the reply to the save. From here on the bill is stored, but the call of
  // confirmSave has not ended yet.
  await expect.poll(() => bill.value.id).toBeTruthy()
  // Another 100 ms pass, several times an ordinary reply, and the audit is still to come. This is
  // the gap in which a user who sees a saved bill might go away.
  await new Promise((resolve) => setTimeout(resolve, 100))
  expect(bill.value.status).toBe(billStatus.saved)
  // Although the status is already saved, leaving must stay blocked until the audit is done,
  // because it is started from this page.
  expect(mayLeave.value).toBe(false)
  await saving
  expect(bill.value.status).toBe(billStatus.audited)
})

// Ten pieces are received and the count is begun for one warehouse, then moved to another one
// while a request is refused. Nothing read for the first may end up in the saved count.
test('a stock count does not take the book stock of the warehouse that was chosen before', async () => {
  const barCode = '6901234567892'
  const goodsManyNorms = [{ id: '1', unit: '个', scale: 1, barCode }]
  const nails = shop.addGoods('圆钉', { barCodes: ` ${barCode} `, goodsWarnings: [], goodsManyNorms })
  const received = bill(shop.addPartner('五金厂'), [line(nails, 10, 2, { side: 'in' })])
  shop.command(shop.save(billTypes.receipt, received).id, commandCodes.audit)

  const path = '/pages/stockManage/stockBill/billInventoryOrder'
  const { editor, list } = await open<{ editor: BillEditor<Count>; list: GoodsEntry<Count> }>(path, {}, StockCount)
  editor.bill.value.hmxStorehouseId = '1'
  await settled()
  // Refuses a request during the change of warehouse. No fresh answer can then replace older
  // figures, so the page has to discard them itself.
  broken = 'getByMap'
  editor.bill.value.hmxStorehouseId = '2'
  await settled()
  await list.handlePDAGoods(barCode)
  await editor.confirmSave()
  const counted = { id: editor.bill.value.id }
  // The server judges the result: its check before the audit must accept the count as it was
  // saved.
  expect(await shop.send('GET /hmxCheckOrder/hmxCheckOrder/preAudit', counted)).toMatchObject({ success: true })
})

/**
 * What the shared test needs from a page. The values 0 and 1 stand for the first and the second
 * value, whatever the page itself stores.
 */
interface Setting {
  /** Types the first or the second value. */
  enter(value: 0 | 1): unknown
  /**
   * Saves as the page does, so it rejects when the reply is lost.
   */
  save(): Promise<void>
  /**
   * Gives what the server has stored, translated back into 0 or 1, and not what the page shows.
   */
  read(): Promise<unknown>
}

/** Pages that tell the server what the user has changed, each with a setting that has the first value. */
const settings: Record<string, () => Promise<Setting>> = {
  // The key is also the name of the test, and its part after the slash becomes the lost ending.
  // The setting is built by a function because it needs the business of the running test.
  async 'hmxGoodsType/edit'() {
    const path = '/hmxGoodsType/hmxGoodsType'
    const names = ['五金', '工具']
    await shop.ask(`POST ${path}/add`, { goodsTypeName: names[0], pid: '0' })
    const stored = async () => (await shop.ask(`GET ${path}/typeList`))[0]
    const dialog = await run<{ record: Ref<object>; confirm(): Promise<void>; open(record: object): void }>(
      RecordDialog,
      { fields: [], name: 'goodsTypeName', save: (record: Data) => putAction(`${path}/edit`, record) },
    )
    // The dialog starts from the stored record, so the first value is what it takes as unchanged.
    dialog.open(await stored())
    return {
      enter: (value) => Object.assign(dialog.record.value, { goodsTypeName: names[value] }),
      save: dialog.confirm,
      read: async () => names.indexOf((await stored()).goodsTypeName),
    }
  },
  async 'systemConfig/edit'() {
    const code = 'verify_order_after_document_saved'
    type Page = {
      sysConfigObj: Ref<Record<string, Entry>>
      getSystemConfig(): Promise<void>
      confirmSave(): Promise<void>
    }
    const page = await open<Page>('/pages/system_config/system_config', {}, SystemConfig)
    // The entries must have been read before enter can write to one of them.
    await page.getSystemConfig()
    return {
      enter: (value) => Object.assign(page.sysConfigObj.value[code], { value: String(value), shown: undefined }),
      save: page.confirmSave,
      read: async () => Number(parameter(code)),
    }
  },
  async 'hmxStorehouse/setDefault'() {
    const path = '/hmxStorehouse/hmxStorehouse'
    // Makes warehouse 1 the default, which is the first value. The ids are one higher than the
    // values: 0 becomes id 1, 1 becomes id 2, and read subtracts 1 again.
    await shop.ask(`GET ${path}/setDefault`, { id: '1' })
    type Page = { warehouseId: Ref<string>; load(): Promise<void>; save(): Promise<void> }
    const page = await open<Page>('/pages/account_manage/account_manage_edit', { aid: shop.id }, BookEdit)
    await page.load()
    return {
      enter: (value) => (page.warehouseId.value = String(value + 1)),
      save: page.save,
      read: async () => Number((await shop.ask(`GET ${path}/getAccountBookDefaultStorehouse`)).id) - 1,
    }
  },
}

// The server has stored 1, but the phone never heard of it. A page that compares only with the
// value it once read would take the return to 0 for no change and send nothing, so the 1 would
// stay.
test.each(Object.keys(settings))('%s: what is set back after a lost reply is stored so', async (path) => {
  const { enter, save, read } = await settings[path]()
  enter(1)
  // For hmxStorehouse/setDefault this gives setDefault. The path that read uses has a different
  // ending, so reading is not disturbed.
  lost = path.split('/')[1]
  await expect(save()).rejects.toThrow()
  // Shows that the server did store the change whose reply was lost. Without this, the 0 at the
  // end could simply be the value from the start.
  expect(await read()).toBe(1)
  lost = ''
  enter(0)
  await save()
  expect(await read()).toBe(0)
})

test('a record that the network delivers late, after the user has sent it again, is stored once', async () => {
  type Page = { record: Ref<object>; form: RecordForm }
  const path = '/pages/wanglai_company/wanglai_company_info_add'
  const { record, form } = await open<Page>(path, {}, RecordEditor, { kind: partners })
  Object.assign(record.value, { companyName: '五金厂' })
  delayed = 'add'
  await expect(form.confirmSave()).rejects.toThrow()
  delayed = ''
  await form.confirmSave()
  // The held requests are delivered after the one that succeeded, one after the other, as a slow
  // network might do.
  for (const arrive of onTheirWay) await arrive()
  // The failed save had sent three requests before it gave up. With the successful one the server
  // gets four, and they must lead to a single partner.
  expect([onTheirWay.length, partnerRecords.find().length]).toEqual([3, 1])
})

test('a right that is withdrawn again is not granted by the save that the phone has given up', async () => {
  const { member } = shop.hire({})
  const { rights } = await open<{ rights: Rights }>('/pages/power_sets/power_sets', {}, RoleRights)
  rights.choose({ rid: member.userRoleId, rname: '职员', rcode: '' })
  // The rights of the chosen role have to be loaded first, since a tick can be toggled only when
  // the list exists.
  await rights.getTreeData()
  // The first call grants a right and the second takes the same one away, because it toggles the
  // same tick again.
  const toggleAndSave = () => {
    rights.ticks.toggle(rights.ticks.otherAdminPower[0])
    return rights.saveSets()
  }
  // In lower case, as the comparison for delayed requests needs it.
  delayed = 'updateperms'
  await expect(toggleAndSave()).rejects.toThrow()
  delayed = ''
  await toggleAndSave()
  // The older request, which grants the right, reaches the server after the newer one. It must be
  // recognised as outdated, so the role ends without permissions.
  for (const arrive of onTheirWay) await arrive()
  expect(roles.get(member.userRoleId)!.permissions).toEqual({})
})

// The server has stored the first change, yet the page still holds the price of 3 and takes an
// entry of 0 for no change. It must say that the price was altered meanwhile and not report
// success.
test('prices that are set back after a lost reply are not reported as saved while the change stays', async () => {
  const goodsId = shop.addGoods('圆钉', { goodsManyNorms: [{ id: '1', unit: '个', scale: 1, retailPrice: 3 }] })
  const list = [{ id: goodsId, goodsName: '圆钉', retailPrice: 3 }]
  type Page = { enterValue(typed: string): void; saveAdjust(): Promise<void> }
  const { enterValue, saveAdjust } = await open<Page>('/pages/goods_info/goods_adjust', { list }, GoodsAdjust)
  enterValue('2')
  lost = 'updatePriceInfoById'
  await expect(saveAdjust()).rejects.toThrow()
  lost = ''
  enterValue('0')
  await saveAdjust()
  expect(toast.value?.text).toContain('已被他人修改')
})

test('an audited receipt of finished goods shows the cost that was booked, also if it is read late', async () => {
  const barCode = '6901234567892'
  const goodsManyNorms = [{ id: '1', unit: '个', scale: 1, retailPrice: 3, barCode }]
  const chair = shop.addGoods('椅子', { barCodes: ` ${barCode} `, goodsWarnings: [], goodsManyNorms })
  // Ten chairs are received at a cost of 2, while the selling price is 3. The two numbers differ
  // so that the checks below can tell which one is shown.
  const received = bill(shop.addPartner('木器厂'), [line(chair, 10, 2, { side: 'in' })])
  shop.command(shop.save(billTypes.receipt, received).id, commandCodes.audit)
  const path = '/pages/productionManage/finishedProductWarehousing/finishedProductWarehousing'
  const { production } = await open<{ production: ProductionEditor }>(path, {}, FinishedGoods)
  const { bill: shown, confirmSave, onToExamine } = production.editor
  Object.assign(shown.value, { hmxStorehouseId: '1' })
  await production.goods.lists[0].handlePDAGoods(barCode)
  const prices = () => [shown.value.status, shown.value.lines[0].salePrice]
  await confirmSave()
  expect(prices()).toEqual([billStatus.saved, 3])
  // The audit succeeds, but the bill cannot be read afterwards. The page then knows the new status
  // and not yet the booked cost, so the 3 remains for a while.
  lost = 'getBuyOrderById'
  await onToExamine()
  expect(prices()).toEqual([billStatus.audited, 3])
  lost = ''
  // The cost of 2 must appear without another action of the user, once a repeated request gets its
  // reply.
  await expect.poll(prices, { timeout: 3000 }).toEqual([billStatus.audited, 2])
})

test('goods that are taken from another warehouse are not limited to the stock of the former one', async () => {
  const barCode = '6901234567892'
  const goodsManyNorms = [{ id: '1', unit: '个', scale: 1, barCode }]
  const nails = shop.addGoods('圆钉', { barCodes: ` ${barCode} `, goodsWarnings: [], goodsManyNorms })
  // The former warehouse has 5 pieces and the other one 100, so an amount of 50 is possible only
  // in the second.
  const inStock = [line(nails, 5, 2, { side: 'in' }), line(nails, 100, 2, { side: 'in', hmxStorehouseId: '2' })]
  shop.command(shop.save(billTypes.receipt, bill(shop.addPartner('五金厂'), inStock)).id, commandCodes.audit)

  /** Adds the goods to the last list of a page, moves them to the other warehouse, and enters 50 pieces. */
  async function take(component: Component, move: (list: GoodsEntry, editor: BillEditor) => unknown, props = {}) {
    type Page = { goods: { lists: GoodsEntry[] }; editor: BillEditor }
    const path = '/pages/salesBills/salesDelivery/salesDelivery'
    // A small component inside the page reaches its lists of goods and its editor, so the same
    // steps work for pages that are built differently.
    const inside = { setup: () => ({ goods: useBillGoods(), editor: useBill() }) }
    const { goods, editor } = await open<Page>(path, {}, component, props, [inside, {}])
    Object.assign(editor.bill.value, { hmxStorehouseId: '1', hmxOutStorehouseId: '1' })
    await settled()
    // Goods leave through the list with the side out, so this is where the stock sets a limit.
    const list = goods.lists.find(({ side }) => side === 'out')!
    await list.handlePDAGoods(barCode)
    await move(list, editor)
    await settled()
    const [taken] = list.lines.value
    // 50 lies between the two stocks. If the limit still came from the former warehouse,
    // keepWithinStock would reduce it to 5; with the 100 of the new one it stays.
    taken.number = 50
    list.keepWithinStock(taken)
    return taken.number
  }
  const moveBill = (_list: GoodsEntry, { bill }: BillEditor) =>
    Object.assign(bill.value, { hmxStorehouseId: '2', hmxOutStorehouseId: '2' })
  expect(await take(Picking, moveBill)).toBe(50)
  expect(await take(Disassembly, moveBill)).toBe(50)
  // The line has a warehouse of its own, whose stock cannot be read now.
  lost = 'getNumberByGoodsIdAndStorehouseId'
  // The change of warehouse rejects because the new stock cannot be read. The expectation is
  // returned, so take waits for it before it enters the amount.
  const moveLine = async ({ lines, goodsStorehouseChange }: GoodsEntry) =>
    expect(goodsStorehouseChange(lines.value[0], '2')).rejects.toThrow()
  // With the new stock unknown, the 50 must stay as typed. The 5 of the former warehouse says
  // nothing about the new one.
  expect(await take(TradePage, moveLine, { definition: delivery })).toBe(50)
})

// The first row loses no reply and the second loses the one with the cost. Both must end with the
// same price.
test.each(['', 'getTheCostPriceOfTheProduct'])(
  '变价调拨: goods without a selling price keep the cost of the warehouse that is chosen last, also without a reply from %s',
  async (unread) => {
    shop.setParameter('allow_zero_cost', '1')
    const barCode = '6901234567892'
    const goodsManyNorms = [{ id: '1', unit: '斤', scale: 1, barCode }]
    const goodsId = shop.addGoods('带鱼', { barCodes: ` ${barCode} `, goodsWarnings: [], goodsManyNorms })
    const places = ['1', '2']
    // Warehouse 1 gets the goods at 12 and warehouse 2 at 15, so the price on the line shows which
    // warehouse it was taken from.
    for (const [index, hmxStorehouseId] of places.entries()) {
      const bought = line(goodsId, 10, [12, 15][index], { side: 'in', hmxStorehouseId })
      shop.command(shop.save(billTypes.receipt, bill(shop.addPartner(`渔船${index}`), [bought])).id, commandCodes.audit)
    }
    const path = '/pages/stockManage/stockBill/billTransferOrder'
    const { stock, changeOrigin } = await open<{
      stock: { editor: BillEditor<Count>; list: GoodsEntry }
      changeOrigin(bill: object, id: string, field: string): Promise<void>
    }>(path, {}, Transfer)
    const { editor, list } = stock
    Object.assign(editor.bill.value, { hmxOutStorehouseId: '1', commitType: '2' })
    await list.handlePDAGoods(barCode)
    lost = unread
    // The call may reject in the row with the lost reply. The test goes on, because the price must
    // be right by the time the bill is saved.
    await changeOrigin(editor.bill.value, '2', 'hmxOutStorehouseId').catch(() => undefined)
    lost = ''
    editor.bill.value.hmxStorehouseId = '1'
    await editor.confirmSave()
    // The goods now come from warehouse 2, so both prices are its 15 and not the 12 that applied
    // when the line was added.
    expect(editor.bill.value.lines).toMatchObject([{ allotPrice: 15, costPrice: 15 }])
    await editor.onToExamine()
    // One piece moves at 15, which gives -15 on one side and +15 on the other. Sorting by value
    // puts the negative movement first.
    const moved = sql('SELECT value FROM movement WHERE bill = ? ORDER BY value').all(editor.bill.value.id)
    expect(moved).toEqual([{ value: toUnits(-15) }, { value: toUnits(15) }])
  },
)

test('a line gets the codes of its partner for the goods, although they could not be read at first', async () => {
  const barCode = '6901234567892'
  const goodsManyNorms = [{ id: '1', unit: '个', scale: 1, barCode }]
  const goodsId = shop.addGoods('圆钉', { barCodes: ` ${barCode} `, goodsWarnings: [], goodsManyNorms })
  const companyId = shop.addPartner('五金店')
  const codes = '/hmxCustomerMaterialCode/hmxCustomerMaterialCode'
  await shop.ask(`POST ${codes}/add`, { companyId, goodsId, outerGoodsName: '铁钉', outerGoodsNumber: 'T-1' })
  const { bill: sold, list } = await open<{ bill: Ref<TradeBill>; list: GoodsEntry }>(
    '/pages/salesBills/salesDelivery/salesDelivery',
    {},
    TradePage,
    { definition: delivery },
    [{ setup: () => ({ bill: useBill().bill, list: useBillGoods().lists[0] }) }, {}],
  )
  Object.assign(sold.value, { hmxCompanyId: companyId, hmxStorehouseId: '1', hmxOutStorehouseId: '1' })
  // The codes are stored on the server, but the line is added without them. The last check waits
  // until the page has asked again and filled them in.
  lost = 'getCustomerMaterialCodeByGroup'
  await list.handlePDAGoods(barCode)
  await settled()
  lost = ''
  await expect.poll(() => sold.value.lines[0], { timeout: 3000 }).toMatchObject({ outerGoodsNumber: 'T-1' })
})

test('a production template gets all chosen materials or none, but never a part of them, if a cost cannot be read', async () => {
  // Only 桌腿 comes without a cost, so it alone has to be looked up. The other two could be added at
  // once, which would leave a template with a part missing.
  const costs = { 桌面: 90, 桌腿: undefined, 螺丝: 1 }
  const chosen = Object.entries(costs).map(([goodsName, costPrice]) => ({
    id: shop.addGoods(goodsName, { goodsWarnings: [] }),
    goodsName,
    costPrice,
    selectNumber: 1,
    goodsManyNorms: [],
  }))
  type Page = { materials: Ref<{ goodsName: string }[]>; chooseMaterials(): Promise<void> }
  const path = '/pages/productionManage/productionTemplate/productionTemplateAdd'
  const { materials, chooseMaterials } = await open<Page>(path, {}, TemplateAdd)
  async function choose() {
    // Not awaited here, because the call waits for the answer of the selection page. Waiting for
    // it before going back would never end.
    const added = chooseMaterials()
    navigateBack(answer(topPage.value!, 'billSelectGoods', chosen))
    await added
  }
  // The lookup of the missing cost fails, so the whole choice must fail with it and leave the list
  // empty. The user can then simply choose again.
  lost = 'queryById'
  await expect(choose()).rejects.toThrow()
  expect(materials.value).toEqual([])
  lost = ''
  await choose()
  expect(materials.value.map(({ goodsName }) => goodsName)).toEqual(Object.keys(costs))
})

test('an order that arrives after the user has gone on to another bill is not called into that one', async () => {
  const ordered = bill(shop.addPartner('甲'), [line(shop.addGoods('安装', { goodsNatureId: '2' }), 1, 30)])
  const { id } = shop.save(billTypes.salesOrder, ordered)
  shop.command(id, commandCodes.audit)
  const { editor } = await open<{ editor: BillEditor<TradeBill> }>(
    '/pages/salesBills/salesDelivery/salesDelivery',
    {},
    TradePage,
    { definition: delivery },
    [{ setup: () => ({ editor: useBill() }) }, {}],
  )
  // Sends the page the same event as a chosen order would. It is used once in peace and once
  // between two new bills.
  const callIn = () => emitToTop('transferBill', { billId: id, billName: '销售订单' })
  callIn()
  await settled()
  // Shows that the order can be called in at all; otherwise the empty bill at the end would prove
  // nothing.
  expect(editor.bill.value.lines).toHaveLength(1)
  editor.startAnew()
  callIn()
  // The order is still being read when the next bill begins. Its reply belongs to the bill before,
  // so neither its partner nor its line may appear in this one.
  editor.startAnew()
  await settled()
  expect(editor.bill.value).toMatchObject({ hmxCompanyId: '', lines: [] })
})

/*
 * Sends requests to a fresh business in each test and checks the replies, or the records that end
 * up stored. Partners stand for the shared behaviour of master records: which sent fields are
 * kept, how stale or partly hidden copies are saved, and what a member's rights let him read. The
 * owner acts through `shop.ask`, and hired members through their own `ask`, so one record can be
 * read and changed with different rights.
 */
import { expect, test } from 'vitest'
import { createBusiness } from '../testing'
import { partnerCategories, partners } from './partners'

const path = '/hmxCompany/hmxCompany'

test('a record stores only its own fields, and refers only to records that exist', async () => {
  const { ask } = createBusiness()
  partnerCategories.add({ pid: '0', companyTypeName: '门店' })
  const sent = {
    companyName: ' 福满园 ',
    hmxCompanyTypeId: '01',
    receivableQuota: '1,200.505',
    secret: 1,
    createBy: '别人',
  }
  const stored = partners.get(await ask(`POST ${path}/add`, sent))
  // The name loses its outer spaces, the id 01 becomes 1, and 1,200.505 loses its comma and is
  // rounded to 1200.51. The sent `createBy` has no effect, as the server writes the phone of the
  // user who asks.
  expect(stored).toMatchObject({
    companyName: '福满园',
    hmxCompanyTypeId: '1',
    receivableQuota: 1200.51,
    createBy: '13900000000',
  })
  expect(stored).not.toHaveProperty('secret')
  await expect(ask(`POST ${path}/add`, { companyName: '乙', sysUserId: '77' })).rejects.toThrow('所属业务不存在')
})

// The opened copy carries revision 0, and the move raises the stored revision to 1. The copy has
// no draft key that could excuse the difference, so its save is refused and the new category
// stays.
test('a page that was opened before its record was moved to another category cannot undo the move', async () => {
  const shop = createBusiness()
  const category = partnerCategories.add({ pid: '0', companyTypeName: '门店' }).id
  const id = await shop.ask(`POST ${path}/add`, { companyName: '福满园' })
  const opened = await shop.ask(`GET ${path}/queryById`, { id })
  await shop.ask(`POST ${path}/batchEditCompanyType`, { companyIds: id, companyTypeId: category })
  await expect(shop.ask(`PUT ${path}/edit`, opened)).rejects.toThrow('已被')
  expect(partners.get(id)).toMatchObject({ hmxCompanyTypeId: category })
})

test.for([
  ['hmxGoodsType/hmxGoodsType', 'typeList', 'goodsTypeName', 'indexCode'],
  ['hmxCompanyType/hmxCompanyType', 'childList', 'companyTypeName', 'companyIndexCode'],
  ['hmxStorehouseType/hmxStorehouseType', 'typeList', 'storehouseTypeName', 'indexCode'],
  ['hmxbanktype/hmxBankType', 'list', 'typeName', 'indexCode'],
  ['hmxProductionTemplateCategory/hmxProductionTemplateCategory', 'list', 'categoryName', 'indexCode'],
])(
  'the categories of %s are listed by their sort codes, and those without one last',
  async ([at, list, name, code]) => {
    const { ask } = createBusiness()
    // The codes are sent as text. Compared as text, 10 would come before 2, so the expected order
    // shows that they are compared as numbers. The category without a code is added first but must
    // come last.
    for (const [text, sortCode] of Object.entries({ 甲: '', 乙: '10', 丙: '2' }))
      await ask(`POST /${at}/add`, { [name]: text, [code]: sortCode })
    const listed: Record<string, string>[] = await ask(`GET /${at}/${list}`)
    expect(listed.map((category) => category[name])).toEqual(['丙', '乙', '甲'])
  },
)

test('a partner can still be changed when his salesman has left', async () => {
  const shop = createBusiness()
  const { user, ask } = shop.hire()
  const id = await shop.ask(`POST ${path}/add`, { companyName: '福满园', sysUserId: user.id })
  await ask('POST /accountbookinfo/hmxAccountBook/exitAccountBook', { isAllowLogin: 0 })
  // The whole record goes back, including the id of the salesman who left. It equals the stored
  // one, so saving skips its check; looking it up again would refuse the new address.
  await shop.ask(`PUT ${path}/edit`, { ...(await shop.ask(`GET ${path}/queryById`, { id })), address: '文三路' })
  expect(partners.get(id)).toMatchObject({ address: '文三路', companyInvoiceStatus: false })
})

test('every member can list the records, but not everybody sees their account numbers and debts', async () => {
  const shop = createBusiness({ places: [] })
  await shop.ask(`POST ${path}/add`, { companyName: '福满园', beginReceivable: 4321, bankCard: '4321' })
  await shop.ask('POST /hmxBank/hmxBank/add', { bankName: '基本户', account: '4321' })
  await shop.ask('POST /hmxExpress/hmxExpress/add', { expressName: '货运', startPayPrice: 4321 })
  for (const entity of [path, '/hmxBank/hmxBank', '/hmxExpress/hmxExpress']) {
    // The marker 4321 is searched in the whole reply, so it would also be found in a computed
    // field. Both members must still count one record: hiding takes away fields, not rows.
    const replies = await Promise.all([shop, shop.hire()].map(({ ask }) => ask(`GET ${entity}/list`)))
    expect(replies.map((page) => [page.total, JSON.stringify(page).includes('4321')])).toEqual([
      [1, true],
      [1, false],
    ])
  }
})

test('members who only work with bills see the debts of partners if a parameter allows it', async () => {
  const shop = createBusiness()
  await shop.ask(`POST ${path}/add`, { companyName: '福满园', beginReceivable: 4321, taxNumber: 'T1' })
  const [clerk, salesman] = [shop.hire({ 销售出库: ['view'] }), shop.hire({ 往来单位: ['view'] })]
  const shownTo = async ({ ask }: typeof clerk) => {
    const [{ taxNumber, beginReceivable, totalReceivable }] = await ask(`GET ${path}/listNoPage`)
    return [taxNumber, beginReceivable, totalReceivable]
  }
  expect(await shownTo(salesman)).toEqual(['T1', 4321, 4321])
  expect(await shownTo(clerk)).toEqual(['T1', undefined, undefined])
  shop.setParameter('option_company_running_account', '1')
  // The parameter reveals the computed total but not the stored opening debt. The clerk asks again
  // with the same role, so this also fails if his earlier list is reused after the parameter has
  // changed.
  expect(await shownTo(clerk)).toEqual(['T1', undefined, 4321])
})

test('hidden fields of a record are sent as ******, and keep their values when it is saved', async () => {
  const shop = createBusiness()
  const id = await shop.ask(`POST ${path}/add`, { companyName: '福满园', receivableQuota: 500, bankCard: '4321' })
  // The right to edit does not include the right to view, so this member can save a record whose
  // figures he cannot read.
  const { ask } = shop.hire({ 往来单位: ['edit'] })
  const shown = await ask(`GET ${path}/queryById`, { id })
  expect(shown).toMatchObject({ receivableQuota: '******', bankCard: '******' })
  // The asterisks are sent back as values. Saving leaves out a field that holds them, so 500 is
  // neither replaced nor refused as a bad number.
  await ask(`PUT ${path}/edit`, { ...shown, address: '文三路' })
  expect(partners.get(id)).toMatchObject({ receivableQuota: 500, bankCard: '4321', address: '文三路' })
})

test('the page size of a list is limited, and its counts stay correct', async () => {
  const shop = createBusiness()
  // One record more than the limit of 1000 makes the cut visible: the total still counts 1001, and
  // the pages follow from the limited size, not from the requested one.
  for (let count = 0; count < 1001; count++) shop.addPartner(`客户${count}`)
  const { records, total, pages } = await shop.ask(`GET ${path}/list`, { pageSize: 1e9 })
  expect([records.length, total, pages]).toEqual([1000, 1001, 2])
})

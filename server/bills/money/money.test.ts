/*
 * Runs the money bills through their request routes and checks the ledger balances, reports and
 * refusals that follow. Each test gets a new business, so balances start at zero and the first
 * name added has id 1, which several tests rely on. `ask` returns the data of a reply, while
 * `send` returns the reply itself, with its success flag and message, and is used where a refusal
 * is expected.
 */
import { beforeEach, expect, test } from 'vitest'
import { members } from '../../access/books'
import { departments } from '../../access/departments'
import { today } from '../../core/time'
import { balance, type Ledger } from '../../ledger/entries'
import { fromUnits } from '../../ledger/units'
import { openItems } from '../../ledger/items'
import { findLedgerFaults } from '../../ledger/consistency'
import { createBusiness } from '../../testing'

const [fees, names, transfers] = [
  '/costOrder/hmxGeneralCostOrder',
  '/costOrder/hmxGeneralCostName',
  '/transfer/hmxTransferOrder',
]
const funds = '/hmxAccountMoneyChange/hmxAccountMoneyChange'
const debts = '/hmxShouldCollectionPayChange/hmxShouldCollectionPayChange'

let shop: ReturnType<typeof createBusiness>
// `void` makes the hook return nothing, since Vitest would run a returned function as a cleanup.
beforeEach(() => void (shop = createBusiness()))

const balanceOf = (ledger: Ledger, subject: string) => fromUnits(balance(ledger, subject))
/** Adds an expense or income name. */
const addName = async (costName: string, costNameType = '1') =>
  (await shop.ask(`POST ${names}/add`, { costName, costNameType })).id

/**
 * Adds the names, saves a bill with one line for each and then changes its status with code 5, so
 * callers can check balances at once. `more` is spread last and can replace any default, such as
 * the type or the lines.
 */
async function booked(amounts: Record<string, number>, more: Record<string, unknown> = {}) {
  const hmxGeneralCostOrderInfoList = []
  // The names are added one after another, not in parallel, so that their ids follow the order of
  // `amounts`. Adding a name that exists gives back its id, which lets several bills share it.
  for (const [name, price] of Object.entries(amounts))
    hmxGeneralCostOrderInfoList.push({ costNameId: await addName(name, more.orderType === '28' ? '2' : '1'), price })
  const body = { orderType: '27', bankId: '1', hmxGeneralCostOrderInfoList, ...more }
  const { id } = (await shop.ask(`POST ${fees}/add`, body)).costOrderPage
  await shop.ask(`GET ${fees}/changeStatus`, { id, code: 5 })
  return id
}

test('an expense is paid without its rebate, leaves no debt, and can only be red-reversed', async () => {
  const hmxCompanyId = shop.addPartner('房东')
  const id = await booked({ 房租: 200, 水费: 100 }, { hmxCompanyId, rebatePrice: '0.10' })
  // The account pays 300 less the rebate of 0.10. The payable is back at 0 because the debt is
  // settled in the same posting.
  expect([balanceOf('account', '1'), balanceOf('payable', hmxCompanyId)]).toEqual([-299.9, 0])
  expect([balanceOf('expense', '1'), balanceOf('expense', '2')]).toEqual([199.93, 99.97])

  expect((await shop.send(`GET ${fees}/changeStatus`, { id, code: 15 })).success).toBe(false)
  await shop.ask(`GET ${fees}/changeStatus`, { id, code: 20 })
  expect([balanceOf('account', '1'), balanceOf('expense', '1')]).toEqual([0, 0])
  expect(findLedgerFaults()).toEqual([])
})

test('the reports of expenses and income agree with each other and with the bills', async () => {
  const sysUserId = shop.call.user.id
  // This has to come before the bills, because a bill keeps the department its handler had when it
  // was saved.
  members.change(shop.call.member.id, { userDeptId: departments.add({ deptName: '门店' } as never).id })
  // Dated before the reported day, so this 1000 shows up only as an opening balance.
  await booked({ 房租: 1000 }, { isReplacementOrder: '0', payTime: '2026-01-05' })
  await booked({ 房租: 300, 水费: 100 }, { sysUserId, rebatePrice: 4 })
  await booked({ 水费: 50 }, { hmxCompanyId: shop.addPartner('水务') })
  await booked({ 废品: 70 }, { orderType: '28' })
  // A reversed bill must leave no row in the reports.
  await shop.ask(`GET ${fees}/changeStatus`, { id: await booked({ 罚款: 9 }), code: 20 })
  // The deleted name still has to appear in the reports below, because its entries remain.
  await shop.ask(`DELETE ${names}/delete`, { id: await addName('水费') })

  const report = (name: string, type: number) =>
    shop.ask(`GET /costOrder/analyze/${name}`, { type, startDate: today(), endDate: today() })
  // The rebate of 4 on 300 and 100 splits into 3 and 1. Rent ends at 1000 + 300 - 3 = 1297 and
  // water at 100 + 50 - 1 = 149, which makes the total of 1446 below.
  expect((await report('queryPageList', 27)).records).toMatchObject([
    { costName: '房租', beforeBalance: 1000, append: 300, reduce: 3, balance: 1297 },
    { costName: '水费', beforeBalance: 0, append: 150, reduce: 1, balance: 149 },
  ])
  expect(await report('queryPageListTotal', 27)).toMatchObject({ totalCount: 2, balance: 1446 })
  expect(await report('queryPageListTotal', 28)).toMatchObject({ totalCount: 1, balance: 70 })

  // The lines of the second bill after its rebate: 300 - 3 and 100 - 1, together 396.
  const varValues = [
    { costName: '房租', price: 297 },
    { costName: '水费', price: 99 },
  ]
  // The same two bills are grouped by handler, by partner and by department. The second bill has a
  // handler and a department but no partner, and the third has only a partner, so the row for
  // unspecified values changes places.
  for (const [type, first, second] of [
    [1, '测试', '未指定'],
    [2, '未指定', '水务'],
    [3, '门店', '未指定'],
  ] as const) {
    expect((await report('spendDetail', type)).records).toMatchObject([
      { varName: first, varValues, totalPrice: '396.00' },
      { varName: second, totalPrice: '50.00' },
    ])
    // 396 and 50 make 446. The 1000 of the earlier bill is outside the period.
    expect(await report('spendDetailTotal', type)).toEqual({ totalCount: 2, totalPrice: 446 })
  }
  expect(await report('incomeDetailTotal', 1)).toEqual({ totalCount: 1, totalPrice: 70 })
})

test('a deleted expense name is not listed any more, and has the same id when it is added again', async () => {
  const [rent, water] = [await addName('房租'), await addName('水费')]
  const listed = async () => (await shop.ask(`GET ${names}/list`, { costNameType: '1', pageSize: 999 })).records
  // This must run while the rent name is still listed, as the refusal comes from the clash with
  // it.
  expect((await shop.send(`PUT ${names}/edit`, { id: water, costName: '房租' })).message).toBe('名称已存在')
  await shop.ask(`DELETE ${names}/delete`, { id: rent })
  expect(await listed()).toMatchObject([{ id: water }])
  // Getting the old id back keeps earlier bills and later ones under one subject.
  expect(await addName('房租')).toBe(rent)

  // The name exists again at this point, so the refusal is due to the missing permission and not
  // to a missing record.
  const earner = shop.hire({ 其他收入单: ['view', 'enter'] })
  expect((await earner.send(`DELETE ${names}/delete`, { id: rent })).message).toBe('没有权限！')
})

const transfer = { outBankId: '1', commissionPrice: 2, hmxTransferOrderInfoList: [{ inBankId: '2', inPrice: 150 }] }

test('an expense has the present name of its kind, as the report does', async () => {
  const id = await booked({ 维修: 80 })
  // Adding the name again serves only to get its id. After the renaming the old text is free, so
  // the next bill creates a second name with its own id, and the report has two rows.
  await shop.ask(`PUT ${names}/edit`, { id: await addName('维修'), costName: '叉车维修' })
  await booked({ 维修: 5 })
  const { records } = await shop.ask('GET /costOrder/analyze/queryPageList', { type: 27 })
  expect(records).toMatchObject([
    { costName: '叉车维修', balance: 80 },
    { costName: '维修', balance: 5 },
  ])
  const { costOrderPage } = await shop.ask(`GET ${fees}/queryById`, { id })
  expect(costOrderPage.hmxGeneralCostOrderInfoList).toMatchObject([{ costName: '叉车维修', price: 80 }])
})

test('the fee of an account transfer is paid from the account that the money leaves', async () => {
  const dated = { isSupplement: '0', transferDate: '2026-02-03', appendix: '备用金' }
  // The `outPrice` of 1 is sent to show that it is ignored: the reply has 150 + 2 = 152.
  const { hmxTransferOrder: saved } = await shop.ask(`POST ${transfers}/add`, { ...transfer, ...dated, outPrice: 1 })
  expect(saved).toMatchObject({
    outPrice: 152,
    createOrderDate: '2026-02-03',
    appendix: '备用金',
    postscript: '备用金',
  })
  await shop.ask(`GET ${transfers}/changeStatus`, { id: saved.id, status: 5 })
  expect([balanceOf('account', '1'), balanceOf('account', '2'), balanceOf('expense', 'fee')]).toEqual([-152, 150, 2])
})

test('an audited debt adjustment is an open item, and an edit replaces all its lines', async () => {
  const companyId = shop.addPartner('甲')
  const infoList = [{ feeTypeName: '抹零', feeMoney: 20.5 }]
  const saved = await shop.ask(`POST ${debts}/add`, { orderType: '22', companyId, remark: '对账', infoList })
  await shop.ask(`GET ${debts}/audit`, { id: saved.id })
  // The rest is in ledger units, a million to one, and negative because this kind lowers the
  // receivable.
  expect(openItems('receivable', companyId)).toMatchObject([{ number: saved.billNumber, rest: -20_500_000 }])

  // Takes the posting back, so that the bill can be edited under the same id.
  await shop.ask(`GET ${debts}/reverse`, { id: saved.id, operationFlag: 1 })
  // The empty `updateList` shows that the new amount is taken from `infoList` alone.
  const edit = { ...saved, infoList: [{ ...saved.infoList[0], feeMoney: '30.00' }], updateList: [] }
  expect(await shop.ask(`PUT ${debts}/edit`, edit)).toMatchObject({
    id: saved.id,
    totalMoney: 30,
    summary: '[抹零,30]',
  })
  // Still 0, since saving the edit does not post the new 30 until the bill is audited again.
  expect(balanceOf('receivable', companyId)).toBe(0)
})

const expense = { orderType: '27', bankId: '1', hmxGeneralCostOrderInfoList: [{ costNameId: '1', price: 10 }] }
const found = { billType: '19', accountId: '1', remark: '盘点', infoList: [{ changeTypeName: '长款', changeMoney: 5 }] }

test.for([
  [fees, { ...expense, rebatePrice: 10.01 }, '优惠金额不能大于费用总金额！'],
  [fees, { ...expense, orderType: '28' }, '房租不是收入名称'],
  [fees, { ...expense, hmxGeneralCostOrderInfoList: [{ costName: '无名', price: 1 }] }, '请选择费用名称'],
  [transfers, { ...transfer, outBankId: '2' }, '转出账户与转入账户不能相同！'],
  [transfers, { ...transfer, commissionPrice: -1 }, '手续费不能小于0'],
  [funds, { ...found, remark: ' ' }, '调整原因不能为空，请输入！'],
  [funds, { ...found, infoList: [{ changeTypeName: '长款', changeMoney: 0 }] }, '金额必须大于0！'],
] as const)('%s refuses %o', async ([path, body, message]) => {
  // Gives `costNameId` 1 in the shared body a record to point to. It is an expense name, which the
  // income case needs for its refusal.
  await addName('房租')
  expect((await shop.send(`POST ${path}/add`, body)).message).toBe(message)
})

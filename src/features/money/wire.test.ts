/*
 * Checks what the money bills send when a stored bill is opened, changed and saved. The requests
 * are made by `resaved`, which runs a reply through `read` and `write` of a definition, so a field
 * lost on either way shows up in the body. Two further tests look at the print data and at a
 * refused save. The fixtures have fields that the definitions do not handle by name, such as
 * `createBy` and `mainId`, which must survive in `passthrough`.
 */
import { firstRefusal } from '@/features/bill/checks'
import type { BillDefinition } from '@/features/bill/definition'
import { copyOf } from '@/features/bill/state'
import type { Wire } from '@/features/bill/wire'
import { storage } from '@/platform/storage'
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import type { MoneyBill } from '@rules/bill/money'
import { beforeEach, expect, test } from 'vitest'
import { balanceDefinition, ofAccount, ofPartner } from './adjustments'
import { feeDefinition } from './fees'
import { transferDefinition } from './transfer'

/** The replies are those of another server: they lack the fields that only the server of this application adds. */

beforeEach(() => storage.set('account_book_id', 'B'))

/**
 * `change` may edit the bill in place or return another one. `stored` reads the reply again, so it
 * does not see edits made in place. The detour through JSON drops undefined fields, as a JSON
 * request body would.
 */
function resaved(definition: BillDefinition<MoneyBill>, reply: Wire, change: (bill: MoneyBill) => MoneyBill | void) {
  const bill = definition.read(reply)
  return JSON.parse(JSON.stringify(definition.write(change(bill) ?? bill, {}, () => definition.read(reply))))
}

const words = { way: '付款', item: '费用', line: '费用', paid: '付出金额', debt: '应付款' }
const expenses = feeDefinition({ kind: billKinds[billTypes.expense], costNameType: '1', words })
/**
 * The rebate comes as text and the partner as null; `orderId` is a field of the line that only
 * `passthrough` keeps.
 */
const expense = {
  costOrderPage: {
    id: 'h',
    orderNumber: 'N1',
    orderStatus: '0',
    payTime: '2026-03-01',
    isReplacementOrder: 0,
    bankId: 'a',
    hmxCompanyId: null,
    sysUserId: 's',
    rebatePrice: '0.10',
    remark: null,
    createBy: 'admin',
    hmxGeneralCostOrderInfoList: [{ id: 'l', costNameId: 'n', costName: '房租', price: '5.00', orderId: 'h' }],
  },
}

test('saving an expense sends back all fields of the reply, and saving a copy sends no ids', () => {
  // In floating point 0.3 - 0.1 is 0.19999999999999998, so the `payPrice` of 0.2 expected below
  // holds only if the amounts are computed exactly.
  const body = resaved(expenses, expense, ({ lines }) => void (lines[0].amount = 0.3))
  expect(body).toMatchObject({
    id: 'h',
    orderType: '27',
    payTime: '2026-03-01',
    isReplacementOrder: '0',
    createBy: 'admin',
    bankId: 'a',
    allPrice: 0.3,
    rebatePrice: 0.1,
    payPrice: 0.2,
    hmxAccountBookId: 'B',
    hmxGeneralCostOrderInfoList: [{ id: 'l', orderId: 'h', costNameId: 'n', price: 0.3, hmxAccountBookId: 'B' }],
  })
  // The partner of null ends up undefined in `write`, and JSON leaves it out.
  expect(body).not.toHaveProperty('companyId')
  // The pattern finds the ids of the bill and its line, and the bill number, wherever they stand
  // as whole strings.
  expect(JSON.stringify(resaved(expenses, expense, (bill) => copyOf(bill, expenses)))).not.toMatch(/"(h|l|N1)"/)
})

const transfer = {
  hmxTransferOrder: {
    id: 'h',
    createOrderDate: '2026-03-01',
    isSupplement: '0',
    outBankId: 'a',
    commissionPrice: 2,
    appendix: '备',
    hmxTransferOrderInfoList: [{ id: 'l', inBankId: 'b', inBankId_dictText: '银行', inPrice: 100 }],
  },
}

test('a transfer sends its date in two fields, its lines without ids, and the fee within the outgoing amount', () => {
  // With the fee of 2, the new amount of 150 makes the `outPrice` of 152.
  const body = resaved(transferDefinition, transfer, ({ lines }) => void (lines[0].amount = 150))
  expect(body).toMatchObject({
    id: 'h',
    isSupplement: '0',
    createOrderDate: '2026-03-01',
    transferDate: '2026-03-01',
    appendix: '备',
    outBankId: 'a',
    outPrice: 152,
    commissionPrice: 2,
  })
  // `toEqual` also refuses extra fields, so the id `l` of the line must be gone.
  expect(body.hmxTransferOrderInfoList).toEqual([
    { inBankId: 'b', inBankName: '银行', inPrice: 150, remark: '', hmxAccountBookId: 'B' },
  ])
})

test('the paper of a back-dated transfer names its date and the time at which it was entered', () => {
  const entered = '2026-03-04 18:20:00'
  const bill = transferDefinition.read({ hmxTransferOrder: { ...transfer.hmxTransferOrder, createTime: entered } })
  const { head } = transferDefinition.printData!(bill, () => bill)
  expect(head).toMatchObject({ transferDate: '2026-03-01', createOrderDate: entered })
})

test('a transfer is not saved if its source account is also the account of a line', async () => {
  // The line pays into account `b`, so this source makes the two equal. The rights below are
  // granted so that the earlier checks pass and the last one gives the refusal.
  const bill = { ...transferDefinition.read(transfer), bankId: 'b', isSupplement: false }
  const may = { XinZeng: true, XiuGai: true } as Parameters<typeof firstRefusal>[2]
  expect(await firstRefusal(transferDefinition.checks, bill, may)).toBe('转出账户与转入账户不能相同！')
})

test.for([
  [22, ofPartner, 'orderType', 'companyId', 'feeTypeName', 'feeMoney'],
  [19, ofAccount, 'billType', 'accountId', 'changeTypeName', 'changeMoney'],
] as const)('an edited adjustment %i sends all lines, and lists the changed ones', ([type, owner, ...names]) => {
  const [typeKey, ownerKey, name, amount] = names
  const infoList = ['A', 'B', 'C'].map((id) => ({ id, [name]: id, [amount]: 100, mainId: 'h' }))
  const reply = { id: 'h', billNumber: 'N1', billStatus: '0', remark: '对账', [ownerKey]: 'o', infoList }
  const body = resaved(balanceDefinition({ kind: billKinds[type], owner, nameTitle: '' }), reply, ({ lines }) => {
    lines[1].amount = 20.5
    lines[2] = { id: '', subject: '', name: 'D', amount: 1, remark: '' }
  })
  // 100 + 20.5 + 1 gives 121.50. A is unchanged and so missing from `updateList`. A line without
  // an id took the place of C, so C counts as deleted and D as new.
  expect(body).toMatchObject({
    id: 'h',
    [typeKey]: String(type),
    [ownerKey]: 'o',
    totalMoney: '121.50',
    summary: '[A,100];[B,20.5];[D,1]',
    infoList: [{ id: 'A', mainId: 'h' }, { id: 'B' }, { [name]: 'D' }],
    updateList: [{ id: 'B', [amount]: 20.5, [`${amount}Show`]: '20.50' }],
    deleteList: [{ id: 'C' }],
  })
  expect(body.insertList).toEqual([{ [name]: 'D', [amount]: 1, [`${amount}Show`]: '1.00', remark: '' }])
})

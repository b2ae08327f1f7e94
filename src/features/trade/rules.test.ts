/*
 * Checks the rules of trade bills without a page: how a line computes its prices, how much the
 * stock allows, what a copy keeps, what stops a bill from being saved, and what the More menu
 * offers. The tests share a sold line as their base and override only the fields that matter to
 * the case. The menu test depends on the rights that it puts into storage first.
 */
import { storage } from '@/platform/storage'
import { expect, test } from 'vitest'
import { tradeChecks, firstRefusal } from './checks'
import type { BillDefinition } from './definition'
import { changeLine, changePrice, withinStock } from '@/features/lines/lines'
import { changeMoreOperation } from './more'
import { copyOf, newBill } from './newBill'
import type { TradeBill, BillLine } from '@rules/bill/types'

/**
 * Has only the fields that these rules need, hence the cast. Its terms give 100 * 90% = 90, with
 * 13% tax 101.7, and for 3 pieces 305.1, of which 35.1 is tax.
 */
const line = (more: Partial<BillLine> = {}) =>
  ({
    id: 'x',
    side: 'out',
    goodsId: '1',
    goodsNatureId: '1',
    number: 3,
    unitScale: 1,
    useNumber: 100,
    salePrice: 100,
    discountRate: 90,
    taxRate: 13,
    specialFunctionType: '',
    attributeOrderInfoRequest: [],
    serialNumberList: [],
    ...more,
  }) as unknown as BillLine

test('a line follows its terms, and a typed price leads back to them', () => {
  const sold = line()
  changeLine(sold, {})
  expect(sold).toMatchObject({ discountUnitPrice: 90, taxUnitPrice: 101.7, taxPrice: 35.1, allPrice: 305.1 })
  // A gift costs nothing, but its tax stays as computed.
  changeLine(sold, { isGive: true })
  expect(sold).toMatchObject({ allPrice: 0, taxPrice: 35.1 })

  // The way back from the price with tax: 113 / 1.13 = 100, and 3 * 113 = 339.
  const typed = line({ discountRate: 100 })
  changePrice(typed, 'taxUnitPrice', '113')
  expect(typed).toMatchObject({ salePrice: 100, discountUnitPrice: 100, allPrice: 339 })
})

// Stock counts in the base unit, so 15 pieces are 15 / 6 = 2.5 boxes. Negative stock allows 0, and
// goods of nature '2' are not limited by stock.
test.each([
  ['more than there is', { number: 5, useNumber: 3 }, 3],
  ['in boxes of six', { number: 3, unitScale: 6, useNumber: 15 }, 2.5],
  ['nothing left', { number: 1, useNumber: -2 }, 0],
  ['a service', { number: 5, useNumber: 0, goodsNatureId: '2' }, 5],
])('the stock allows: %s', (_case, given, most) => expect(withinStock(line(given))).toBe(most))

test('a copy takes nothing of the past of its bill along', () => {
  const serials = line({ specialFunctionType: '2', serialNumberList: [{ id: '7' }], callDocumentId: '9' })
  const colors = line({ specialFunctionType: '1', attributeOrderInfoRequest: [{ id: '4', number: 3 } as never] })
  const audited = newBill({ id: '8', orderNumber: 'A1', status: 5, date: '2020-01-01', lines: [serials, colors] })
  const copy = copyOf(audited)
  expect(copy).toMatchObject({ id: '', orderNumber: '', status: 66, date: newBill().date })
  // Serial numbers belong to single pieces and cannot be copied, so that line falls to 0. The
  // colour line keeps its quantity of 3 and loses only the ids.
  expect(copy.lines).toMatchObject([
    { id: '', number: 0, serialNumberList: [], callDocumentId: '' },
    { id: '', number: 3, attributeOrderInfoRequest: [{ id: '', number: 3 }] },
  ])
  // The copy must clone the nested entries. Clearing the ids in shared ones would damage the bill
  // that was copied.
  expect(audited.lines[1].attributeOrderInfoRequest[0].id).toBe('4')
})

const money = { paid: '本次收款', paidName: '本次收款金额', dueName: '应收金额', carried: '物流代收' }
const checks = tradeChecks({ partner: '客户', storehouse: '出货仓库', money } as BillDefinition)
/**
 * Passes all checks with 80 due, so each case below fails only through what it overrides.
 */
const good = { hmxCompanyId: '1', hmxStorehouseId: '1', lines: [line({ allPrice: 80 })] }
const logistics = { hmxExpressId: '', expressNumber: '', expressPayStatus: false, accounts: [] }

// An empty string means that nothing is refused. The limits are missed by 1 where possible: 81
// against 80, or 50 + 31 = 81 for payment and carrier together. The order of the checks matters as
// well: a payment of 75 against 80 - 10 = 70 has no account either, but is refused for its amount.
test.each<[Partial<TradeBill>, string]>([
  [{}, ''],
  [{ hmxCompanyId: '' }, '客户不能为空，请选择！'],
  [{ hmxStorehouseId: '' }, '出货仓库不能为空，请选择！'],
  [{ lines: [] }, '商品不能为空，请选择商品！'],
  [{ lines: [line(), line({ number: 0 })] }, '第2个商品数量不能为0！'],
  [{ rebate: 81 }, '整单优惠金额不能大于合计金额'],
  [{ rebate: 10, paid: 75 }, '本次收款金额不能大于应付金额'],
  [{ paid: 50 }, '本次收款金额不为0时账户信息不能为空'],
  [{ logistics: { ...logistics, expressPrice: 5, expressPayPrice: 0 } }, '物流运费不为0，请选择物流公司！'],
  [{ logistics: { ...logistics, expressPrice: 0, expressPayPrice: 5 } }, '代收金额不为0，请选择物流公司！'],
  [
    { logistics: { ...logistics, hmxExpressId: '1', expressPrice: 0, expressPayPrice: 81 } },
    '物流代收金额不能大于应收金额',
  ],
  [
    {
      paid: 50,
      accounts: [{ bankId: '1', bankName: '现金', price: 50 }],
      logistics: { ...logistics, hmxExpressId: '1', expressPrice: 0, expressPayPrice: 31 },
    },
    '物流代收金额和本次收款金额不能大于应收金额',
  ],
])('what a bill may not be saved with (%#)', (given, refusal) => {
  expect(firstRefusal(checks, newBill({ ...good, ...given }))).toBe(refusal)
})

test('the More menu follows status, rights and what is out of use', () => {
  // The second bill has an empty list of rights, so what it still offers needs none of them.
  storage.set('userPermissions', { 销售出库: ['cancel', 'de-approval', 'red-flush', 'print'], 销售换货: [] })
  const offered = (...given: Parameters<typeof changeMoreOperation>) =>
    changeMoreOperation(...given)
      .filter(({ disable }) => !disable)
      .map(({ text }) => text)
      .join()
  const steps = '上一单,下一单'
  expect(offered('orderTransactions', 66, '销售出库')).toBe(`单据扩展属性,${steps}`)
  // The status may come as text or as a number; this case passes '5', and the later ones pass 5.
  expect(offered('orderTransactions', '5', '销售出库')).toBe(`反审,红冲,复制单据,办理过程,单据核对,${steps},打印`)
  expect(offered('orderTransactions', 25, '销售出库')).toContain('作废')
  expect(offered('orderTransactions', 5, '销售出库', false)).toBe(steps)
  expect(offered('orderTransactions', 5, '销售换货')).toBe(`复制单据,办理过程,${steps}`)
  expect(offered('payment', 5, '一般费用单')).toBe(`复制单据,办理过程,${steps}`)
  expect(offered('faPiao', 5)).toBe(`打印,${steps}`)
})

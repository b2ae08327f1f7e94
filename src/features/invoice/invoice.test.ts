/*
 * Tests invoices from picking bills to saving. The pure functions for allocating and splitting
 * amounts are tested with tables of numbers. A definition made for one register then reads, checks
 * and writes a sample reply, and the last tests tick bills and render one as it is offered to the
 * user.
 */
import { firstRefusal } from '@/features/bill/checks'
import { expect, test } from 'vitest'
import { h } from 'vue'
import { renderToString } from 'vue/server-renderer'
import { invoiceDefinition } from './definition'
import { allocated, amountsOf, entryOf } from './invoice'
import { entriesPicked, linesOf, invoiceSources, withMarks } from './entryChoice'
import PickedBill from './PickedBill.vue'

// In the first row, 100 of the 120 go to the first entry and the remaining 20 to the second, so
// the third gets 0 and loses its tick. In the last row, the entries with 0 and -5 open keep their
// 7 and use up nothing, which leaves all 10 for the third.
test.for([
  [120, [100, 50, 30], [100, 20, 0]],
  [200, [100, 50, 30], [100, 50, 30]],
  [0.3, [0.1, 0.2, 5], [0.1, 0.2, 0]],
  [10, [0, -5, 30], [7, 7, 10]],
] as const)('%d is allocated over the open amounts %j', ([amount, open, shares]) => {
  const entries = open.map((invoicableAmount) => entryOf({ invoicableAmount, nowInvoiceAmount: 7 }))
  expect(allocated(entries, amount)).toMatchObject(
    shares.map((share) => ({ nowInvoiceAmount: share, check: share > 0 })),
  )
})

// 113 at 13% is 100 net and 13 tax. The three entries of 0.04 show that tax is rounded on their
// sum: 0.12 contains about 0.0138, so 0.01, while rounding each entry would give 0. In the last
// row the full tax of the bill, 13, is taken off the 50, whatever the rate.
test.for([
  ['0', [113], [100, 13, 113]],
  ['0', [0.04, 0.04, 0.04], [0.11, 0.01, 0.12]],
  ['1', [50], [37, 13, 50]],
] as const)('way %s splits %j into net and tax', ([invoiceWay, amounts, [price, taxAmount, priceTaxTotal]]) => {
  const entries = amounts.map((nowInvoiceAmount) => entryOf({ nowInvoiceAmount, taxRate: 13, taxAmount: 13 }))
  expect(amountsOf({ invoiceWay, entries })).toEqual({ invoicePrice: priceTaxTotal, price, taxAmount, priceTaxTotal })
})

/**
 * Copies the sale price to another field, so that the save test can tell whether moreFields
 * reaches the entries.
 */
const register = invoiceDefinition({ type: 1, moreFields: ({ salePrice }) => ({ goodsPrice: salePrice }) })

/** A reply of another server: it lacks the fields that only the server of this application adds. */
const reply = {
  id: 'i',
  invoiceStatus: null,
  invoiceTime: '2026-03-01',
  invoiceNumber: 'FP1',
  invoiceType: '2',
  invoiceWay: '0',
  hmxCompanyId: 'c',
  hmxCompanyId_dictText: '甲',
  departId: 'd',
  sysUserId_dictText: '乙',
  hmxInvoiceInfoList: [{ id: 'e', orderId: 'o', salePrice: 50, taxRate: '13', nowInvoiceAmount: '113.00' }],
}

// The reply has no amounts in its head, so the expected 113, 100 and 13 can only come from its
// single entry of 113.00 at 13%.
test('saving an invoice sends back all its fields, with the amounts computed from its entries', () => {
  const invoice = { ...register.read(reply), invoiceNumber: 'FP2' }
  expect(register.write(invoice, {}, () => invoice)).toMatchObject({
    id: 'i',
    type: '1',
    invoiceNumber: 'FP2',
    invoiceTime: '2026-03-01',
    departId: 'd',
    departmentId: '',
    hmxCompanyName: '甲',
    sysUserId_dictText: '乙',
    invoicePrice: 113,
    price: 100,
    taxAmount: 13,
    hmxInvoiceInfoList: [{ id: 'e', orderId: 'o', goodsPrice: 50, nowInvoiceAmount: 113, check: true }],
  })
})

// Each row is laid over the invoice after it was read, so its amounts are not computed again and
// can contradict the entry of 113. An entry made from an empty row has the amount 0.
test.for([
  [{ invoicePrice: '' }, '开票金额不能为空！'],
  [{ invoicePrice: '0' }, '开票金额必须大于0！'],
  [{ invoicePrice: '113.01' }, '开票金额不等于明细金额，请重新输入！！！'],
  [{ entries: [entryOf({})] }, '请填写有效的本次开票金额！'],
  [{ invoiceWay: '2', priceTaxTotal: 112.99 }, '开票金额不等于价税合计金额，请输入！！！'],
  [{ invoiceWay: '2', invoicePrice: '113.00' }, undefined],
] as [object, string?][])('the check before an invoice with %j is saved', async ([changes, refusal]) => {
  const may = { XinZeng: true, XiuGai: true } as Parameters<typeof firstRefusal>[2]
  expect(await firstRefusal(register.checks, { ...register.read(reply), ...changes }, may)).toBe(refusal)
})

test('only the ticked lines of ticked and audited bills become entries', () => {
  const [from] = invoiceSources
  // With 50 a piece at 13%, the line of 2 pieces has 13 tax and the line of 0 pieces has none.
  const hmxBuyOrderInfoList = [2, 0].map((number) => ({ id: `l${number}`, salePrice: 50, taxRate: 13, number }))
  const head = { id: 'o', createTime: 't', putTime: '2026-03-01', allPrice: 113, invoicableOrderAmount: null }
  const bill = withMarks({ ...head, buyOrderStatus_dictText: '已审核', hmxBuyOrderInfoList }, from)
  linesOf(bill, from).forEach((line) => (line.check = true))
  // Both lines are ticked, but their bill is not, so they do not count yet.
  expect(entriesPicked([bill], from, '0')).toBe('请至少选择一个商品')

  bill.check = true
  expect(entriesPicked([bill], from, '0')).toMatchObject([
    { orderId: 'o', orderInfoId: 'l2', orderTime: '2026-03-01', taxAmount: 13, invoiceCategory: 1 },
    { orderInfoId: 'l0', taxAmount: 0 },
  ])
  const [whole] = entriesPicked([bill], from, '1')
  // The bill's open amount is null, so its total of 113 is used instead.
  expect(whole).toMatchObject({ orderId: 'o', invoicableAmount: 113, invoicedAmount: 0, invoiceCategory: 0 })
  expect(whole).not.toHaveProperty('id')
  expect(entriesPicked([{ ...bill, buyOrderStatus_dictText: '待审核' }], from, '1')).toContain('才可以选择')
})

test('a bill that was entered late is offered with its own date', async () => {
  const dates = { createOrderDate: '2026-04-02 09:00:00', putTime: '2026-03-01', outTime: '2026-03-01' }
  // Each source keeps its date in a different field, so both have to be rendered.
  for (const from of invoiceSources) {
    const offered = await renderToString(
      h(PickedBill, { bill: withMarks(dates, from), from, layout: {} as never, byGoods: true }),
    )
    expect(offered).toContain('2026-03-01')
    expect(offered).not.toContain('2026-04-02')
  }
})

/*
 * Checks how a bill becomes the form its partner sees: capital numerals, goods lists, totals,
 * texts on rebates and payments, the link, and the page breaks. The cases reuse two sample bills
 * and often swap only the bill type, so the same lines show how each type treats them. One helper
 * fixes both parties, and the rebate cases pass its result on to the row layout, so they cover
 * both steps together.
 */
import type { PrintData } from '@/features/print/printedBill'
import { purchase, sale } from '@/features/print/testing'
import { storage } from '@/platform/storage'
import { sharedRows } from '@rules/bill/shared'
import { expect, onTestFinished, test, vi } from 'vitest'
import { paginate } from './paginate'
import { inSpreadsheet, linkText, onPoster, sharedBill, toChinese } from './sharedBill'

/**
 * The null avatar must come out as '' and the null city must leave no trace in the address. The
 * partner has no companyPhone, so the landline is used.
 */
const business = { companyName: '青禾', phoneNumber: '0571', address: '文三路', avatar: null }
const partner = { companyName: '城北', companyLandline: '010', provinceName: '浙江省', cityName: null, address: '1号' }
const shared = (bill: PrintData, wording = inSpreadsheet) => sharedBill(bill, business, partner, wording)

// A number goes straight to the numerals, so 0 has words, but the text '0.00' has none. Asterisks
// become NaN, which must give '' too.
test.each<[number | string, string]>([
  [0, '零元整'],
  ['0.00', ''],
  ['1,234.50', '壹仟贰佰叁拾肆元伍角整'],
  ['-1,234.50', '负壹仟贰佰叁拾肆元伍角整'],
  ['￥ 10.00', '壹拾元整'],
  ['******', ''],
])('%j in capitals', (amount, words) => expect(toChinese(amount)).toBe(words))

test('a shared delivery has its own fields, both parties, and formatted figures', () => {
  // The spreads leave the sample unchanged for the other tests. The total stays 687.25, although
  // the gift's line shows a mark instead of its amount.
  const gift = { ...sale, lines: [sale.lines[0], { ...sale.lines[1], isGive: true }] }
  expect(shared(gift)).toMatchObject({
    id: '1',
    hmxCompanyId: '7',
    documentType: 'xsckd',
    billDate: '2026-03-04',
    createName: '林晓青',
    companyName: '青禾销售出库单',
    companyPhone: '0571',
    companyAddress: '文三路',
    clientAvatar: '',
    clientText: '客户：城北',
    clientPhone: '客户电话：010',
    clientAddress: '客户地址：浙江省1号',
    allPrice: '687.25',
    allPriceChinese: '陆佰捌拾柒元贰角伍分',
    allPrice1: '0.00',
    diffPriceChinese: '',
    goodsList: [
      { bianhao: 1, goodsName: '冲击钻', number: '2.00', taxUnitPrice: '299.00', allPrice: '598.00' },
      { bianhao: 2, allPrice: '[赠品]' },
    ],
    goodsList1: [],
  })
  expect(shared(gift, onPoster).goodsList[1].allPrice).toBe('【赠品】')
})

test.each([
  ['采购订单', '供应商：城北 2+0 687.25 0.00 0.00'],
  ['其他入库单', '供应商：城北 2+0 687.25 0.00 0.00'],
  ['其他出库单', '客户：城北 2+0 687.25 0.00 0.00'],
  ['采购换货单', '供应商：城北 1+1 598.00 89.25 501.50'],
  ['销售换货单', '客户：城北 1+1 598.00 89.25 -508.75'],
])('the lists and totals of %s', (billType, expected) => {
  const bill = shared({ ...purchase, billType })
  const lists = `${bill.goodsList.length}+${bill.goodsList1.length}`
  expect([bill.clientText, lists, bill.allPrice, bill.allPrice1, bill.diffPrice].join(' ')).toBe(expected)
})

const withoutRebate = { ...sale, head: { ...sale.head, orderDiscountPrice: 0, receivablePrice: 687.25 } }

const withHead = (bill: PrintData, head: object) => ({ ...bill, head: { ...bill.head, ...head } })
const partlyPaid = { rebatePrice: 0, receivablePrice: 687.25, owePrice: 187.25 }

// The paid amount is what is due less what is owed and carried: 687.25 − 87.25 − 100.00 = 500.00.
// Signs are kept on an exchange: −508.75 + 8.75 = −500.00.
test.each<[string, PrintData, string]>([
  ['销售出库单', sale, '产品合计：687.25 整单优惠：7.25 应收金额：陆佰捌拾元整 680.00'],
  ['销售退货单', sale, '产品合计：687.25 整单优惠：7.25 应退金额：陆佰捌拾元整 680.00'],
  ['采购订单', purchase, '产品合计：687.25 整单优惠：7.25 应付金额：陆佰捌拾元整 680.00'],
  ['采购换货单', purchase, '换入产品合计：598.00 换出产品合计：89.25 整单优惠：7.25 换货差额合计：501.50'],
  ['销售出库单', withoutRebate, '产品合计：687.25'],
  ['其他入库单', purchase, '产品合计：687.25'],
  [
    '销售出库单',
    withHead(withoutRebate, { owePrice: 87.25, expressPayPrice: 100 }),
    '产品合计：687.25 已收金额：500.00，物流代收：100.00 未收金额：捌拾柒元贰角伍分 87.25',
  ],
  [
    '采购订单',
    withHead(purchase, partlyPaid),
    '产品合计：687.25 预付定金：500.00 未付金额：壹佰捌拾柒元贰角伍分 187.25',
  ],
  [
    '销售换货单',
    withHead(withoutRebate, { receivablePrice: -508.75, owePrice: -8.75 }),
    '换入产品合计：598.00 换出产品合计：89.25 换货差额合计：-508.75 已收金额：-500.00 未收金额：负捌元柒角伍分 -8.75',
  ],
])('%s shows what is due after its rebate, and what is left of it', (billType, data, expected) => {
  const rows = sharedRows(shared({ ...data, billType }, onPoster), billType.includes('换货'))
  const totals = rows.flatMap((row) => ('total' in row ? row.total : []))
  // Empty texts and those with 合计金额 are dropped, so the expected strings hold only the remaining
  // totals, in row order.
  expect(totals.filter((text) => text && !text.includes('合计金额')).join(' ')).toBe(expected)
})

test.each([
  ['/api', '青禾销售出库单https://here/share/tables.html?from=xsckd&aid=9&bid=1 点击链接直接打开'],
  ['https://unknown/api', '青禾销售出库单 点击链接直接打开'],
])('the link to a bill on %s', (server, text) => {
  // The stub must precede linkText, which looks up the known servers on each call.
  vi.stubGlobal('origin', 'https://here')
  onTestFinished(() => void vi.unstubAllGlobals())
  storage.set('account_book_id', '9')
  expect(linkText(sale, business, server)).toBe(text)
})

test.each([
  ['that fit on one page', [30, 30, 40], '0-3'],
  ['that need several pages', [40, 40, 40, 40, 40, 10, 10], '0-2 2-4 4-7'],
  ['of which the last ones stay together', [40, 40, 10, 20], '0-2 2-4'],
  ['that are higher than a page', [150, 10, 10], '0-1 1-3'],
])('the pages for rows %s', (_, heights, pages) => {
  // Pages are 100 high and the last 2 rows stay together. With 40, 40, 10, 20 the third row would
  // still fit at 90, but it moves on with the fourth. The end of a range is exclusive.
  const ranges = paginate(heights, 100, 2)
  expect(ranges.map((range) => range.join('-')).join(' ')).toBe(pages)
})

import { readPaper, lineText } from '@/common/print/testing'
import { readyToPrint } from '@/features/print/figures'
import type { PrintData } from '@/features/print/printedBill'
import type { PreviewDefinition } from '@/features/print/receipt/preview'
import { addDefaultTemplate } from '@/features/print/template/defaults'
import { entriesOf, type Template } from '@/features/print/template/template'
import { balance, fees, invoice, picking, purchase, sale, settlement, transfer } from '@/features/print/testing'
import { loss } from '@/features/stock/lossAndOverflow'
import { Bluetooth } from '@/platform/bluetooth'
import { storage } from '@/platform/storage'
import { blankBill } from '@rules/bill/blank'
import { beforeEach, expect, test, vi } from 'vitest'
import stock from './kuCunDanPrintTemplate/kuCunDanPrintTemplate'
import money from './printSettlement/index'
import production from './productionManage/printPreview/index'
import purchases from './purchaseBills/purchasePreview/purchasePreview'
import sales from './salesBills/printPreview/index'
import adjustments from './tiaozhengPrintTemplate/tiaozhengPrintTemplate'

let sent: number[] = []
// Vitest lifts this mock above the declaration of `sent`. That works because the variable is
// touched only when something is printed, and the assignment is made within the call, so nothing
// needs to be awaited before reading it.
vi.mock('@/common/print/send', () => ({ sendToPrinter: async (bytes: number[]) => void (sent = bytes) }))
// With `previewPage` returning its argument, the default export of a page is the definition
// itself.
vi.mock('@/features/print/receipt/preview', () => ({ previewPage: (definition: unknown) => definition }))

beforeEach(() => {
  // Months count from zero, so this is 5 March 2026, 10:04:09. A fixed clock keeps printed times
  // equal between runs.
  vi.setSystemTime(new Date(2026, 2, 5, 10, 4, 9))
  // This permission lets the user see costs. The tests for hidden costs empty the list again.
  storage.set('menuPermissions', ['查看商品成本价及经营数据'])
  storage.set('account_book', { companyName: '青禾五金' })
})

/** The texts of a bill on its preview page (`shown`) and on paper (`printed`). */
function receipt(page: unknown, source: PrintData, edit?: (template: Template) => void) {
  const { read, screen, print } = page as PreviewDefinition
  const [ready, template] = [readyToPrint(source), addDefaultTemplate(source.billType)]
  // The edit comes before printing and showing, so both outputs use the same changed template.
  edit?.(template)
  // The bill is put into storage and also passed as params and queryData, so a page finds it in
  // whichever place it reads.
  storage.set('printData', ready)
  const bill = read({ params: ready, queryData: ready })!
  print(bill, template, Bluetooth.BLEInformation)
  const paper = readPaper(sent)
  // Cells are joined by "|", and a row with neither cells nor text, such as a divider, becomes
  // "-".
  const shown = screen(bill, template).map((row) =>
    'cells' in row ? row.cells.join('|') : 'text' in row ? row.text : '-',
  )
  // Dashed lines of any length shrink to one "-" in `printed`, so expectations do not depend on
  // the paper width. `paper` keeps the full lines.
  return {
    paper,
    printed: paper.map((line) => lineText(line).replace(/^-+$/, '-')).join(' / '),
    shown: shown.join(' / '),
  }
}

/**
 * Copies a bill under another type, with head fields laid over the existing ones. An empty type is
 * a placeholder for cases where the test sets the type later.
 */
const as = (billType: string, bill: PrintData, head = {}) => ({ ...bill, billType, head: { ...bill.head, ...head } })

/**
 * Sets every column of the table: those named are shown and all others are hidden.
 */
const showColumns = (template: Template, ...fields: string[]) =>
  entriesOf(template[4]).forEach((column) => (column.morenState = fields.includes(column.props)))

test.each([
  ['a sale', sales, sale],
  ['a purchase', purchases, purchase],
  ['a transfer of goods', stock, transfer],
  ['an adjustment', adjustments, balance],
  ['a settlement', money, settlement],
  ['fees', money, fees],
  ['an invoice', money, invoice],
  ['a picking', production, picking],
])('%s is shown and printed by its default template', (_, page, bill) => {
  const { printed, shown } = receipt(page, bill)
  // One row per line keeps the differences in a snapshot readable.
  expect(`${printed.replaceAll(' / ', '\n')}\n\n${shown.replaceAll(' / ', '\n')}`).toMatchSnapshot()
})

test.each([
  [sales, sale],
  [purchases, purchase],
])('a unit price of a few cents is not rounded on receipts (%#)', (page, bill) => {
  // 3000 pieces at 0.035 make 105. A price rounded to 0.04 would suggest 120 and contradict the
  // amount.
  const lines = [{ ...bill.lines[0], taxUnitPrice: 0.035, number: 3000, allPrice: 105 }]
  const { printed, shown } = receipt(page, { ...bill, lines })
  expect(printed).toContain('0.0350 @200 3000台 @280 105.00')
  // The unit is optional here because the preview may show the bare number.
  expect(shown).toMatch(/0\.0350\|3000台?\|105\.00/)
})

test.each([
  [sales, sale],
  [purchases, purchase],
  [stock, as('其他入库单', purchase)],
])('a receipt explains the amount of each line, and names a gift (%#)', (page, bill) => {
  const line = { ...bill.lines[0], salePrice: 12.8, goodsPrice: 12.8, taxRate: 13, taxUnitPrice: 13.74, number: 4 }
  // Four pieces at 13.74 make 54.96. The gift repeats the price but costs nothing, so the total
  // stays 54.96.
  const lines = [
    { ...line, allPrice: 54.96 },
    { ...line, isGive: true, allPrice: 0 },
  ]
  const plain = receipt(page, { ...bill, lines })
  expect(plain.printed).toMatch(/13\.74.*54\.96.*13\.74.*赠品.*合计：.* 54\.96/)
  expect(plain.shown).toMatch(/13\.74.*54\.96.*13\.74.*赠品.*54\.96/)
  expect(plain.printed).not.toContain('27.48')
  // Only the net price and the tax rate are shown now. The stock page is left out of this check.
  const taxed = receipt(page, { ...bill, lines }, (template) => showColumns(template, 'salePrice', 'taxRate'))
  if (page !== stock) expect(taxed.printed).toMatch(/12\.80 @280 13/)
})

// The first two cases differ on purpose: a sales receipt has a divider between its two lists, a
// purchase receipt has none. The 盘点单 case leaves `orderNumber` empty, so its number has to come
// from `serialNumber`.
test.each<[string, unknown, PrintData, string]>([
  ['销售换货单', sales, sale, '换入合计 @200 2 @280 598.00 / - / 换出明细： / 自攻螺丝,SP002'],
  ['采购换货单', purchases, purchase, '换入合计 @200 2 @280 598.00 / 换出明细： / 自攻螺丝,SP002'],
  ['采购订单', purchases, as('', purchase, { purchaseOrderPrice: 12 }), '应付金额：12.00'],
  ['采购退货单', purchases, purchase, '本次退款：500.00'],
  ['拆装单', stock, transfer, '合计： @200 2 @280 421 / 拆后明细: / 自攻螺丝,SP002'],
  ['盘点单', stock, as('', transfer, { orderNumber: '', serialNumber: 'PDD1' }), '单据编号：PDD1'],
  [
    '转账单',
    money,
    { ...fees, lines: [{ inBankId_dictText: '工行', inPrice: 5 }] },
    '费用名称 @220 金额 / 工行 @220 5',
  ],
  [
    '生产退料单',
    production,
    as('', picking, { hmxInDeptId_dictText: '装配组', hmxStorehouseId_dictText: '总仓' }),
    '退料部门：装配组 / 入库仓库：总仓',
  ],
])('a receipt for %s has its special fields', (type, page, bill, expected) => {
  expect(receipt(page, as(type, bill)).printed).toContain(expected)
})

// On 110 mm paper purchases have 66 dashes where sales have 48, though their columns start at the
// same positions. A width of 76, which is none of 58, 80 and 110, still gets a layout, with 31
// dashes.
test.each([
  ['80', sales, sale, 48, '商品名称 @140 单价 @280 数量 @420 金额'],
  ['110', sales, sale, 48, '商品名称 @160 单价 @340 数量 @500 金额'],
  ['110', purchases, purchase, 66, '商品名称 @160 单价 @340 数量 @500 金额'],
  ['80', adjustments, balance, 48, '费用名称 @140 金额 @280 摘要'],
  ['110', money, fees, 48, '费用名称 @340 金额'],
  ['76', money, fees, 31, '费用名称 @220 金额'],
])('paper of %s mm has its own line length and column positions (%#)', (width, page, bill, dashes, header) => {
  storage.set('paperWidth', width)
  // Both lines must occur somewhere on the paper; their order and the other lines do not matter.
  expect(receipt(page, bill).paper.map(lineText)).toEqual(expect.arrayContaining(['-'.repeat(dashes), header]))
})

test('the template decides which fields are printed, and in which font', () => {
  const { paper, printed } = receipt(sales, sale, (template) => {
    showColumns(template, 'number', 'taxRate', 'remark')
    Object.assign(template[1].titleStyle, { size: 34, underline: true })
    // The first head entry is switched off, so the bill number has to follow the divider directly.
    entriesOf(template[2])[0].selected = false
    Object.assign(template[7], { remark: '当面点清\n概不退换', showTime: false })
    Object.assign(template[8].qrList[1], { selected: true, url: 'https://example.com/a.png' })
  })
  expect(paper[0]).toMatchObject({ scale: [3, 3], underline: true, bold: true, centred: true, spacing: 100 })
  // A line below the title is back at normal size, aligned left and without underline, so the
  // style of the title does not run on.
  expect(paper[3]).toMatchObject({ scale: [1, 1], underline: false, bold: true, centred: false, spacing: 64 })
  expect(printed).toContain('- / 单据编号')
  // A tax rate of zero is printed as 0 and not left blank, and the remark of a line gets a row of
  // its own before the next goods.
  expect(printed).toContain('@200 2台 @280 0 / 备注：带箱 / 自攻螺丝')
  // The line break in the remark gives two rows. No time is printed, and the QR code comes last,
  // followed by its caption.
  expect(printed).toMatch(/当面点清 \/ 概不退换 \/ - \/ 欢迎下次光临 \/ \[QR https:\/\/example.com\/a.png] \/ 小程序$/)
})

test('a hidden column of an adjustment leaves its place empty', () => {
  const { printed } = receipt(adjustments, balance, (template) => showColumns(template, 'feeTypeName', 'remark'))
  // 220 is the third column position of 58 mm paper. The amount would start at 120, and the remark
  // does not move up into its place.
  expect(printed).toContain('费用名称 @220 摘要 / 抹零 @220 二月')
})

// Takes a long name, large figures and a bigger font, and checks the layout against the dots
// available on each width.
test.each([
  ['58', 384],
  ['80', 576],
  ['110', 832],
])('on paper of %s mm everything fits, and no figure is broken', (width, dots) => {
  storage.set('paperWidth', width)
  const name = '三百零四不锈钢内六角圆柱头螺钉加长加厚型工业专用整箱装'
  const figures = { taxUnitPrice: 1234567.5, number: 10000.25, allPrice: 987654321.75, feeMoney: 987654321.75 }
  const lines = [{ ...sale.lines[0], ...figures, unit: '千克', goodsName: name, feeTypeName: name, remark: name }]
  const large = (template: Template) => void (template[1].tableBody.size = template[1].tableHead.size = 25)
  for (const [page, bill] of [
    [sales, sale],
    [purchases, purchase],
    [adjustments, balance],
  ] as const) {
    const { paper, printed } = receipt(page, { ...bill, lines }, large)
    // An adjustment has no unit price or quantity column, so only its amount is looked for.
    const whole = page === adjustments ? ['987654321.75'] : ['1234567.50', '10000.25千克', '987654321.75']
    // `end` is where a line stops, so the largest one must still lie within the paper.
    expect(Math.max(...paper.map(({ end }) => end))).toBeLessThanOrEqual(dots)
    // Each figure must be found as one whole piece. Names may wrap, but their last character must
    // still appear, which shows that nothing was cut off.
    expect(paper.flatMap(({ pieces }) => pieces.map(([, text]) => text))).toEqual(expect.arrayContaining(whole))
    expect(printed).toContain(name.at(-1))
  }
})

// On 58 mm the last colour is split after a "、", on 80 mm it moves to the next line as a whole. A
// pair such as 30×1 stays together in both cases.
test.each([
  ['58', '冲击钻,黑色：30×12、32×30  / 藏青：34×7 荧光黄：30×1、 / 32×2、34×3、36×4、38×5 / '],
  ['80', '冲击钻,黑色：30×12、32×30 藏青：34×7  / 荧光黄：30×1、32×2、34×3、36×4、38×5 / '],
])('on paper of %s mm, a long line is cut between colours, and never between a size and its pieces', (width, text) => {
  storage.set('paperWidth', width)
  const norms = '黑色：30×12、32×30 藏青：34×7 荧光黄：30×1、32×2、34×3、36×4、38×5'
  const { printed } = receipt(sales, { ...sale, lines: [{ ...sale.lines[0], goodsNumber: '', norms }] })
  expect(printed).toContain(text)
})

test('a bill that was entered late is shown and printed with its own date', () => {
  // Created on 5 March but dated 27 February: the receipt has to show the earlier date. The sales
  // order carries its date in `outTime`.
  const entered = { ...blankBill(), createOrderDate: '2026-03-05 09:30:00', isSupplement: true, date: '2026-02-27' }
  const late = loss.printData!({ ...loss.blank(), ...entered }, () => '')
  for (const { printed, shown } of [
    receipt(stock, late),
    receipt(sales, as('销售订单', sale, { outTime: '2026-02-27' })),
  ]) {
    expect(printed).toContain('单据日期：2026-02-27')
    expect(shown).toContain('单据日期： 2026-02-27')
  }
})

test('control characters in a name do not reach the printer', () => {
  const lines = [{ ...sale.lines[0], goodsName: 'A\x1b@\x1dV\n<b>¥😀', goodsNumber: '', norms: '' }]
  // Escape and group separator, which start printer commands, become spaces, and the line break
  // starts a new row. The yen sign turns into its full-width form and the emoji into a question
  // mark.
  expect(receipt(sales, { ...sale, lines }).printed).toContain('/ A @ V / <b>￥? ')
})

test.each([
  [purchases, purchase, /299|598|687|680/],
  [purchases, as('采购换货单', purchase), /299|598|89|680/],
  [stock, transfer, /210|421/],
  [production, picking, /299|598/],
])('costs are neither shown nor printed if the user may not see them (%#)', (page, bill, costs) => {
  storage.set('menuPermissions', [])
  const { printed, shown } = receipt(page, bill)
  expect(printed + shown).not.toMatch(costs)
  // Price and amount give way to six stars each, while the quantity between them stays readable.
  expect(printed).toMatch(/\*{6} @200 2台 @280 \*{6}/)
  // The amount due on a sale is no cost, so it is printed without the permission too.
  expect(receipt(sales, sale).printed).toContain('应收金额：680.00')
})

// The counterpart of the test above: without the permission, 299 and 598 must still be printed on
// these types of bill.
test('the prices on other outbound bills and production plans do not count as costs', () => {
  storage.set('menuPermissions', [])
  expect(receipt(stock, as('其他出库单', sale)).printed).toContain('@120 2台 @200 299 @280 598')
  expect(receipt(production, as('生产计划单', sale)).printed).toContain('@120 299 @200 2台 @280 598')
  expect(receipt(stock, as('其他出库单', sale)).printed).toContain('出库仓库：总仓')
})

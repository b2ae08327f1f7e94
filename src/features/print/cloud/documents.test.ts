/*
 * Draws sample bills with the server's own templates through `drawBill` and compares the words of
 * the finished page with what a reader of the paper should see. Markup is stripped first, so most
 * expectations hold text and cell borders, and a few check the raw HTML for escaping and
 * unbreakable pieces. The permissions in `storage` are shared state that decides whether amounts
 * are readable, so they are set again before each test. The last tests cover the choice between a
 * template id and a drawn page, and the amounts in capital numerals.
 */
import { storage } from '@/platform/storage'
import type { CloudTemplate } from '@rules/print/cloudTemplate'
import { beforeEach, expect, test, vi } from 'vitest'
import { cloudTemplatesOf } from '../../../../server/services/cloudTemplates'
import { readyToPrint } from '../figures'
import type { PrintData } from '../printedBill'
import { balance, fees, invoice, purchase, sale, settlement, transfer } from '../testing'
import { capitalWords } from '@/common/utils/capitalWords'
import { drawBill, jobContent } from './job'

// One test below empties this list, and without the reset later tests would find amounts masked.
beforeEach(() => storage.set('menuPermissions', ['查看商品成本价及经营数据']))

/**
 * There is no `companyPhone` here, so the expected 8800 also proves the fallback to the landline.
 */
const partners = [{ id: '7', companyName: '城北建材店', companyLandline: '8800', cityName: '杭州', address: '文三路' }]

/**
 * `edit` changes the parsed template before it is turned into text again, so a test can alter it
 * without touching the server's copy. The `!` assumes a readable template, as `drawBill` returns
 * undefined otherwise.
 */
function drawn(bill: PrintData, edit?: (template: CloudTemplate) => void) {
  const template = JSON.parse(cloudTemplatesOf(bill.billType, '青禾五金')[0].value)
  edit?.(template)
  return drawBill(readyToPrint(bill), JSON.stringify(template), partners)!
}

/** The text of a document, with a bar after each cell. */
const wordsOf = (html: string) =>
  html
    .replace(/^.*<body>/s, '')
    .replace(/<\/t[dh]>/g, '|')
    .replace(/<\/(div|tr)>/g, ' ')
    .replace(/<[^>]+>/g, '')
    .replace(/ +/g, ' ')

// In the first case the total of 687.25 less the rebate of 7.25 leaves 680.00 due. Its total row
// has fewer bars than a line of goods because the capitals take up three columns.
test.each<[string, PrintData, string[]]>([
  [
    '销售出库单',
    sale,
    [
      '：城北建材店 电话：8800 地址：杭州文三路',
      '1|冲击钻|13mm|台|2.00|299.00|598.00|带箱|',
      '合计|陆佰捌拾柒元贰角伍分|12.50||687.25|| |整单优惠|||7.25|| |应收金额：陆佰捌拾元整|||680.00||',
      '本次收款：500 备注： 附记：-',
    ],
  ],
  [
    '销售换货单',
    sale,
    ['带箱| 合计|伍佰玖拾捌元整|2.00||598.00|| 换出|自攻螺丝', '|整单优惠|||7.25|| 差额|陆佰捌拾元整|||680.00||'],
  ],
  ['销售退货单', sale, ['地址： 电话： 备注：']],
  ['采购换货单', purchase, ['备注| 换出|自攻螺丝']],
  ['发票信息按单据', invoice, ['发票号码：04417', '合计|陆佰捌拾元整|', '价税合计：680 鹤鸣溪软件技术支持']],
  ['发票信息不标记明细', invoice, ['发票类型：普通发票 不含税金额：680']],
  ['调拨单同价调拨', transfer, ['调入仓库： 门店', '单据编号：DBD20260305001', '合计 共2条明细 5.00 421.30']],
  ['应收款减少', balance, ['单据编号：YSKJS20260305001', '1|抹零|30.00|二月|', '调整原因： 对账差额']],
  [
    '收款结算单',
    settlement,
    ['1|现金|1,180.00|| 结销明细|', '1|销售出库单|XSCKD20260305001|1,680.00|0.00|1,680.00|1,180.00|'],
  ],
  ['一般费用单', fees, ['付款账户：现金', '费用名称|', '合计 共2条明细| ||1,235.50|| 经手人']],
  ['其他收入单', fees, ['收款账户：现金', '收入名称|']],
  [
    '一般费用单',
    { ...fees, head: { ...fees.head, rebatePrice: 35.5, payPrice: 1200 } },
    ['||1,235.50|| 优惠金额：35.50 付出金额：1,200.00 经手人'],
  ],
  [
    '物流代收结算单',
    { ...settlement, head: { ...settlement.head, discountPrice: 480, serviceCharge: 20 } },
    ['|1,180.00| 整单优惠：480.00 手续费：20.00 经手人'],
  ],
])('the document of %s', (billType, bill, expected) => {
  // The type from the table replaces that of the sample bill, so one sample serves several
  // documents.
  const words = wordsOf(drawn({ ...bill, billType }))
  for (const part of expected) expect(words).toContain(part)
})

test('a gift is called one in place of its amount, and a size stays with its pieces', () => {
  const lines = [{ ...sale.lines[0], norms: '加厚 黑色：XL×2、XXL×10', isGive: true, allPrice: 0 }]
  const html = drawn({ ...sale, lines })
  expect(wordsOf(html)).toContain('加厚 黑色：XL×2、XXL×10|台|2.00|299.00|赠品|')
  expect(html).toContain('<span class="whole">XL×2、</span><span class="whole">XXL×10</span></span>')
})

// The three bills cover the three ways of drawing a document, for goods, stock and settlements.
test.each([sale, transfer, fees])('HTML in a name on $billType is printed as text', (bill) => {
  const name = 'null <img src="x"> & undefined'
  const html = drawn({ ...bill, lines: [{ ...bill.lines[0], goodsName: name, costName: name }] }, (template) => {
    template[1].padding.top = '</style><script>' as never
    template[2].titleStyle.size = '1}</style>'
  })
  expect(html).toContain('null &lt;img src=&quot;x&quot;&gt; &amp; undefined')
  // One closing style tag, that of the page itself, may remain. The padding and font size above
  // are not numbers, so `px` drops them from the CSS.
  expect(html.match(/<\/style>|<script|<img/g)).toEqual(['</style>'])
})

// A sum that stopped reading 1,200.00 at its comma would count 1 and not reach 1,235.50.
test('the total of a stock bill includes amounts with thousands separators', () => {
  const lines = [1200, 35.5].map((price) => ({ ...transfer.lines[0], price }))
  const html = drawn({ ...transfer, lines })
  expect(wordsOf(html)).toMatch(/1,200.00.* 4.00 1,235.50/)
})

// The pattern includes 陆佰 because capital numerals would give away a masked amount just as well as
// digits.
test.each([purchase, transfer])('$billType is sent without costs if the user may not see them', (bill) => {
  storage.set('menuPermissions', [])
  const words = wordsOf(drawn(bill))
  expect(words).toContain('******')
  expect(words).not.toMatch(/299|598|687|陆佰|210|421/)
})

test('a job only names a template that the server draws, and an unreadable template gives no job', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  const record = { id: '9', orderType: '销售出库单', value: '[{}]' }
  // With `isNew` set to 1 the value is not parsed at all, so its missing sections do no harm.
  expect(jobContent(sale, { ...record, isNew: 1 }, [])).toEqual({
    templateId: '9',
    isNew: '1',
    orderType: '销售出库单',
  })
  // The same value does parse as JSON, but filling it fails on the absent foot section. `drawBill`
  // catches that, warns and returns undefined.
  expect(jobContent(sale, record, [])).toBeUndefined()
})

// Fractions of a cent are cut off, not rounded: 1.239 ends in 叁分. 整 is left out once there are
// cents, and twelve digits before the point give an empty text.
test.each([
  [0, '零元整'],
  [100, '壹佰元整'],
  [1005.5, '壹仟零伍元伍角整'],
  [1.239, '壹元贰角叁分'],
  [0.05, '伍分'],
  [10.05, '壹拾元伍分'],
  [100_010, '壹拾万零壹拾元整'],
  [100_050_000, '壹亿零伍万元整'],
  [100_000_000, '壹亿元整'],
  [12_345_678_901, '壹佰贰拾叁亿肆仟伍佰陆拾柒万捌仟玖佰零壹元整'],
  [-20.3, '负贰拾元叁角整'],
  [123_456_789_012, ''],
  [NaN, ''],
])('%d in capitals', (amount, words) => expect(capitalWords(amount)).toBe(words))

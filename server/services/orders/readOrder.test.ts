/*
 * Checks the steps of reading an order directly, without requests or stored goods. Pieces of text
 * from a picture are joined by textOf, restoreBlanks separates numbers that have run together, and
 * readOrder turns the text into rows. The search for the goods that a name means is checked by
 * itself. Most cases share one list of names, while the last test makes up its own orders and
 * checks that no number gets lost.
 */
import { expect, test } from 'vitest'
import { seededRandom } from '../../sample/seededRandom'
import { moneyOf, valueOf } from './numerals'
import { textOf, type Piece } from './layout'
import { candidateFinder } from './matching'
import { restoreBlanks } from './nameMasking'
import { readOrder } from './readOrder'

/**
 * Several names differ in nothing but a size or a colour, so the reader and the search have to
 * tell them apart. The position counts, too: the search test derives the codes from it, and gj3
 * means the fourth name.
 */
const names = [
  ...[
    '十字螺丝刀 PH2×100',
    '十字螺丝刀 PH2×150',
    '一字螺丝刀 6×100',
    '内六角扳手套装 9件',
    '三角阀 冷水',
    '三角阀 热水',
  ],
  ...[
    'PPR弯头 20',
    'PPR弯头 25',
    '钢卷尺 3m',
    '钢卷尺 5m',
    '单芯铜线 1.5mm²',
    '单芯铜线 2.5mm²',
    '安全帽 红色',
    '生料带 20m',
  ],
]

/** Each row as "name|quantity|unit|price|remark", without empty fields at the end. */
const read = (text: string) =>
  readOrder(text, { names, units: ['令'] }).map((row) => Object.values(row).join('|').replace(/\|+$/, ''))

// The rows show how ambiguous numbers are settled. 五六包 counts as the larger number, 6. The 15元 for
// 500克 are the price of all, so one gram costs 0.03, but in 茶叶500克*4 the weight belongs to the
// name. A price for the row's own unit loses that unit, as 40/箱 does, while 5元/瓶 for boxes keeps
// it. A cancelled row has no quantity and keeps the old one in its remark. Greetings, times,
// telephone numbers and totals give no rows.
test.each([
  ['蒙牛纯牛奶1箱\n恰恰香瓜子10袋\n可乐11箱', ['蒙牛纯牛奶|1|箱', '恰恰香瓜子|10|袋', '可乐|11|箱']],
  ['益生菌100g和200g的各20件', ['益生菌100g|20|件', '益生菌200g|20|件']],
  ['3箱安慕希纯牛奶 10箱纯甄酸奶 6件加多宝', ['安慕希纯牛奶|3|箱', '纯甄酸奶|10|箱', '加多宝|6|件']],
  ['我要格力立式空调和美的大冰箱各10台', ['格力立式空调|10|台', '美的大冰箱|10|台']],
  ['可乐3箱\n退货：松香5盒', ['可乐|3|箱', '退货松香|5|盒']],
  ['可乐3箱，松香5盒退货', ['可乐|3|箱', '退货松香|5|盒']],
  ['可乐3箱 松香5盒（退货） 雪碧1箱', ['可乐|3|箱', '退货松香|5|盒', '雪碧|1|箱']],
  ['10箱可乐送1箱，5盒松香', ['可乐|10|箱||送1箱', '松香|5|盒']],
  ['琴弦10盒，送1盒 松香10盒另送2盒', ['琴弦|10|盒||送1盒', '松香|10|盒||另送2盒']],
  ['100件湖蓝色连衣裙M码', ['湖蓝色连衣裙M码|100|件']],
  ['安全帽红色、黄色各五顶', ['安全帽 红色|5|顶', '安全帽 黄色|5|顶']],
  ['三角阀冷水和热水各10只', ['三角阀 冷水|10|只', '三角阀 热水|10|只']],
  ['PPR弯头\n20的 30只\n25的 10只', ['PPR弯头20|30|只', 'PPR弯头25|10|只']],
  ['麻绳3米6，棉布十二米五、可乐3箱', ['麻绳|3.6|米', '棉布|12.5|米', '可乐|3|箱']],
  ['美纹纸20mm36卷 螺母M8 五六包', ['美纹纸20mm|36|卷', '螺母M8|6|包']],
  ['单开双控20 双开单控15', ['单开双控|20', '双开单控|15']],
  ['老板，给我来两箱半可乐，再要二十五袋瓜子，谢谢', ['可乐|2.5|箱', '瓜子|25|袋']],
  ['工地急用十二把十字螺丝刀', ['十字螺丝刀|12|把']],
  ['内六角扳手套装9件3套 三角阀冷水十只', ['内六角扳手套装 9件|3|套', '三角阀 冷水|10|只']],
  ['PPR弯头 20 50只\nPPR弯头20只\nPPR弯头205只', ['PPR弯头 20|50|只', 'PPR弯头|20|只', 'PPR弯头|205|只']],
  ['皮尺5米10把 苹果3斤', ['皮尺5米|10|把', '苹果|3|斤']],
  ['三只松鼠坚果10袋，一次性手套3盒', ['三只松鼠坚果|10|袋', '一次性手套|3|盒']],
  ['可乐x3\n雪碧 5\n白纸２令', ['可乐|3', '雪碧|5', '白纸|2|令']],
  ['可乐，3箱，单价45.5', ['可乐|3|箱|45.5']],
  ['可乐3箱45块 木板6块 砂纸10张每张八毛', ['可乐|3|箱|45', '木板|6|块', '砂纸|10|张|0.8']],
  ['灯泡3块5一只 10只，一共35元', ['灯泡|10|只|3.5']],
  ['1. 可乐3箱（要冰的）\n2、雪碧2箱 备注：周五送', ['可乐|3|箱||要冰的', '雪碧|2|箱||周五送']],
  ['备注：周五送\n可乐3箱\n雪碧2箱', ['可乐|3|箱||周五送', '雪碧|2|箱']],
  ['螺丝500个 22.5元/盒\n可乐3箱 每瓶5元，雪碧2箱 一瓶4', ['螺丝|500|个|22.5/盒', '可乐|3|箱|5/瓶', '雪碧|2|箱|4/瓶']],
  ['品名\t单位\t数量\t单价\n可乐\t箱\t3\t5元/瓶\n雪碧\t箱\t2\t40/箱', ['可乐|3|箱|5/瓶', '雪碧|2|箱|40']],
  ['12/28 单号20261228\n土豆|60|斤|2.1\n八角1斤2两 每斤30', ['土豆|60|斤|2.1', '八角|1.2|斤|30']],
  ['角铁3/4 10个，塑料袋大号10捆小号5捆 大号的13块', ['角铁3/4|10|个', '塑料袋大号|10|捆|13', '塑料袋小号|5|捆']],
  ['衣架2捆 每个1.2', ['衣架|2|捆|1.2/个']],
  [
    '饭盒一百五十套5毛5，生料带2盒半 170一盒，羊肉40斤30每斤',
    ['饭盒|150|套|0.55', '生料带|2.5|盒|170', '羊肉|40|斤|30'],
  ],
  ['八角500克15元，茶叶500克*4', ['八角|500|克|0.03', '茶叶500克|4']],
  ['1. 可乐3箱\n2. 雪碧2箱（取消）\n1号到3号不用送货', ['可乐|3|箱', '雪碧||箱||2箱']],
  ['豆油5桶，170\n红糖1袋，1月1号到3号关门别发', ['豆油|5|桶|170', '红糖|1|袋||1月1号到3号关门别发']],
  ['插座五十个，单价按8块算', ['插座|50|个|8']],
  ['十支一米二的灯管', ['1.2米的灯管|10|支']],
  ['安全帽红色白色蓝色各一箱', ['安全帽 红色|1|箱', '安全帽 白色|1|箱', '安全帽 蓝色|1|箱']],
  ['螺栓M8*80×6包\n螺母M10×10包\n护套线2×1.5米 3卷', ['螺栓M8*80|6|包', '螺母M10|10|包', '护套线2×1.5米|3|卷']],
  ['生料带', ['生料带']],
  ['王经理 10:32\n王经理：可乐3箱\n电话13800000000\n生料带有货吗？\n合计 3箱', ['可乐|3|箱']],
  [
    '序号\t品名\t规格\t单位\t数量\t单价\t备注\n1\t可乐\t\t箱\t1,200\t¥45.00\t急\n\t合计\t\t\t1200',
    ['可乐|1200|箱|45|急'],
  ],
  ['你好，在吗？明天10点到', []],
  // Words that can be divided in many ways must not be tried in all of them.
  [`${'没有了'.repeat(200)}，灯泡2个`, ['灯泡|2|个']],
  ['', []],
])('reads %j', (text, rows) => expect(read(text)).toEqual(rows))

test('numbers are understood in Chinese numerals, and prices in their spoken forms', () => {
  // In 两百五 the 百 sets the place of a last digit to 10, which gives 200 + 5 × 10. In 一百零五 the 零
  // sets it back to 1, which gives 105. 十 without a digit before it counts as one ten.
  const numerals = ['十', '十二', '两百五', '一百零五', '一千二', '三万五千', '二点五', '零点七五']
  expect(numerals.map(valueOf)).toEqual([10, 12, 250, 105, 1200, 35000, 2.5, 0.75])
  // A second figure below 10 counts tenths, a larger one hundredths: 3块5 is 3.5 and 12块25 is
  // 12.25. 8毛 names no yuan, so the whole is multiplied by 0.1.
  expect(['3.5元', '3块5', '三块五毛', '8毛', '12块25'].map(moneyOf)).toEqual([3.5, 3.5, 3.5, 0.8, 12.25])
})

test('spaces that text recognition has lost are restored with the help of the goods names', () => {
  // 2550 is divided because 25 is a size of PPR弯头. 200 stays whole, although 20 is a size as well,
  // since a quantity of 0 would remain.
  const text = restoreBlanks('PPR弯头2550只\nPPR弯头200只\n螺丝刀PH2x10012把', names)
  expect(read(text)).toEqual(['PPR弯头 25|50|只', 'PPR弯头|200|只', '螺丝刀PH2×100|12|把'])
})

test('a table in a tilted photograph keeps its rows and its empty cells', () => {
  const angle = 0.12
  const table = [
    ['商品名称', '规格', '数量'],
    ['钢卷尺', '5m', '10'],
    ['生料带', '', '30'],
  ]
  const pieces = table.flatMap((cells, row) =>
    cells.flatMap((text, column): Piece[] => {
      // At this angle the third column lies about 72 lower than the first, more than the 40
      // between two rows. Sorting by y alone would therefore mix the rows.
      const [x, y] = [column * 300, row * 40]
      const rotated = { x: x * Math.cos(angle) - y * Math.sin(angle), y: x * Math.sin(angle) + y * Math.cos(angle) }
      // An empty cell gives no piece, as in a real picture, so the column of the 30 follows from
      // its position alone.
      return text ? [{ text, ...rotated, width: text.length * 30, height: 28, angle }] : []
    }),
  )
  // The pieces are reversed because the result must not depend on the order in which they were
  // found.
  expect(read(textOf(pieces.reverse()))).toEqual(['钢卷尺 5m|10', '生料带|30'])
})

test('a sentence that wraps in a chat bubble is joined, and the lines of a list stay separate', () => {
  // x is the centre of a line, half its width, so the lines all begin at the same left edge.
  const picture = (...texts: string[]) =>
    texts.map((text, row) => ({
      text,
      x: text.length * 15,
      y: row * 40,
      width: text.length * 30,
      height: 30,
      angle: 0,
    }))
  expect(read(textOf(picture('老板，给我来两箱可乐，再要二十', '五袋瓜子')))).toEqual(['可乐|2|箱', '瓜子|25|袋'])
  // The first line is as long as the one joined above, 15 characters, so its length alone cannot
  // decide. Joined, 20 and 3 would run together.
  expect(read(textOf(picture('不锈钢编织软管加长加厚型 20', '3袋瓜子')))).toEqual([
    '不锈钢编织软管加长加厚型|20',
    '瓜子|3|袋',
  ])
})

test.each([
  ['十字螺丝刀ph2*150', '十字螺丝刀 PH2×150'],
  ['25的弯头', 'PPR弯头 25'],
  ['五米卷尺', '钢卷尺 5m'],
  ['2.5平方铜线', '单芯铜线 2.5mm²'],
  ['热水角阀', '三角阀 热水'],
  ['生料袋', '生料带 20m'],
  ['gj3', '内六角扳手套装 9件'],
  ['可乐 20', undefined],
  ['六角扳手', '内六角扳手套装 9件'],
  ['红色', undefined],
  ['铜线', undefined],
  ['冷阀', undefined],
  ['', undefined],
])('%j means %j', (name, expected) => {
  // The number of a goods is often its barcode, too.
  const catalogue = names.map((goodsName, index) => ({ goodsName, specs: '', codes: [`GJ${index}`, `GJ${index}`] }))
  // Without any candidate the first one is undefined. 铜线 is part of two names and still must find
  // nothing.
  expect(candidateFinder(catalogue)(name)[0]?.goodsName).toBe(expected)
})

test('every number of an order is in some row, also where the order makes little sense', () => {
  // The fixed seed gives the same orders in each run, so a failure can be repeated.
  const { roll, pick } = seededRandom(1)
  const goods = '土豆 黄瓜 大白菜 五花肉 青椒 生姜'.split(' ')
  for (let count = 0; count < 200; count++) {
    // The numbers start from 20, 30, 40 and so on, which keeps them apart. A repeated number could
    // hide the loss of another.
    const numbers = Array.from({ length: 1 + roll(5) }, (_, index) => String(20 + 10 * index + roll(10)))
    const words = numbers.flatMap((number) => [
      ...Array.from({ length: roll(3) }, () => pick([...goods, '，', '\n', '要', '大的', '加急', '散装'])),
      number + pick(['', '斤', '箱', '袋']),
    ])
    const text = [...words, pick(goods)].join(' ')
    const rows = JSON.stringify(readOrder(text, { names: goods, units: ['斤'] }))
    // A number may be in any field, also in the name or the remark, as long as the user still sees
    // it.
    const lost = numbers.filter((number) => !rows.includes(number))
    // The text is on both sides so that a failure shows the order that caused it.
    expect({ text, lost }).toEqual({ text, lost: [] })
  }
})

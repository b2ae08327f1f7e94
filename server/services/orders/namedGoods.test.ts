/*
 * Runs whole order texts through `readOrder` with one small book of names and units, and checks
 * which goods end up in rows. The first test builds orders from random clauses that record what
 * they ask for, then compares these records with the goods found in the rows. The other tests use
 * fixed wordings and compare or search the rows as text made by `read`.
 */
import { expect, test } from 'vitest'
import { seededRandom } from '../../sample/seededRandom'
import { goodsMatcher } from './matching'
import { readOrder } from './readOrder'

/** Whatever surrounds them in an order, the goods that it names have rows, so that the user sees them. */

const names =
  '合页 3寸, 合页 4寸, 自攻螺丝 4×30, 自攻螺丝 4×50, 玻璃胶 透明, 玻璃胶 白色, 铁丝, 麻绳, 手套, 活动扳手 8寸, 美工刀, 卷尺, 角磨机, 手电钻, 管钳, 铁锤, 木方 3米, 棉拖鞋 38-39, 小米, 小米椒, 土豆, 面粉, 雪碧, 可乐'.split(
    ', ',
  )
/**
 * These do not limit what counts as a unit: the table below also expects 瓶 and 公斤 to be read.
 */
const units = '个 盒 包 把 卷 箱 斤 双'.split(' ')
/**
 * Fields are joined in the property order of the row, and only bars at the end are dropped. So
 * 铁丝||卷||1卷 is a row without a quantity, and a new or moved property changes the expected texts.
 */
const read = (text: string) =>
  readOrder(text, { names, units }).map((row) => Object.values(row).join('|').replace(/\|+$/, ''))

test('in orders put together at random, each ordered goods has a row, and nothing else has', () => {
  const { roll, pick } = seededRandom(1)
  const matchOf = goodsMatcher(names.map((goodsName) => ({ goodsName, specs: '', codes: [] })))
  for (let trial = 0; trial < 300; trial++) {
    const [ordered, others] = [new Set<string>(), new Set<string>()]
    // Names are removed from this copy as they are taken, so none is both ordered and not wanted.
    // Five clauses of two names use at most 10 of the 24.
    const rest = [...names]
    const take = (taken: Set<string>) => {
      const name = rest.splice(roll(rest.length), 1)[0]
      taken.add(name)
      // Without the space, 自攻螺丝 4×30 and a quantity of 3 would run together as 4×303.
      return /\d$/.test(name) ? `${name} ` : name
    }
    const order = () => take(ordered)
    const other = () => take(others)
    // The clauses are functions so that only a picked one takes names and records them.
    const clauses = [
      () => `${order()}${pick(['3', '二十', '两', '半', '十几', '20来'])}${pick(units)}`,
      () => `${order()}${pick(['也来点', '没了', '照旧', '看着给', '若干', '送到工地', '给我留着', '急'])}`,
      () => `${order()}、${order()}各5${pick(units)}`,
      () => `${order()}和${order()}一起发`,
      () => `${order()}3箱改成5箱`,
      () => `${order()}5包，不对，6包`,
      () => `${other()}${pick(['不要了，', '取消，', '不要了', '取消', '先不要'])}换成${order()}3包`,
      () => `${other()}${pick(['不要了', '先不要', '取消', '有货吗', '多少钱'])}`,
      () => pick(['老板你好', '其他都不要', '明天送到城东路12号', '一共5样', '都要好的', '客户李四']),
    ]
    const text = Array.from({ length: 2 + roll(4) }, () => pick(clauses)()).join(pick(['，', '\n', ' ', '；', '、']))
    const rows = readOrder(text, { names, units }).map(({ goodsName }) => goodsName)
    // An unsure row such as 手套照旧麻绳 counts for each name in it. A sure one counts only for its
    // first match, so 小米椒 is no row for 小米.
    const hasRow = (name: string) =>
      rows.some((row) => matchOf(row).goods[0]?.goodsName === name || (!matchOf(row).isSure && row.includes(name)))
    // The first list holds ordered goods without a row, the second goods that have one though
    // nobody ordered them.
    expect([[...ordered].filter((name) => !hasRow(name)), [...others].filter(hasRow)], text).toEqual([[], []])
  }
})

// The whole list is compared, so surplus rows fail too, and order matters: in 手套不要麻绳要5卷，铁丝3卷 the
// row for 麻绳 comes last.
test.each([
  // What is cancelled keeps a row, but without a quantity. Only what a question or a correction means goes without one.
  ['手套3双 铁丝一卷都不要', ['手套|3|双', '铁丝||卷||1卷']],
  ['手套有货吗，麻绳、铁丝各5卷', ['麻绳|5|卷', '铁丝|5|卷']],
  ['麻绳？要的，10斤；铁丝？不要', ['麻绳 要|10|斤']],
  ['手套3双改成5双 铁丝照旧', ['手套|5|双', '铁丝']],
  ['手套不要麻绳要5卷，铁丝3卷', ['手套||||不要麻绳要5卷', '铁丝|3|卷', '麻绳']],
  ['手套3双 不要送错了 麻绳5卷', ['手套|3|双||不要送错了', '麻绳|5|卷']],
  ['手套3双 不要送错了 黄油刀5把', ['手套|3|双||不要送错了', '黄油刀|5|把']],
  ['手套3双 不要坏的 黄油刀5把', ['手套|3|双||不要坏的', '黄油刀|5|把']],
  ['手套3双 不要坏的 5卷麻绳', ['手套|3|双||不要坏的', '麻绳|5|卷']],
  ['明天别送 手套3双', ['手套|3|双||明天别送']],
  ['手套多少钱麻绳5卷', ['5卷|5|卷', '手套', '麻绳']],
  ['手套3双，上次送错了，麻绳5卷', ['手套|3|双', '麻绳|5|卷']],
  ['手套3双，麻绳5卷，更正一下，手套2双', ['手套|2|双', '麻绳|5|卷']],
  ['手套3双，改一下，麻绳5卷', ['手套|3|双', '麻绳|5|卷']],
  ['手套3双，换一下上次坏的，麻绳5卷', ['手套|3|双', '麻绳|5|卷']],
  ['手套3双，不要发票麻绳5卷', ['手套|3|双||不要发票麻绳5卷', '麻绳']],
  ['3双手套有优惠吗，5卷麻绳', ['3双|3|双', '麻绳|5|卷', '手套']],
  ['手套照旧麻绳不要了', ['手套照旧麻绳']],
  ['3双手套其他不要了', ['手套其他|3|双']],
  ['手套3双不要麻绳5卷', ['手套|3|双||不要麻绳5卷', '麻绳']],
  ['面粉2箱，不要雪碧、可乐3箱', ['面粉|2|箱||不要雪碧', '可乐|3|箱']],
  ['手套3双，铁丝不要了，换成麻绳5卷', ['手套|3|双', '麻绳|5|卷']],
  ['手套3双。铁丝不要了，换成麻绳', ['手套|3|双', '麻绳']],
  ['铁丝取消换成麻绳5卷；手套，手套要3双', ['麻绳|5|卷', '手套|3|双']],
  ['手套3双，铁丝不要换成麻绳5卷', ['手套|3|双', '麻绳|5|卷']],
  ['手套3双，不要换成麻绳', ['手套|3|双||不要换成麻绳']],
  ['可乐，可乐要5瓶', ['可乐|5|瓶']],
  ['备注：放门口，手套3双', ['手套|3|双||放门口']],
  ['小米、土豆哪个便宜拿哪个', ['小米', '土豆哪个便宜拿哪个']],
  // A goods that the book has under a longer name, or not at all, keeps its quantity.
  ['石膏3包，手套照旧', ['石膏|3|包', '手套']],
  // Sizes are no parts of quantities, and the other way round.
  ['木方 3米二十把', ['木方 3米|20|把']],
  ['自攻螺丝 4×50 两公斤', ['自攻螺丝 4×50|2|公斤']],
  ['手套、棉拖鞋 38-39 各5双', ['手套|5|双', '棉拖鞋 38-39|5|双']],
])('reads %j', (text, rows) => expect(read(text)).toEqual(rows))

test('whatever words stand around, each number and each goods of a row is visible', () => {
  const writings = ['雪碧：7', '雪碧-7', '雪碧 7', '雪碧(7箱)', '雪碧 七箱', '7箱雪碧', '雪碧7箱']
  const before = ['', '除了这些还要', '其中', '备注', '一共', '后天要', '上次漏了']
  const after = [
    '',
    '谢谢',
    '退货',
    '不用送',
    '月结',
    '先不要',
    ' 取消',
    '可以吗',
    '，不对，可乐3箱',
    '外加可乐3箱',
    ' 地址不变',
    '\n地址老地方',
  ]
  // 7 beginnings, 7 writings and 12 endings give 588 texts.
  const texts = before.flatMap((start) =>
    writings.flatMap((row) => after.map((end) => `手套5双，${start}${row}${end}`)),
  )
  // Name and number may stand in any field, even of different rows. Nothing else in the texts
  // contains a 7, so a 7 found comes from the writing.
  const isVisible = (text: string) => /雪碧/.test(read(text).join()) && /[7七]/.test(read(text).join())
  expect(texts.filter((text) => !isVisible(text))).toEqual([])
})

test('numbers of rooms, shops, discounts and days in a clause of their own get no rows', () => {
  const asides = ['302室', '3店要货', '85折', '12.28订货', '第2页', '101学校食堂', '2号门', '税点6%']
  // Each aside is tried both as a first line and as a last clause.
  const texts = asides.flatMap((aside) => [`${aside}\n手套5双\n雪碧7箱`, `手套5双，雪碧7箱，${aside}`])
  expect(texts.filter((text) => read(text).join() !== '手套|5|双,雪碧|7|箱')).toEqual([])
})

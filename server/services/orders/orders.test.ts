/*
 * Runs whole requests against a business that is set up anew in each test, so that the stored
 * goods, the reading of an order and the search are checked together. Goods, units and attributes
 * are added first, then an order text is read into rows. Where the goods or the colours matter,
 * the names in these rows go into the search. The two answers are joined by position, since the
 * search returns one entry for each name, in the order of the request.
 */
import { expect, test } from 'vitest'
import type { RecognisedRow } from '@rules/recognisedOrder'
import { attributes } from '../../records/attributes'
import { units } from '../../records/goods'
import { createBusiness } from '../../testing'

test('each name gets the matching goods that are in use, without costs for users who may not see them', async () => {
  const shop = createBusiness()
  shop.addGoods('羊角锤', { goodsWarnings: [], goodsNumber: 'GJ001' })
  // The catalogue takes the goods whose disabledStatus equals goodsState.on, so this one must not
  // be found even by its exact name.
  shop.addGoods('橡皮锤', { goodsWarnings: [], disabledStatus: '2' })
  const goodsNameList = ['橡皮锤', '', 'GJ001']
  // The empty name must get an entry of its own. If it were dropped, the entry of GJ001 would move
  // up and no longer belong to its name.
  const entries = await shop.hire({}).ask('POST /elasticsearch/aggregationsSearch', { goodsNameList, storehouseId: '' })
  // toMatchObject compares the lengths of arrays, so an empty list here means that nothing was
  // found. Fields that are not named may have any value.
  expect(entries).toMatchObject([
    { goodsName: '橡皮锤', list: [] },
    { goodsName: '', list: [] },
    { goodsName: 'GJ001', list: [{ goodsName: '羊角锤', costPrice: '******' }] },
  ])
})

test('numbers of goods with a hyphen are read whole', async () => {
  const shop = createBusiness()
  shop.addGoods('圆钉', { goodsWarnings: [], goodsNumber: 'PZ016' })
  // The number of the first goods is the beginning of this one. Cut at the hyphen, PZ016-8 3盒
  // would name the 圆钉 instead.
  shop.addGoods('钢钉', { goodsWarnings: [], goodsNumber: 'PZ016-8' })
  const { items } = await shop.ask('POST /gptAnalysis/textAnalysis', {
    param: 'PZ016-8 3盒，pz016 5盒\n再来2箱PZ016-8',
  })
  // The rows keep the spelling of the order, hence the small letters in pz016. In the last row the
  // quantity stood before the number.
  expect(items.map(({ goodsName, quantity }: RecognisedRow) => `${goodsName}*${quantity}`)).toEqual([
    'PZ016-8*3',
    'pz016*5',
    'PZ016-8*2',
  ])
})

test.each([
  ['阿司匹林肠溶片100mg*30片x10盒', ['阿司匹林肠溶片 10盒']],
  ['阿司匹林肠溶片100mg*30片 10盒 15元，碘伏100ml 6瓶', ['阿司匹林肠溶片 10盒', '碘伏 6瓶']],
  ['蒙脱石散 3g*10袋 20盒\n成人纸尿裤 L码10片 5包', ['蒙脱石散 20盒', '成人纸尿裤 5包']],
  ['BV线 2.5平方 红色 3卷', ['BV线 3卷']],
  ['碘伏 6瓶', ['碘伏 6瓶']],
])('in %j, the size or strength belongs to the goods, and is no quantity', async (param, expected) => {
  const shop = createBusiness()
  // 片, 袋 and 平方 are units here and also occur in the sizes below, so 30片 could be taken for thirty
  // pieces. The catalogue joins name and size, which lets the reader see that 100mg*30片 belongs
  // together and that 10盒 is the quantity.
  for (const unitName of ['片', '袋', '盒', '包', '瓶', '卷', '平方']) units.add({ unitName })
  for (const [name, specs] of [
    ['阿司匹林肠溶片', '100mg*30片'],
    ['碘伏', '100ml'],
    ['碘伏棉签', '100支'],
    ['蒙脱石散', '3g*10袋'],
    ['成人纸尿裤', 'L码10片'],
    ['BV线', '2.5平方 红色'],
  ])
    shop.addGoods(name, { goodsWarnings: [], specs })
  const { items } = await shop.ask('POST /gptAnalysis/textAnalysis', { param })
  const goodsNameList = items.map(({ goodsName }: RecognisedRow) => goodsName)
  // What counts is the goods found for the name in a row, whether or not that name repeats the
  // size. 碘伏棉签 begins with 碘伏, too, and must not come before it.
  const matches = await shop.ask('POST /elasticsearch/aggregationsSearch', { goodsNameList, storehouseId: '' })
  // Without a match the text begins with "undefined", which equals no expected row.
  const rows = items.map(
    ({ quantity, unit }: RecognisedRow, index: number) => `${matches[index].list[0]?.goodsName} ${quantity}${unit}`,
  )
  expect(rows).toEqual(expected)
})

/**
 * The rows of an order, each as its colour, size and quantity. Where one of them is missing, the user chooses them on the
 * bill, and the remark keeps what the order says.
 */
async function readColorSizes({ ask }: ReturnType<typeof createBusiness>, param: string): Promise<string[]> {
  const { items } = await ask('POST /gptAnalysis/textAnalysis', { param })
  const goodsNameList = items.map(({ goodsName }: RecognisedRow) => goodsName)
  const matches = await ask('POST /elasticsearch/aggregationsSearch', { goodsNameList, storehouseId: '' })
  return items.map(({ remark, quantity }: RecognisedRow, index: number) => {
    // colorSize is missing unless both colour and size are known. Then the remark stands in for
    // them: 8801黑2件 names no size and gives 羽绒服8801 黑*2.
    const { colorName = '', sizeName = '' } = matches[index].colorSize ?? {}
    return `${[colorName, sizeName, remark].filter(Boolean).join(' ')}*${quantity}`
  })
}

// A number can be a size or a quantity: in 165 3 the first is a size that the goods has, the
// second its quantity. A range includes the sizes between its ends, so 165-167各3套 gives three
// rows. Cancelled rows come last, with an empty quantity and the old one in the remark: 军绿 165 2*.
test.each([
  ['工作服军绿 165 170各5套', ['军绿 165*5', '军绿 170*5']],
  ['工作服 藏青 M L各10', ['藏青 M*10', '藏青 L*10']],
  ['工作服军绿165、170各5套，藏青165 10套', ['军绿 165*5', '军绿 170*5', '藏青 165*10']],
  ['工作服藏青：170×3，165×5；军绿：170×2', ['藏青 170*3', '藏青 165*5', '军绿 170*2']],
  ['工作服军绿\n165 3\n170 5', ['军绿 165*3', '军绿 170*5']],
  ['工作服军绿165-167各3套', ['军绿 165*3', '军绿 166*3', '军绿 167*3']],
  ['工作服军绿M2 L3，藏青L10套', ['军绿 M*2', '军绿 L*3', '藏青 L*10']],
  ['工作服军绿 M:3 L:6', ['军绿 M*3', '军绿 L*6']],
  ['工作服军绿 M/3 L/6', ['军绿 M*3', '军绿 L*6']],
  ['工作服军绿 M码-3 L码-6', ['军绿 M*3', '军绿 L*6']],
  ['工作服军绿M 2套，工作服藏青L改成XL的4套', ['军绿 M*2', '藏青 XL*4']],
  ['工作服军绿M一百套', ['军绿 M*100']],
  ['工作服军绿M码L码各5套', ['军绿 M*5', '军绿 L*5']],
  ['工作服军绿165/2 170/5，藏青165 3套，不要军绿', ['藏青 165*3', '军绿 165 2*', '军绿 170 5*']],
  ['工作服军绿165 2套，藏青165 3套，总共5套 260', ['军绿 165*2', '藏青 165*3']],
])('in %j, each colour and size that is chosen on the bill has its own quantity', async (param, expected) => {
  const shop = createBusiness()
  // The index gives the attribute type, 1 for colours and 2 for sizes, by which readRows looks
  // them up. The order of the two lists must therefore stay.
  const [colours, sizes] = [
    ['军绿', '藏青'],
    ['165', '166', '167', '170', 'M', 'L', 'XL'],
  ].map((values, index) =>
    values.map(
      (attributeValue, sort) =>
        attributes.add({ attributeType: String(index + 1), attributeGroupId: '', attributeValue, sort }).id,
    ),
  )
  // The goods holds its choices as ids joined by commas, and the catalogue splits them at the
  // commas again.
  const choices = { specialFunctionColorId: colours.join(), specialFunctionSizeId: sizes.join() }
  // The orders say 工作服, so this part of the name has to be enough for a sure match.
  shop.addGoods('涤棉工作服', { goodsWarnings: [], ...choices })
  expect(await readColorSizes(shop, param)).toEqual(expected)
})

// 8801 is part of a name, while 6602 is stored as the number of a goods whose name lacks it. XXL
// in an order means the attribute 2XL. 围巾2条 leaves the remark empty, because the goods name begins
// with what was written and nothing would be lost.
test.each([
  ['8801黑XL5件', ['黑色 XL*5']],
  ['8801 黑 L 5 XXL 3，6602#白L2件', ['黑色 L*5', '黑色 2XL*3', '白色 L*2']],
  ['要卫衣6602白色L、2XL各一件，8801黑2件', ['白色 L*1', '白色 2XL*1', '羽绒服8801 黑*2']],
  // The white in the name is no colour.
  ['小白鞋灰L2件，白L3件，小白鞋灰L改成5件', ['灰色 L*5', '小白鞋白L*3']],
  ['小白鞋L2件', ['小白鞋L*2']],
  ['围巾白3条，围巾2条', ['白色 均码*3', '*2']],
  ['羽绒服黑L 2XL各3件 89元', ['黑色 L*3', '黑色 2XL*3']],
])('in %j, the style number before a colour or size stands for the goods', async (param, expected) => {
  const shop = createBusiness()
  const idsOf = (values: string[], attributeType: string) =>
    values
      .map((attributeValue, sort) => attributes.add({ attributeType, attributeGroupId: '', attributeValue, sort }).id)
      .join()
  const choices = {
    goodsWarnings: [],
    specialFunctionColorId: idsOf(['黑色', '白色', '灰色'], '1'),
    specialFunctionSizeId: idsOf(['L', 'XL', '2XL'], '2'),
  }
  shop.addGoods('羽绒服8801', choices)
  shop.addGoods('小白鞋', choices)
  shop.addGoods('长款卫衣', { ...choices, goodsNumber: '6602' })
  // With a single size, 围巾白 needs no size in the order: colorSizeIn takes the only value that the
  // goods offers, 均码.
  shop.addGoods('围巾', { ...choices, specialFunctionSizeId: idsOf(['均码'], '2') })
  expect(await readColorSizes(shop, param)).toEqual(expected)
})

test('a price after several colours and sizes of a goods is that of all that have none', async () => {
  const shop = createBusiness()
  const colours = ['军绿', '藏青'].map(
    (attributeValue, sort) => attributes.add({ attributeType: '1', attributeGroupId: '', attributeValue, sort }).id,
  )
  shop.addGoods('涤棉工作服', { goodsWarnings: [], specialFunctionColorId: colours.join() })
  shop.addGoods('安全帽', { goodsWarnings: [] })
  // 105 follows two rows of 工作服 and applies to both. It must not reach back to 安全帽, which has no
  // price either, nor forward to the last row, which has its own price of 99.
  const param = '安全帽2顶，工作服军绿2套 藏青3套\n单价105，工作服军绿1套，99一套'
  const { items } = await shop.ask('POST /gptAnalysis/textAnalysis', { param })
  expect(items.map(({ price }: RecognisedRow) => price)).toEqual(['', 105, 105, 99])
})

test('an amount after a quantity is that of the row if only this fits the usual prices of the goods', async () => {
  const shop = createBusiness()
  // A missing retailPrice becomes NaN in usualPrices and is filtered out there, so nothing is
  // known about the price of 茄子.
  const unit = (name: string, scale: number, retailPrice?: number) => ({ unit: name, scale, retailPrice })
  shop.addGoods('土豆', { goodsManyNorms: [unit('斤', 1, 1.9), unit('袋', 50, 80)] })
  shop.addGoods('茄子', { goodsManyNorms: [unit('斤', 1)] })
  // An amount is divided by the quantity if the result is near a usual price: 180 for 100斤 gives
  // 1.8, close to 1.9. For 10斤 neither 180 nor 18 is close, so the number stays as written.
  const rows: [order: string, price: number][] = [
    ['土豆一百斤 180块', 1.8],
    ['土豆100斤 180', 1.8],
    ['土豆3袋 240元', 80],
    ['土豆100斤 2.2', 2.2],
    // The price is surely that of one.
    ['土豆100斤 单价180', 180],
    ['土豆10斤 19 190', 19],
    // It does not fit, or nothing is known.
    ['土豆10斤 180', 180],
    ['茄子20斤 50元', 50],
    // Selling two bags for 190 is possible, too.
    ['土豆2袋 190', 190],
  ]
  for (const [param, price] of rows) {
    // One element is expected, so an amount such as the 190 after 19 must not become a second row.
    // The order is passed as the message, since otherwise a failure in this loop would not tell
    // which one it was.
    const { items } = await shop.ask('POST /gptAnalysis/textAnalysis', { param })
    expect(items, param).toMatchObject([{ price }])
  }
})

// An amount for boxes and pieces is shared out by the scale: 4片 are half a box of 8, so 528 for
// 5.5 boxes is 96 a box. The row of pieces then has the price with its unit, 96/箱. A correction
// such as 改成6箱 replaces both rows. In 8片8片 the first half is the name of a row for which no goods
// was found.
test.each([
  ['墙砖5箱3片 地砖2箱 水泥3袋', ['墙砖5箱', '墙砖3片', '地砖2箱', '水泥3袋']],
  ['墙砖5箱零3片，每箱96，地砖2托', ['墙砖5箱 96', '墙砖3片 96/箱', '地砖2托']],
  ['墙砖5箱4片 528元', ['墙砖5箱 96', '墙砖4片 96/箱']],
  ['墙砖5箱3片，改成6箱，地砖2箱', ['墙砖6箱', '地砖2箱']],
  ['墙砖5箱 3片地砖', ['墙砖5箱', '地砖3片']],
  // As many pieces as a box holds are no rest.
  ['墙砖5箱8片 地砖2箱', ['墙砖5箱', '8片8片', '地砖2箱']],
  // Of goods that the book does not have, it knows no boxes.
  ['雪花3箱5瓶 地砖2箱', ['雪花3箱', '5瓶5瓶', '地砖2箱']],
])('%j orders whole boxes and single pieces of the same goods', async (param, expected) => {
  const shop = createBusiness()
  const goodsManyNorms = [
    { unit: '片', scale: 1 },
    { unit: '箱', scale: 8, retailPrice: 100 },
  ]
  for (const name of ['墙砖', '地砖']) shop.addGoods(`${name}300×600`, { goodsManyNorms })
  // No case orders the 周转箱, but its name ends with 箱, which is a unit in the orders.
  for (const name of ['水泥', '周转箱']) shop.addGoods(name)
  const { items } = await shop.ask('POST /gptAnalysis/textAnalysis', { param })
  const rows = items.map(({ goodsName, quantity, unit, price }: RecognisedRow) =>
    `${goodsName}${quantity}${unit} ${price}`.trim(),
  )
  expect(rows).toEqual(expected)
})

test('a new goods is found at once, and only in its own account book', async () => {
  const shop = createBusiness()
  const countMatches = async (business = shop) => {
    const request = { goodsNameList: ['羊角锤'], storehouseId: '' }
    const [{ list }] = (await business.ask('POST /elasticsearch/aggregationsSearch', request)) as { list: unknown[] }[]
    return list.length
  }
  shop.addGoods('橡皮锤', { goodsWarnings: [] })
  // This search also fills the cached catalogue. The goods added next changes the text with which
  // the cache is compared, so the following search must build it anew.
  expect(await countMatches()).toBe(0)
  shop.addGoods('羊角锤', { goodsWarnings: [] })
  expect(await countMatches()).toBe(1)
  // The cache is shared by the whole process, so a second business must not be given the entries
  // of the first.
  expect(await countMatches(createBusiness())).toBe(0)
})

// An empty order passes the reading of the input and is refused for having no rows. An address on
// the web and a path that leads out of the folder get the same answer as a picture that does not
// exist.
test.each([
  ['POST /gptAnalysis/textAnalysis', { param: '' }, '没有识别到商品和数量'],
  ['GET /gptAnalysis/qwenvlAnalysis', { imageUrl: 'http://127.0.0.1/a.png' }, '图片不存在'],
  ['GET /gptAnalysis/qwenvlAnalysis', { imageUrl: '/api/files/../stockbook.db' }, '图片不存在'],
  ['POST /oauth/2.0/token', {}, '还没有设置语音识别'],
  ['POST /pro_api', { format: 'wav' }, '还没有设置语音识别'],
])('%s with %j is refused', (request, data, message) =>
  expect(createBusiness().ask(request, data)).rejects.toThrow(message),
)

/*
 * Sends random order texts through the phone pages and the server in one process. Drawn goods and
 * quantities are written out as text, analysed, matched on the identify page, shown as cards on
 * the result page, confirmed into the open bill page and saved. The saved lines are then compared
 * twice: with what the cards showed, and with figures worked out from the drawn order. The steps
 * hand their results on through storage and the open bill page, so their order matters. The draws
 * are seeded, so a failing text comes back on the next run.
 */
import { createApp } from '../../app'
import { expect, test } from 'vitest'
import type { Component } from 'vue'
import { useBill } from '@/features/bill/editor'
import { useBillGoods } from '@/features/lines/billGoods'
import type { MatchEntry } from '@/features/orderEntry/entries'
import { analyseText } from '@/features/orderEntry/recognition'
import TradeBill from '@/features/trade/TradeBill.vue'
import Identify from '@/pages/AIInvoice/identify/identify.vue'
import Result from '@/pages/AIInvoice/result/result.vue'
import { definition as receipt } from '@/pages/purchaseBills/purchaseWarehousing/purchaseWarehousing'
import { definition as salesOrder } from '@/pages/salesBills/salesOrder/salesOrder'
import { navigateTo } from '@/platform/stack'
import { storage } from '@/platform/storage'
import { open, run, settled, signIn } from '@/testing/phone'
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import type { TradeBill as Trade } from '@rules/bill/types'
import type { GoodsLine } from '@rules/goods/types'
import { allPermissions } from '@rules/menus'
import { startSession } from '../../access/users'
import { seededRandom } from '../../sample/seededRandom'
import { createBusiness } from '../../testing'
import { bills } from '../bill/store'

/** An order text becomes the lines of a bill that its page has shown, and that the order asks for. */

const app = createApp('')
/**
 * Opened together with the bill page, it gives the test the editor and the goods lists that it
 * uses below as page.editor and page.goods.
 */
const Inside = { setup: () => ({ editor: useBill<Trade>(), goods: useBillGoods() }) } as Component
type BillPage = { editor: ReturnType<typeof useBill<Trade>>; goods: ReturnType<typeof useBillGoods> }
type Cards = { cards: { value: { entry: MatchEntry; line?: GoodsLine }[] }; confirm(): Promise<void> }

/** Units of goods, and what else an order may count them in, each with the number of basic units. */
const measures: [own: Record<string, number>, other: Record<string, number>][] = [
  [{ 个: 1, 箱: 12 }, { 只: 1 }],
  [{ 瓶: 1, 提: 6, 箱: 24 }, { 打: 12 }],
  [
    { 公斤: 1, 袋: 25 },
    { 斤: 0.5, 克: 0.001, 吨: 1000 },
  ],
  [{ 粒: 1, 盒: 144 }, {}],
  [{ 米: 1, 卷: 100 }, {}],
]
/**
 * Ten names share five sets of measures, so that 面粉 and 白糖, for instance, are both counted in 公斤
 * and 袋.
 */
const names = '圆钉 水杯 面粉 纽扣 网线 瓜子 酱油 白糖 铆钉 麻绳'.split(' ')

const kinds = { 采购入库: [billTypes.receipt, receipt], 销售订单: [billTypes.salesOrder, salesOrder] } as const

test.each([
  ['采购入库', true],
  ['采购入库', false],
  ['销售订单', true],
] as const)('%s by a user who sees costs: %s', async (name, seesCosts) => {
  const [kind, definition] = kinds[name]
  // The two receipt rows get seeds that differ by one, and so other orders. Adding or moving a
  // roll or pick changes the draws that follow it.
  const { roll, pick } = seededRandom(kind + Number(seesCosts))
  // The added 1 keeps a price from being 0, which stands for no price further down.
  const cents = () => (1 + roll(20_000)) / 100
  const shop = createBusiness()
  shop.addPartner('甲')
  const records = names.map((name, index) => {
    const [own, other] = measures[index % measures.length]
    const units = Object.entries(own).map(([unit, scale]) => ({
      id: `${index}${unit}`,
      unit,
      scale,
      retailPrice: cents(),
    }))
    const defaultUnit = pick(units).unit
    shop.addGoods(name, { defaultUnit, goodsManyNorms: units, goodsWarnings: [] })
    // The scales also hold units that the goods record lacks but a text may use, such as 斤 at 0.5
    // 公斤.
    return { name, units, defaultUnit, scales: { ...own, ...other } as Record<string, number> }
  })
  const { user } = shop.hire(seesCosts ? allPermissions : { ...allPermissions, 查看商品成本价及经营数据: [] })
  await signIn(user, startSession(user.id), shop.id, async (url, init) => app.request(String(url), init))
  for (let trial = 0; trial < 10; trial++) {
    const ordered = records
      .filter(() => roll(2))
      .map((record) => {
        // Without a unit the text has a bare number, which is expected to count in the default
        // unit of the goods.
        const unit = pick([...Object.keys(record.scales), ''])
        const quantity = pick([1, 2, 3, 7, 10, 25, 100, 1.5])
        // A price after grams is that of all of them. Who may not see costs enters no purchase prices.
        const price = unit === '克' || !seesCosts ? 0 : pick([0, cents()])
        return { record, unit, quantity, price, remark: pick(['', '急用', '要新的']) }
      })
    if (!ordered.length) continue
    const text = ordered
      .map(({ record: { name }, unit, quantity, price, remark }) =>
        [`${name}${quantity}${unit}`, price ? `单价${price}` : '', remark && `备注：${remark}`]
          .filter(Boolean)
          .join(' '),
      )
      .join('\n')
    const page = await open<BillPage>(billKinds[kind].page, {}, TradeBill, { definition }, [Inside, {}])
    Object.assign(page.editor.bill.value, { hmxCompanyId: '1', hmxStorehouseId: '1' })
    await settled()
    // Read after company and warehouse were set on the bill, and stored together with the
    // recognised items before the identify page opens.
    const context = { ...page.goods.lists[0].pickerParams(), pricesHidden: page.goods.pricesHidden.value }
    storage.set('AIInvoiceResult', (await analyseText(text)).result!.items)
    storage.set('AIInvoiceGoodsSelect', context)
    navigateTo('/pages/AIInvoice/index')
    await (await open<{ match(): Promise<void> }>('/pages/AIInvoice/identify/identify', {}, Identify)).match()
    const result = await run<Cards>(Result)
    // A card without matched goods gets a name with a question mark, which no saved line can
    // equal. A price is kept only if the text had one.
    const shown = result.cards.value.map(({ entry, line }) => ({
      name: line?.goodsName ?? `${entry.goodsName}?`,
      quantity: line?.selectNumber,
      unit: line?.unit,
      remark: entry.goodsRemark,
      price: entry.price ? line?.salePrice : undefined,
    }))
    await result.confirm()
    await settled()
    await page.editor.confirmSave()
    await settled()
    // Read from the store and not from the page, so that the comparison covers what the server
    // kept.
    const { lines } = bills.get<Trade>(page.editor.bill.value.id)!
    const entered = lines.map(({ goodsName, number, unit, remark, salePrice }, index) => ({
      name: goodsName,
      quantity: number,
      unit,
      remark,
      price: shown[index]?.price === undefined ? undefined : salePrice,
    }))
    expect(entered, text).toEqual(shown)
    // Works out the order without the code under test. 2 箱 of 圆钉 are 24 basic units. The amount is
    // quantity times the typed price or, on a sales order, times the retail price of the unit.
    // Without either, as for 3 打 of 水杯 with no price, it stays undefined and is not compared.
    const asked = ordered.map(({ record: { name: goodsName, units, defaultUnit, scales }, unit, quantity, price }) => {
      const own = units.find((each) => each.unit === (unit || defaultUnit))
      const number = quantity * scales[unit || defaultUnit]
      return {
        goodsName,
        number,
        amount: price ? quantity * price : own && name !== '采购入库' ? quantity * own.retailPrice : undefined,
      }
    })
    // The bill may count in another unit than the text, so quantities are compared in basic units:
    // 3 斤 must come to 1.5 公斤, however they were entered. Fractional scales call for closeTo.
    lines.forEach(({ goodsName, number, unitScale, allPrice }, index) => {
      const { goodsName: askedName, number: askedNumber, amount } = asked[index]
      expect([goodsName, number * unitScale], text).toEqual([askedName, expect.closeTo(askedNumber, 6)])
      // Amounts may differ by one cent, with a little room for floating point.
      if (amount !== undefined)
        expect(Math.abs(allPrice - amount), `${text} ${goodsName} ${allPrice} ${amount}`).toBeLessThan(0.011)
    })
  }
})

/*
 * Puts barcode scans into bill pages faster than the server answers and checks that none is lost.
 * Before each test a new shop with two goods is set up, and its user signs in through a transport
 * that holds every reply back. Scans are emitted as events, the page looks the goods up through
 * that transport, and the assertions read the bill in the page's own editor. The last test does
 * the same while a save is under way.
 */
import { useBill } from '@/features/bill/editor'
import { useBillGoods } from '@/features/lines/billGoods'
import type { OpeningBill } from '@/features/opening/stock'
import { otherInbound, otherOutbound } from '@/features/stock/otherMoves'
import { overflow } from '@/features/stock/lossAndOverflow'
import LossOrOverflowBill from '@/features/stock/LossOrOverflowBill.vue'
import OtherMoveBill from '@/features/stock/OtherMoveBill.vue'
import TradeBill from '@/features/trade/TradeBill.vue'
import OpeningStock from '@/pages/opening/qichukucun.vue'
import { definition as receipt } from '@/pages/purchaseBills/purchaseWarehousing/purchaseWarehousing'
import { definition as delivery } from '@/pages/salesBills/salesDelivery/salesDelivery'
import { emitToTop } from '@/platform/events'
import { messages, open, settled, signIn } from '@/testing/phone'
import type { TradeBill as Trade } from '@rules/bill/types'
import { beforeEach, expect, test } from 'vitest'
import type { Component } from 'vue'
import { changeBookState } from '../access/books'
import { startSession } from '../access/users'
import { createApp } from '../app'
import { createBusiness } from '../testing'

/** Goods are scanned faster than a slow line replies. */

const app = createApp('')
let shop: ReturnType<typeof createBusiness>

beforeEach(async () => {
  shop = createBusiness()
  shop.setParameter('enable_price_tracking', '1')
  shop.setParameter('allow_negative_inventory', '1')
  shop.addPartner('甲厂')
  // The code is stored twice: padded with spaces in barCodes and bare in the unit.
  for (const [name, barCode] of [
    ['圆钉', '111'],
    ['合页', '222'],
  ])
    shop.addGoods(name, {
      barCodes: ` ${barCode} `,
      goodsWarnings: [],
      goodsManyNorms: [{ id: name, unit: '个', scale: 1, retailPrice: 3, presetBidPrice: 2, barCode }],
    })
  // The app answers straight away and only the delivery of the reply waits 20 ms, so the scans of
  // one call are all under way before the first reply arrives.
  const send = async (url: unknown, init?: RequestInit) => {
    const reply = await app.request(String(url), init)
    await new Promise((resolve) => setTimeout(resolve, 20))
    return reply
  }
  await signIn(shop.call.user, startSession(shop.call.user.id), shop.id, send as typeof fetch)
})

/**
 * The loop is synchronous, so no reply can be handled between two codes.
 */
const scan = (...codes: string[]) => codes.forEach((code) => emitToTop('scanCodeByPda', { code }))

/**
 * Mounted inside the page, because only there do the composables give the page's own bill; what
 * setup returns is what open hands to the test.
 */
const Inside = { setup: () => ({ editor: useBill<Trade>(), goods: useBillGoods() }) } as Component

test.each<[string, Component, object]>([
  ['delivery', TradeBill, delivery],
  ['receipt', TradeBill, receipt],
  ['other inbound bill', OtherMoveBill, otherInbound],
  ['other outbound bill', OtherMoveBill, otherOutbound],
  ['overflow', LossOrOverflowBill, overflow],
])('%s: every scan counts', async (_, component, definition) => {
  const { editor } = await open<{ editor: ReturnType<typeof useBill<Trade>> }>(
    '/pages/salesBills/salesDelivery/salesDelivery',
    {},
    component,
    { definition },
    [Inside, {}],
  )
  Object.assign(editor.bill.value, { hmxCompanyId: '1', hmxStorehouseId: '1', hmxOutStorehouseId: '1' })
  // 111 comes three times with 222 in between, so the lines must read 3 and 1, in the order of the
  // first scans. Comparing messages as well makes a scan fail that counts but also shows an error.
  scan('111', '222', '111', '111')
  await settled()
  const counted = editor.bill.value.lines.map(({ goodsName, number }) => [goodsName, number])
  expect([counted, messages]).toEqual([
    [
      ['圆钉', 3],
      ['合页', 1],
    ],
    [],
  ])
})

test('goods that are scanned while the opening stock is being saved stay on its page', async () => {
  changeBookState({ opened: false })
  const { bill, onSubmit } = await open<{ bill: { value: OpeningBill }; onSubmit(): Promise<void> }>(
    '/pages/opening/qichukucun',
    {},
    OpeningStock,
  )
  bill.value.hmxStorehouseId = '1'
  scan('111')
  await settled()
  // The promise is kept and awaited only after the next scan, so 222 arrives during the save. If
  // the page then put the saved lines in place of its own, the second goods would vanish.
  const saving = onSubmit()
  scan('222')
  await saving
  await settled()
  expect(bill.value.lines.map(({ goodsName, number }) => [goodsName, number])).toEqual([
    ['圆钉', 1],
    ['合页', 1],
  ])
})

/*
 * Drives the serial number page against an in-process app to show that the choice outlives the
 * search. A receipt brings four numbers into stock, then the test alternates between searching,
 * which changes the visible list, and ticking, which changes the chosen numbers.
 */
import SerialPicker from '@/pages/selectSerial/selectSerial.vue'
import { open, settled, signIn } from '@/testing/phone'
import { billTypes, commandCodes } from '@rules/bill/numbers'
import type { SerialNumber } from '@rules/goods/types'
import { expect, test } from 'vitest'
import type { Ref } from 'vue'
import { startSession } from '../access/users'
import { createApp } from '../app'
import { bill, createBusiness, line } from '../testing'

interface Picker {
  keywords: Ref<string>
  serialList: Ref<SerialNumber[]>
  chosen: Ref<SerialNumber[]>
  toggle(serial: SerialNumber): void
  selectMany(command: { id: string; text: string }): void
}

test('serial numbers that are searched and ticked one after another are all chosen', async () => {
  const shop = createBusiness()
  const goodsId = shop.addGoods('电钻', { specialFunctionType: '2' })
  const serialNumberList = ['A1', 'A2', 'B1', 'B2'].map((hmxSerialNumber1) => ({ hmxSerialNumber1 }))
  const received = bill(shop.addPartner('甲'), [line(goodsId, 4, 5, { side: 'in', serialNumberList })])
  shop.command(shop.save(billTypes.receipt, received).id, commandCodes.audit)
  const app = createApp('')
  const send = (url: unknown, init?: RequestInit) => app.request(String(url), init) as Promise<Response>
  await signIn(shop.call.user, startSession(shop.call.user.id), shop.id, send)

  const params = { goodsId, hmxStorehouseId: '1', from: 'serial' }
  const picker = await open<Picker>('/pages/selectSerial/selectSerial', params, SerialPicker)
  const chosen = () => picker.chosen.value.map(({ hmxSerialNumber1 }) => hmxSerialNumber1)
  async function search(text: string) {
    picker.keywords.value = text
    await settled()
  }
  // When B2 is searched, A1 is no longer in the list, yet it has to stay chosen.
  for (const number of ['A1', 'B2']) {
    await search(number)
    picker.toggle(picker.serialList.value[0])
  }
  expect(chosen()).toEqual(['A1', 'B2'])
  await search('A')
  // Inverting touches just the listed numbers: A1 is dropped and A2 added, while B2 stays because
  // the search for A does not show it.
  picker.selectMany({ id: 'others', text: '反选' })
  expect(chosen()).toEqual(['A2', 'B2'])
  // A1 comes back and A2 is not doubled. The expected order is that of the numbers, not that of
  // ticking.
  picker.selectMany({ id: 'all', text: '全选' })
  expect(chosen()).toEqual(['A1', 'A2', 'B2'])
})

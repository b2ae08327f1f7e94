/*
 * Runs the payment order steps and the saving of share settings against a fake fetch. Each test
 * names the actions that succeed, and the rest are refused with one fixed message. The tests then
 * compare the returned number or link, the recorded request bodies, and the toast or dialog shown.
 */
import { modal, toast } from '@/platform/dialogs'
import { afterEach, expect, test, vi } from 'vitest'
import { usePaymentOrders } from './paymentOrders'
import { saveSetting, settingOf, type ShareSetting } from './settings'

/** Mocks a server that refuses all actions but these. Returns the request bodies by action. */
function serve(results: Record<string, unknown>) {
  // Returned while still empty and filled by later requests, so read it only after the call under
  // test has finished. A request without a body is recorded as undefined.
  const bodies: Record<string, unknown> = {}
  vi.stubGlobal('fetch', async (address: string, { body }: { body?: string }) => {
    const action = address.split('?')[0].split('/').at(-1)!
    bodies[action] = body && JSON.parse(body)
    // The presence of the key decides, not its value: an action listed with false or null still
    // succeeds.
    const success = action in results
    return Response.json({ success, code: success ? 200 : 500, message: '不行', result: results[action] })
  })
  return bodies
}

afterEach(() => {
  // The dialog is shared state, so a notice left open is answered before the next test.
  vi.unstubAllGlobals()
  modal.value?.answer(true)
})

const order = { orderId: '1', orderType: 6, orderMoney: 12.5 }
const approved = { getAuditStatusByAccountBookId: true }
const made = { ...approved, orderPaymentStatus: false, add: { orderNumber: 'P1' } }

// An existing payment order gives an empty number here because each case starts with a new, empty
// map. Undefined appears only where a step was refused.
test.each<[string, Record<string, unknown>, string | undefined]>([
  ['may not collect payments', { getAuditStatusByAccountBookId: false }, ''],
  ['already has a payment order', { ...approved, orderPaymentStatus: true }, ''],
  ['creates a payment order', made, 'P1'],
  ['gets no reply about existing orders', approved, undefined],
  ['may not create an order', { ...approved, orderPaymentStatus: false }, undefined],
])('the payment order of a business that %s', async (_, results, number) => {
  serve(results)
  expect(await usePaymentOrders().getShareOrder(order)).toBe(number)
})

test('the number of a payment order is kept for its bill only', async () => {
  const { getShareOrder } = usePaymentOrders()
  const bodies = serve(made)
  await getShareOrder(order)
  expect(bodies.add).toEqual({ ...order, accountBookId: '' })
  // Replaces the server but keeps the same getShareOrder, whose map remembers P1. The new server
  // accepts no add, so P1 can only come from that map, and bill 2 gets an empty number.
  serve({ ...approved, orderPaymentStatus: true })
  expect([await getShareOrder({ ...order, orderId: '2' }), await getShareOrder(order)]).toEqual(['', 'P1'])
})

const deliveries = { billId: '1,2', billType: 'xsckd', orderType: 6 }

test('the link to deliveries has the id of the share record that the server creates', async () => {
  // The reply holds shareId twice, and the part after the last one, 77, must be used.
  const bodies = serve({ addFromVnlc: 'a?shareId=old&shareId=77' })
  expect(await saveSetting(deliveries, settingOf())).toBe('shareId=77&tip=vnlc')
  expect(bodies.addFromVnlc).toEqual({ orderId: '1,2', orderType: '6', ...settingOf() })
})

test('the link to any other bill has its id, and its collection code is not checked', async () => {
  const query = { billId: '3', billType: 'xsthd', orderType: 7 }
  const setting = settingOf({ showPaymentQrCode: true, miniProgramQrCode: 'data:image/png;base64,AA' })
  // This server would refuse the bank account check, and the setting lacks a merchant, so getting
  // a link shows that the check was skipped. The picture given as a data URL is sent as an empty
  // string.
  const bodies = serve({ editConfig: null })
  expect(await saveSetting(query, setting)).toBe('billId=3&billType=xsthd&orderType=7&share=&tip=1')
  const hmxShareOrderConfig = { ...setting, paymentQrCode: '', miniProgramQrCode: '' }
  expect(bodies).toEqual({ editConfig: { orderId: '3', orderType: '7', hmxShareOrderConfig } })

  serve({})
  expect(await saveSetting(query, setting)).toBeUndefined()
  expect(toast.value?.text).toBe('不行')
})

// The first case has complete merchant data, so only the missing account can stop it. The last
// passes the local checks and is refused by addFromVnlc, whose message must appear in the dialog
// too.
test.each<[Partial<ShareSetting>, boolean, string]>([
  [{ showPaymentQrCode: true, merchantName: '店', merchantNumber: '1' }, false, '线上收款账户不存在，无法显示收款码！'],
  [{ showPaymentQrCode: true, merchantName: '店' }, true, '展示收款码时，商户名称或商户号不能为空！'],
  [{ showMiniProgramQrCode: true }, true, '展示小程序商城码时，小程序商城码不能为空！'],
  [{}, true, '不行'],
])('the share settings %j are refused with a message', async (options, existOnlinePaymentCollectionBank, notice) => {
  serve({ existOnlinePaymentCollectionBank })
  expect(await saveSetting(deliveries, settingOf(options))).toBeUndefined()
  expect(modal.value?.content).toBe(notice)
})

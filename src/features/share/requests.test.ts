import { modal, toast } from '@/platform/dialogs'
import { afterEach, expect, test, vi } from 'vitest'
import { usePaymentOrders } from './paymentOrders'
import { saveSetting, settingOf, type ShareSetting } from './settings'

/** A server that knows these actions; it keeps the bodies that it is sent, by action. */
function serve(results: Record<string, unknown>) {
  const asked: Record<string, unknown> = {}
  vi.stubGlobal('fetch', async (address: string, { body }: { body?: string }) => {
    const action = address.split('?')[0].split('/').at(-1)!
    asked[action] = body && JSON.parse(body)
    const success = action in results
    return Response.json({ success, code: success ? 200 : 500, message: '不行', result: results[action] })
  })
  return asked
}

afterEach(() => {
  vi.unstubAllGlobals()
  modal.value?.answer(true)
})

const order = { orderId: '1', orderType: 6, orderMoney: 12.5 }
const approved = { getAuditStatusByAccountBookId: true }
const made = { ...approved, orderPaymentStatus: false, add: { orderNumber: 'P1' } }

test.each<[string, Record<string, unknown>, string | undefined]>([
  ['may not collect', { getAuditStatusByAccountBookId: false }, ''],
  ['has an order already', { ...approved, orderPaymentStatus: true }, ''],
  ['makes an order', made, 'P1'],
  ['cannot tell of orders', approved, undefined],
  ['is refused an order', { ...approved, orderPaymentStatus: false }, undefined],
])('a business that %s', async (_, results, number) => {
  serve(results)
  expect(await usePaymentOrders().getShareOrder(order)).toBe(number)
})

test('the number of a payment order stays with its bill', async () => {
  const { getShareOrder } = usePaymentOrders()
  const asked = serve(made)
  await getShareOrder(order)
  expect(asked.add).toEqual({ ...order, accountBookId: '' })
  serve({ ...approved, orderPaymentStatus: true })
  expect([await getShareOrder({ ...order, orderId: '2' }), await getShareOrder(order)]).toEqual(['', 'P1'])
})

const deliveries = { billId: '1,2', billType: 'xsckd', orderType: 6 }

test('deliveries are shared by the record that the server makes for them', async () => {
  const asked = serve({ addFromVnlc: 'a?shareId=old&shareId=77' })
  expect(await saveSetting(deliveries, settingOf())).toBe('shareId=77&tip=vnlc')
  expect(asked.addFromVnlc).toEqual({ orderId: '1,2', orderType: '6', ...settingOf() })
})

test('any other bill is shared by its id, and its collection code is not looked at', async () => {
  const query = { billId: '3', billType: 'xsthd', orderType: 7 }
  const setting = settingOf({ showPaymentQrCode: true, miniProgramQrCode: 'data:image/png;base64,AA' })
  const asked = serve({ editConfig: null })
  expect(await saveSetting(query, setting)).toBe('billId=3&billType=xsthd&orderType=7&share=&tip=1')
  const hmxShareOrderConfig = { ...setting, paymentQrCode: '', miniProgramQrCode: '' }
  expect(asked).toEqual({ editConfig: { orderId: '3', orderType: '7', hmxShareOrderConfig } })

  serve({})
  expect(await saveSetting(query, setting)).toBeUndefined()
  expect(toast.value?.text).toBe('不行')
})

test.each<[Partial<ShareSetting>, boolean, string]>([
  [{ showPaymentQrCode: true, merchantName: '店', merchantNumber: '1' }, false, '线上收款账户不存在，无法显示收款码！'],
  [{ showPaymentQrCode: true, merchantName: '店' }, true, '展示收款码时，商户名称或商户号不能为空！'],
  [{ showMiniProgramQrCode: true }, true, '展示小程序商城码时，小程序商城码不能为空！'],
  [{}, true, '不行'],
])('the options %j are not saved', async (options, existOnlinePaymentCollectionBank, notice) => {
  serve({ existOnlinePaymentCollectionBank })
  expect(await saveSetting(deliveries, settingOf(options))).toBeUndefined()
  expect(modal.value?.content).toBe(notice)
})

/*
 * Checks what the user is told after a scan: a hint for unknown goods, a toast for a refusal, or a
 * dialog for goods that were not added. Server replies and the camera are replaced, while toast
 * and dialog are read from the platform's shared state. The dialog cases must answer every dialog,
 * because the lists of unnamed scans belong to the module and outlive a case.
 */
import { modal, toast } from '@/platform/dialogs'
import { scanWithCamera } from '@/platform/scanner'
import { beforeEach, expect, test, vi } from 'vitest'
import { nameMissing, nameRefused, queryGoodsInfo, scanByPda, scanCode } from './scanning'

vi.mock('@/platform/scanner', () => ({ scanWithCamera: vi.fn() }))

const hint = { openPopup: vi.fn(), setBarcodeData: vi.fn() }

const answer = (reply: object) =>
  vi.stubGlobal('fetch', async () => Response.json({ success: true, code: 200, message: '', ...reply }))

// The toast would otherwise carry over, and the mocks would count calls of earlier cases.
beforeEach(() => {
  toast.value = undefined
  vi.clearAllMocks()
})

test('a barcode finds its goods, opens the hint if there are none, or shows why it is refused', async () => {
  const request = { storehouseId: 'w1', barCode: '690' }
  answer({ result: { id: 'g1', specialFunctionType: '1,2' } })
  expect(await scanByPda(request, hint)).toMatchObject({ id: 'g1', specialColorSize: true })
  answer({ result: { id: 'g2' } })
  expect(await scanByPda(request, hint)).toMatchObject({ id: 'g2', specialColorSize: false })
  expect(hint.openPopup).not.toHaveBeenCalled()

  // A successful reply with a text instead of a record means that no goods were found.
  answer({ result: '商品不存在' })
  expect(await scanByPda(request, hint)).toBeUndefined()
  expect(hint.openPopup).toHaveBeenCalledWith('690')

  answer({ success: false, message: '仓库已停用' })
  expect(await scanByPda(request, hint)).toBeUndefined()
  expect(toast.value?.text).toBe('仓库已停用')
  // Still the one call from the unknown barcode: a refusal does not open the hint.
  expect(hint.openPopup).toHaveBeenCalledOnce()
})

// An empty text means that the camera worked but read nothing, so its notice differs from that of
// a failure.
test.each([
  ['690', '690', undefined],
  ['', undefined, '未识别到条码内容！'],
  [undefined, undefined, '扫码失败！'],
  [new Error('no camera'), undefined, '扫码失败！'],
])('the camera gives %s', async (scanned, code, notice) => {
  vi.mocked(scanWithCamera).mockImplementation(async () => {
    if (scanned instanceof Error) throw scanned
    return scanned
  })
  expect(await scanCode()).toBe(code)
  expect(toast.value?.text).toBe(notice)
})

test('goods that were scanned in vain several times are named with the number of scans, in dialogs that differ', async () => {
  const shown = () => [modal.value?.title, modal.value?.content]
  const naming = nameMissing('690')
  // The first dialog already took its barcode out of the list, so these three wait for the next
  // one. Their promises resolve at once, and only the first, `naming`, lasts until the last dialog
  // is closed.
  for (const barCode of ['690', '691', '690']) void nameMissing(barCode)
  expect(shown()).toEqual(['扫描的商品没有加入', '请在单据上重新扫描：\n690'])
  modal.value!.answer(true)
  // The next dialog opens only after the awaited answer has resumed the loop, hence the waiting.
  await vi.waitFor(() => expect(shown()).toEqual(['还有扫描的商品没有加入', '请在单据上重新扫描：\n690（2次）\n691']))
  modal.value!.answer(true)
  await naming
  expect(modal.value).toBeUndefined()
})

test('why codes were refused stands in one dialog with the barcodes to scan again', async () => {
  const naming = nameMissing('690')
  for (const number of ['S1', 'S2', 'S1']) void nameRefused(`${number}是手机的序列号`)
  void nameMissing('691')
  modal.value!.answer(true)
  // Refusals come before the barcodes, whatever the order of scanning, and equal messages are
  // merged with their count.
  const content = 'S1是手机的序列号（2次）\nS2是手机的序列号\n请在单据上重新扫描：\n691'
  await vi.waitFor(() => expect(modal.value).toMatchObject({ title: '还有扫描的商品没有加入', content }))
  modal.value!.answer(true)
  await naming
  expect(modal.value).toBeUndefined()
})

test('the hint receives the record of the barcode library, and the user sees the message of a refusal', async () => {
  const record = { barCode: '690', name: '矿泉水' }
  answer({ result: record })
  await queryGoodsInfo('690', hint)
  expect(hint.setBarcodeData).toHaveBeenCalledWith(record)
  answer({ success: false, message: '条码库中没有' })
  await queryGoodsInfo('691', hint)
  expect(toast.value?.text).toBe('条码库中没有')
  // The count stays at one, as a refused query passes no record to the hint.
  expect(hint.setBarcodeData).toHaveBeenCalledOnce()
})

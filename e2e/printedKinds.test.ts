/*
 * Prints bills of many kinds on a cloud printer and on receipts, and compares the figures on paper
 * with those in the editors. The test first stores a printer and templates through the API. In a
 * first round it opens the bills one after another, notes their figures and sends most of them to
 * the cloud printer. The second round prints receipts while it goes back through the pages that
 * the first round left open, so it must take them in reverse order.
 */
import { addDefaultTemplate } from '@/features/print/template/defaults'
import { invoiceKinds } from '@rules/bill/invoice'
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import { bill as fieldTables } from '@rules/print/fields'
import { expect, vi } from 'vitest'
import { BillPage } from './billPage'
import { connect } from './client'
import { test, type Phone } from './harness'
import { SimulatedPrinter } from './printer'
import type { Server } from './server'

/** One kind of bill for each way in which editors provide data for printing, and the label of its total on receipts. */
const kinds: [kind: { page: string; menu: string }, amount?: string][] = [
  [billKinds[billTypes.receipt], '应付金额'],
  [billKinds[billTypes.salesExchange], '换货差额'],
  [billKinds[billTypes.count]],
  [billKinds[billTypes.transfer], '合计金额'],
  [billKinds[billTypes.costAdjustment]],
  [billKinds[billTypes.otherOut], '合计金额'],
  [billKinds[billTypes.collection]],
  [billKinds[billTypes.receivableLowered]],
  [billKinds[billTypes.expense], '付出金额'],
  [billKinds[billTypes.accountTransfer], '转出金额'],
  [invoiceKinds[1], '价税合计'],
]
/**
 * These kinds skip the cloud printer. They have no label, so their total is not compared either.
 */
const receiptsOnly: typeof kinds = [[billKinds[billTypes.disassembly]], [billKinds[billTypes.finishedGoods]]]

const figuresIn = (text: string) =>
  (text.replace(/@\d+|(?<=\d),(?=\d{3}\b)/g, '').match(/-?\d+(\.\d+)?/g) ?? []).map(Number)

async function setUpPrinting(server: Server) {
  const { call } = await connect(server)
  await call('POST', '/hmxCloudPrint/hmxCloudPrint/add', { name: '办公室', deviceId: 'A1', checkCode: '1' })
  // The app's template code runs here in the test process, where this stub answers null for each
  // stored key.
  vi.stubGlobal('localStorage', { getItem: () => null })
  for (const orderType of Object.keys(fieldTables)) {
    const value = JSON.stringify(addDefaultTemplate(orderType))
    await call('POST', '/hmxprinttemplate/hmxPrintTemplate/add', { systemType: '2', orderType, value })
  }
}

/** Opens the newest bill of a kind. Returns the last figure of its first line, and its total. */
async function openNewest(phone: Phone, path: string) {
  await phone.open(path)
  await new BillPage(phone).choose('更多', '上一单')
  // Pages that were opened before can still be in the document, so the search stays within the
  // page of this path.
  const editor = phone.page.locator(`[data-page="${path}"]`)
  const [line] = figuresIn(await editor.locator('article').first().innerText()).slice(-1)
  // `allInnerTexts` does not wait and may return an empty list, so for a bill without a total
  // `amount` is undefined.
  const [amount] = figuresIn((await editor.locator('footer .amount').allInnerTexts()).join())
  return { line, amount }
}

async function cloudDocument({ page }: Phone, bill: BillPage): Promise<string> {
  await bill.choose('更多', '打印')
  await bill.press('云打印')
  await page.getByRole('radio', { name: '办公室' }).waitFor()
  await bill.press('完成')
  await page.getByRole('radio', { name: '二等分' }).waitFor()
  const [job] = await Promise.all([page.waitForResponse(/\/print$/), bill.press('确定')])
  const { htmlCode } = job.request().postDataJSON()
  // Tags become spaces, not nothing, to keep neighbouring cells apart: '<td>3</td><td>12</td>'
  // must read as 3 and 12, not as 312. The `s` flag lets the first part remove a head of several
  // lines.
  return htmlCode.replace(/^.*<body>|<[^>]+>/gs, ' ')
}

async function receipt({ page }: Phone, bill: BillPage, printer: SimulatedPrinter) {
  await bill.choose('更多', '打印')
  const shown = await page.getByLabel('小票').innerText()
  // The locator matches the button only while it is enabled, so waiting for it again below means
  // waiting for the end of the print.
  const print = page.locator('footer:visible button:enabled', { hasText: '打印' })
  await print.click()
  // The first piece shows that printing has begun. This works only if the paper of the previous
  // bill was taken, which the return below does.
  await expect.poll(() => printer.pieces.length, { timeout: 10_000 }).toBeGreaterThan(0)
  await print.waitFor({ timeout: 30_000 })
  await bill.press('返回')
  await page.getByLabel('小票').waitFor({ state: 'detached' })
  return [shown, printer.takePaper().join('\n')]
}

test(
  'bills of every family are printed with their figures, on the cloud printer and on receipts',
  { timeout: 240_000 },
  async ({ phone, server }) => {
    const bill = new BillPage(phone)
    const printer = await SimulatedPrinter.create(phone)
    await Promise.all([setUpPrinting(server), phone.signIn()])

    const opened = []
    for (const row of [...kinds, ...receiptsOnly]) {
      const [{ page, menu }, label] = row
      const figures = await openNewest(phone, page.slice(1))
      // The newest page goes to the front: after A, B and C the list is C, B, A, the order in
      // which going back uncovers them.
      opened.unshift({ path: page.slice(1), menu, label, ...figures })
      // `includes` compares by identity, which works because the spread above passes on the same
      // row objects.
      if (!kinds.includes(row)) continue
      const document = await cloudDocument(phone, bill)
      expect(figuresIn(document), menu).toContain(figures.line)
      expect(document, menu).not.toMatch(/undefined|null|NaN|object/)
    }

    await phone.open('pages/printSet/bluetoothConnect')
    await bill.press('开始搜索')
    for (const { path, menu, label, line, amount } of opened) {
      await phone.shows(path)
      for (const text of await receipt(phone, bill, printer)) {
        expect(figuresIn(text), menu).toContain(line)
        expect(text, menu).not.toMatch(/undefined|null|NaN|object/)
        // The total is the first figure after the label. If the label is missing, the split has no
        // second part and `figuresIn` throws, so the test fails then too.
        if (label) expect(figuresIn(text.split(label)[1])[0], menu).toBe(amount)
      }
      // Closes this bill, which uncovers the one that the next round expects.
      await bill.press('返回')
    }
  },
)

/*
 * Tests printing from the server's requests to the drawn bill: who may store receipt templates,
 * what becomes of a job for a cloud printer, which address a phone prints and which rights allow
 * printing. Each test creates a business of its own, whose shop sends requests as the owner, while
 * hire gives a member with just the listed rights.
 */
import BookPicker from '@/features/home/BookPicker.vue'
import { drawBill } from '@/features/print/cloud/job'
import { sale } from '@/features/print/testing'
import { run, signIn } from '@/testing/phone'
import { expect, test } from 'vitest'
import { startSession } from '../access/users'
import { createApp } from '../app'
import { createBusiness } from '../testing'
import { cloudTemplatesOf } from './cloudTemplates'

const templates = '/hmxprinttemplate/hmxPrintTemplate'
const orderType = '销售出库单'
/**
 * Nine sections are what the server demands. The mark tells the templates apart when they are read
 * back.
 */
const template = (mark: string) => ({
  systemType: '2',
  orderType,
  value: JSON.stringify(Array(9).fill({ mark })),
  id: '',
})

test('each type of bill has one receipt template, which a clerk may add but not change', async () => {
  const shop = createBusiness()
  const clerk = shop.hire({ 销售出库: ['view', 'print'] })
  const { id } = await clerk.ask(`POST ${templates}/add`, template('a'))
  // The clerk's right to add ended with the first template, since the type now has one and the
  // clerk may not edit the print settings.
  await expect(clerk.ask(`POST ${templates}/add`, template('b'))).rejects.toThrow('权限')
  await expect(clerk.ask(`POST ${templates}/edit`, { ...template('b'), id })).rejects.toThrow('权限')
  // An empty list is valid JSON, but has 0 sections instead of 9.
  await expect(shop.ask(`POST ${templates}/edit`, { id, value: '[]' })).rejects.toThrow('模板内容无法识别')
  await shop.ask(`POST ${templates}/add`, template('c'))

  // The owner's template c has replaced a, yet keeps the id that the clerk's request returned.
  const stored = [{ ...template('c'), id }]
  expect(
    await clerk.ask(`GET ${templates}/queryByOrderTypeAndSystemType`, { systemType: '2', orderType }),
  ).toMatchObject(stored)
  expect(await shop.ask(`GET ${templates}/list`, { systemType: '2' })).toMatchObject(stored)
  const cloudTemplates: { value: string }[] = await shop.ask(`GET ${templates}/list`, { orderType })
  // Without systemType the list consists of cloud templates. They have 8 sections where receipt
  // templates have 9, so the length shows which kind was returned.
  expect(new Set(cloudTemplates.map(({ value }) => JSON.parse(value).length))).toEqual(new Set([8]))
})

test('a job for a cloud printer is only stored, and its document is shown to the sender alone, without scripts', async () => {
  const shop = createBusiness()
  const jobs = '/hmxCloudPrinting/hmxCloudPrinting'
  const job = { orderId: '1', deviceIds: 'A1', htmlCode: '<p>单据</p>', printType: 1, appFlag: 0 }
  // The same job is accepted further down, once a printer with the device ID A1 has been added.
  await expect(shop.ask(`POST ${jobs}/print`, job)).rejects.toThrow('请先选择云打印机')
  await shop.ask('POST /hmxCloudPrint/hmxCloudPrint/add', { name: '前台', deviceId: 'A1', checkCode: 'secret' })
  expect(JSON.stringify(await shop.ask('GET /hmxCloudPrint/hmxCloudPrint/queryPrinter'))).not.toContain('secret')

  const { message, result: cusOrderId } = await shop.send(`POST ${jobs}/print`, job)
  expect(message).toContain('只保存')
  // Uses fetch, since the document comes as a plain response whose headers matter here.
  const document = await shop.fetch(`GET ${jobs}/document`, { cusOrderId })
  expect(await document.text()).toBe(job.htmlCode)
  expect(document.headers.get('Content-Security-Policy')).toMatch(/^sandbox;/)
  // The right to print is not enough: this member did not send the job.
  await expect(shop.hire({ 销售出库: ['print'] }).ask(`GET ${jobs}/document`, { cusOrderId })).rejects.toThrow('自己的')
})

test('cloud prints have the present address of the business, also from phones that signed in before it moved', async () => {
  const shop = createBusiness()
  const { user } = shop.hire({})
  // The phone signs in before the address changes, so it can learn the new one only when
  // BookPicker runs after the edit. Its requests go straight to an app in this process, without a
  // network.
  await signIn(user, startSession(user.id), shop.id, async (url, init) => createApp('').request(String(url), init))
  const record = await shop.ask('GET /accountbookinfo/hmxAccountBook/queryById', { id: shop.id })
  await shop.ask('PUT /accountbookinfo/hmxAccountBook/edit', { ...record, address: '新仓库路9号' })
  await run(BookPicker)
  const [{ value }] = cloudTemplatesOf(sale.billType, '')
  expect(drawBill(sale, value, [])).toContain('新仓库路9号')
})

test.each([
  ['may', { 销售出库: ['print'] }],
  ['may', { 销项发票信息: ['print'] }],
  ['may', { 报损单: ['view'] }],
  ['may not', { 销售出库: ['view'], 销项发票信息: ['view'] }],
])('a member %s print with %o', async (expected, rights) => {
  // Uses send, which returns the refusal as an answer instead of throwing it, so that one line
  // checks both outcomes.
  const { success } = await createBusiness().hire(rights).send('GET /hmxCloudPrint/hmxCloudPrint/queryPrinter')
  expect(success).toBe(expected === 'may')
})

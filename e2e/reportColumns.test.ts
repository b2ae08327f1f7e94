import { reportGroups, type ReportEntry } from '@/features/report/catalogue'
import { withExtensions } from '@/features/report/detailText'
import { flat, type Layout } from '@/features/report/layout'
import { randomUUID } from 'node:crypto'
import type { Request } from 'playwright-core'
import { expect } from 'vitest'
import { test, type Phone } from './harness'

/** The ids of the reports on stock, trade and production whose rows open a page with columns. */
const reports = [
  9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23, 24, 25, 26, 30, 32, 33, 34, 49, 52, 53, 61, 62, 63, 64, 65,
  66, 100, 101, 102,
]

/** The ids of such reports on finances. */
const finances = [41, 42, 43, 44, 45, 47, 48, 55]

/** Columns with optional input of the user, which may be empty. */
const optional =
  /^xh$|ExtendField\d$|^outerGoods|^reconciliation(Date|By)|[rR]emark$|^hmxSerialNumber2$|^materialCode$|^postscript$/

/** Columns for which the sample business has no data. */
const unfilled = ['颜色尺码销售统计: 商品规格 specs', '颜色尺码采购统计: 商品规格 specs']

type Row = Record<string, unknown>

const isFilled = (value: unknown) => value != null && value !== ''

/** Repeats the request of a list for a much longer period and without paging, and returns the rows. */
async function allRows({ page }: Phone, request: Request) {
  const url = new URL(request.url())
  const params: Row = request.postDataJSON() ?? Object.fromEntries(url.searchParams)
  const firstDays = Object.keys(params).filter((key) => /^(begin|start)/.test(key))
  const data = { ...params, ...Object.fromEntries(firstDays.map((key) => [key, '2000-01-01'])), pageSize: 1000 }
  const sent = request.method() === 'GET' ? { params: data as Record<string, string | number> } : { data }
  // The server repeats its reply to a request with a known id.
  const headers = { ...request.headers(), 'x-request-id': randomUUID() }
  const reply = await page.request.fetch(url.origin + url.pathname, { method: request.method(), headers, ...sent })
  return ((await reply.json()).result.records as Row[]).map(withExtensions)
}

/** Whether a request is for the first rows of a list. */
const isList = (request: Request) =>
  /pageNo\W+1\b/.test(request.url() + request.postData()) && !/Total|Sum$|\/sum|hmxGoods\/list/.test(request.url())
const readsLayout = (request: Request) => request.url().includes('FieldShowSetting/getByApi')
const firstRow = ({ page }: Phone) => page.locator('.list-row:visible').first()

/** The request that an action triggers. */
async function requestAfter({ page }: Phone, action: () => Promise<unknown>, wanted = isList) {
  const [request] = await Promise.all([page.waitForRequest(wanted), action()])
  return request
}

/** Extends the period if the list has no rows, as early in a month. */
async function findRows(phone: Phone) {
  await phone.settles()
  if (await firstRow(phone).isVisible()) return
  await phone.page
    .getByRole('button', { name: /本月|本年/ })
    .last()
    .click()
  await phone.page.getByRole('dialog').getByRole('button', { name: '当前账期' }).click()
  await phone.settles()
}

/**
 * The rows of the list in front, and the name of the table on the page that a row opens. If a row opens another list
 * instead, the rows and table of that list.
 */
async function rowsAndTable(phone: Phone, list: Request): Promise<{ rows: Row[]; table: string }> {
  const rows = await allRows(phone, list)
  const path = await phone.page.locator('[data-page]:visible').last().getAttribute('data-page')
  await findRows(phone)
  const next = await requestAfter(
    phone,
    () => firstRow(phone).click(),
    (request) => isList(request) || readsLayout(request),
  )
  const found = isList(next)
    ? await rowsAndTable(phone, next)
    : { rows, table: new URL(next.url()).searchParams.get('api')! }
  await phone.settles()
  await phone.page.getByRole('button', { name: '返回' }).filter({ visible: true }).click()
  await phone.shows(path!)
  return found
}

/** Opens and closes the filter panel, so that a failed request for its options is noticed. */
async function openPanel(phone: Phone) {
  const button = phone.page.getByRole('button', { name: '更多筛选' })
  if (!(await button.count())) return
  await button.click()
  await phone.page.getByRole('button', { name: '关闭筛选' }).click()
  await phone.page.getByRole('dialog').waitFor({ state: 'hidden' })
}

/** The pages whose views were already opened. Several reports can have the same page. */
const visited = new Set<string>()

/** Opens a report in each view that its title offers, and yields the rows and the table of each. */
async function* everyView(phone: Phone, { id, path }: ReportEntry) {
  const { page } = phone
  yield await rowsAndTable(phone, await requestAfter(phone, () => phone.open(path.slice(1), { id })))
  await openPanel(phone)
  const title = page.locator('h1 button:visible')
  if (visited.has(path) || !(await title.count())) return
  visited.add(path)
  const first = await title.innerText()
  const options = page.getByRole('dialog').getByRole('button')
  await title.click()
  await options.first().waitFor()
  const others = (await options.allInnerTexts()).filter((text) => text.trim() !== first.trim())
  for (const [index, name] of others.entries()) {
    if (index) await title.click()
    yield await rowsAndTable(phone, await requestAfter(phone, () => options.filter({ hasText: name }).click()))
  }
}

test('in the sample business, every column of a report contains data', { timeout: 300_000 }, async ({ phone }) => {
  await phone.signIn()
  // The home page stores its shortcuts with the same request, so only the entries of reports are column layouts.
  const layouts = new Map<string, Layout>()
  phone.page.on('request', (request) => {
    if (!request.url().endsWith('FieldShowSetting/add')) return
    const { api, fieldSetting } = request.postDataJSON()
    layouts.set(api, JSON.parse(fieldSetting))
  })

  const entries = reportGroups
    .flatMap(({ entries }) => entries)
    .filter(({ id }) => [...reports, ...finances].includes(id))
  const shown = new Map<string, Row[]>()
  for (const entry of entries) {
    for await (const { rows, table } of everyView(phone, entry))
      shown.set(table, [...(shown.get(table) ?? []), ...rows])
    await phone.open('pages/baobiao/baobiao')
    await phone.settles()
  }

  await expect.poll(() => [...shown.keys()].filter((table) => !layouts.has(table))).toEqual([])
  const empty = [...shown].flatMap(([table, rows]) =>
    flat(layouts.get(table)!)
      .filter(({ props }) => !optional.test(props) && !rows.some((one) => isFilled(one[props])))
      .map(({ morenName, props }) => `${table}: ${morenName} ${props}`),
  )
  expect(empty.filter((column) => !unfilled.includes(column))).toEqual([])
})

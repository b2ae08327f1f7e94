import { reportGroups, type ReportEntry } from '@/features/report/catalogue'
import { withExtensions } from '@/features/report/detailText'
import { flat, type Layout } from '@/features/report/layout'
import type { Request } from 'playwright-core'
import { expect } from 'vitest'
import { test, type Phone } from './harness'

/** The reports whose rows open a page of columns, by their ids in the report tab. */
const reports = [
  9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23, 24, 25, 26, 30, 32, 33, 34, 49, 52, 53, 61, 62, 63, 64, 65,
  66, 100, 101, 102,
]

/** The same of the finances. */
const finances = [41, 42, 43, 44, 45, 47, 48, 55]

/** Only what a user has chosen to enter fills these. */
const optional =
  /^xh$|ExtendField\d$|^outerGoods|^reconciliation(Date|By)|[rR]emark$|^hmxSerialNumber2$|^materialCode$|^postscript$/

/** The sample business has nothing to put there. */
const unknown = ['颜色尺码销售统计: 商品规格 specs', '颜色尺码采购统计: 商品规格 specs']

type Row = Record<string, unknown>

const isFilled = (value: unknown) => value != null && value !== ''

/** The rows of all times, asked for as the page has asked for its first ones. */
async function allRows({ page }: Phone, asked: Request) {
  const url = new URL(asked.url())
  const given: Row = asked.postDataJSON() ?? Object.fromEntries(url.searchParams)
  const firstDays = Object.keys(given).filter((key) => /^(begin|start)/.test(key))
  const data = { ...given, ...Object.fromEntries(firstDays.map((key) => [key, '2000-01-01'])), pageSize: 1000 }
  const sent = asked.method() === 'GET' ? { params: data as Record<string, string | number> } : { data }
  const reply = await page.request.fetch(url.origin + url.pathname, {
    method: asked.method(),
    headers: asked.headers(),
    ...sent,
  })
  return ((await reply.json()).result.records as Row[]).map(withExtensions)
}

const isList = (request: Request) =>
  /pageNo/.test(request.url() + request.postData()) && !/Total|Sum$|\/sum|hmxGoods\/list/.test(request.url())
const readsLayout = (request: Request) => request.url().includes('FieldShowSetting/getByApi')
const firstRow = ({ page }: Phone) => page.locator('.list-row:visible').first()

/** The request that an action leads to. */
async function requestAfter({ page }: Phone, action: () => Promise<unknown>, wanted = isList) {
  const [request] = await Promise.all([page.waitForRequest(wanted), action()])
  return request
}

/** Early in a month or a year there may be nothing yet. */
async function findRows(phone: Phone) {
  for (const [shown, longer] of [
    ['本月', '本年'],
    ['本年', '去年'],
  ]) {
    await phone.settles()
    if (await firstRow(phone).isVisible()) return
    await phone.page.getByRole('button', { name: shown }).click()
    await phone.page.getByRole('button', { name: longer }).click()
  }
}

/** The rows of the list in front and the table of their columns. Where a row opens a further list, those of that one. */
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

/** A panel asks for the choices of its filters when it opens, and the server has to know them all. */
async function openPanel(phone: Phone) {
  const button = phone.page.getByRole('button', { name: '更多筛选' })
  if (!(await button.count())) return
  await button.click()
  await phone.page.getByRole('button', { name: '关闭筛选' }).click()
  await phone.page.getByRole('dialog').waitFor({ state: 'hidden' })
}

/** Several entries may lead to the views of one page. */
const turned = new Set<string>()

/** The rows and the table of every view that the title of a report offers. */
async function* everyView(phone: Phone, { id, path }: ReportEntry) {
  const { page } = phone
  yield await rowsAndTable(phone, await requestAfter(phone, () => phone.open(path.slice(1), { id })))
  await openPanel(phone)
  const title = page.locator('h1 button:visible')
  if (turned.has(path) || !(await title.count())) return
  turned.add(path)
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

test(
  'the sample business fills every column that the page of a row offers',
  { timeout: 300_000 },
  async ({ phone }) => {
    await phone.signIn()
    // The home page keeps its shortcuts in the same way, so only what a report has asked for is read as columns.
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
    expect(empty.filter((column) => !unknown.includes(column))).toEqual([])
  },
)

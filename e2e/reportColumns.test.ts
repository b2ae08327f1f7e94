import type { Column, ColumnGroup } from '@/common/columns/column'
import { reportGroups } from '@/features/report/catalogue'
import { withExtensions } from '@/features/report/detailText'
import { flat } from '@/features/report/layout'
import type { Request } from 'playwright-core'
import { expect } from 'vitest'
import { test, type Phone } from './harness'

/** The reports whose rows open a page of columns, by their ids in the report tab. */
const reports = [
  9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23, 24, 25, 26, 30, 32, 33, 34, 49, 52, 53, 61, 62, 63, 64, 65,
  66, 100, 101, 102,
]

/** The same of the finances. The rows of the money accounts open a further list first. */
const finances = [41, 42, 43, 44, 45, 47, 48]
const moneyAccounts = 42

/** Only what a user has chosen to enter fills these. */
const optional =
  /^xh$|ExtendField\d$|^outerGoods|^reconciliation(Date|By)|[rR]emark$|^hmxSerialNumber2$|^materialCode$|^postscript$/

/** The sample business has nothing to put there. */
const unknown = [
  '颜色尺码销售统计: 商品规格 specs',
  '颜色尺码采购统计: 商品规格 specs',
  '颜色尺码库存查询: 商品规格 specs',
]

const isFilled = (value: unknown) => value != null && value !== ''

/** The rows of all times, asked for as the page has asked for its first ones. */
async function allRows({ page }: Phone, asked: Request) {
  const url = new URL(asked.url())
  const given: Record<string, unknown> = asked.postDataJSON() ?? Object.fromEntries(url.searchParams)
  const firstDays = Object.keys(given).filter((key) => /^(begin|start)/.test(key))
  const data = { ...given, ...Object.fromEntries(firstDays.map((key) => [key, '2000-01-01'])), pageSize: 1000 }
  const sent = asked.method() === 'GET' ? { params: data as Record<string, string | number> } : { data }
  const reply = await page.request.fetch(url.origin + url.pathname, {
    method: asked.method(),
    headers: asked.headers(),
    ...sent,
  })
  return ((await reply.json()).result.records as Record<string, unknown>[]).map(withExtensions)
}

const isList = (request: Request) =>
  /pageNo/.test(request.url() + request.postData()) && !/Total|Sum$|\/sum/.test(request.url())
const isLayout = (request: Request) => request.url().endsWith('FieldShowSetting/add')

test(
  'the sample business fills every column that the page of a row offers',
  { timeout: 240_000 },
  async ({ phone }) => {
    await phone.signIn()
    const { page } = phone
    const empty: string[] = []
    for (const { id, text, path } of reportGroups
      .flatMap(({ entries }) => entries)
      .filter(({ id }) => [...reports, ...finances].includes(id))) {
      await phone.settles()
      const row = page.locator('.list-row:visible').first()
      let [list] = await Promise.all([page.waitForRequest(isList), phone.open(path.slice(1), { id })])
      if (id === moneyAccounts) [list] = await Promise.all([page.waitForRequest(isList), row.click()])
      const rows = await allRows(phone, list)
      // Early in a month or a year there may be nothing yet.
      for (const [shown, longer] of [
        ['本月', '本年'],
        ['本年', '去年'],
      ]) {
        await phone.settles()
        if (await row.isVisible()) break
        await page.getByRole('button', { name: shown }).click()
        await page.getByRole('button', { name: longer }).click()
      }
      const [layout] = await Promise.all([page.waitForRequest(isLayout), row.click()]).catch(() =>
        expect.fail(`${text} opens no row`),
      )
      const columns = flat(JSON.parse(layout.postDataJSON().fieldSetting) as (Column | ColumnGroup)[])
      const unfilled = columns.filter(({ props }) => !optional.test(props) && !rows.some((one) => isFilled(one[props])))
      empty.push(...unfilled.map(({ morenName, props }) => `${text}: ${morenName} ${props}`))
      await phone.settles()
      await phone.open('pages/baobiao/baobiao')
    }
    expect(empty.filter((column) => !unknown.includes(column))).toEqual([])
  },
)

import { pages } from '@/pages'
import { expect } from 'vitest'
import { Phone, test } from './harness'

/** What a page is opened with to work on, where the record in a row of a list does not do. */
const line = { goodsId: '1', formulaId: '1' }
const given: Record<string, Record<string, unknown>> = {
  'pages/baobiao/AgencyDateils': { type: 1 },
  'pages/baobiao/AgencyDateilsToDo': { type: 11, zhuangtai: '待审核' },
  'pages/baobiao/BaoBiaoLiePeiZhi': { item: { api: '销售单汇总表', fieldSetting: [], preArr: [] } },
  'pages/common/CostPriceInput': { list: [line] },
  'pages/salesBills/components/customSetting': { params: line },
  'pages/salesBills/components/formulaCustom': { params: line },
}

/** This many phones share the pages. */
const phones = 4

test('every page opens without an error in the console', { timeout: 180_000 }, async ({ server, browser }) => {
  const waiting = [...pages.keys()]
  const faults: [path: string, ...errors: string[]][] = []

  async function openPages(): Promise<void> {
    const phone = await Phone.start(browser, server.address)
    await phone.signIn()
    const memory = await phone.page.evaluate(() =>
      tabStorage!.keys().map((key) => [key, tabStorage!.get(key)] as const),
    )
    for (let path = waiting.shift(); path; path = waiting.shift()) {
      try {
        await phone.open(path, given[path] ?? { item: {} })
        const errors = await phone.takeErrors()
        if (errors.length) faults.push([path, ...errors])
        // The sign-in page, for one, has forgotten the user.
        await phone.page.evaluate((memory) => memory.forEach(([key, value]) => tabStorage!.set(key, value)), memory)
        await phone.open('pages/wode/wode')
      } catch (error) {
        faults.push([path, String(error), ...(await phone.takeErrors())])
        return openPages()
      }
    }
  }

  await Promise.all(Array.from({ length: phones }, openPages))
  expect(faults).toEqual([])
})

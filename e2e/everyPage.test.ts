/*
 * Opens each registered page in a real browser and reports the ones that log an error or fail to
 * open. Several phones take paths from one shared queue, so a path is opened by one phone only.
 * Faults are gathered in a common list and checked at the end, so that one broken page does not
 * hide the others.
 */
import { pages } from '@/pages'
import { expect } from 'vitest'
import { Phone, test } from './harness'

/** The parameters of the pages that need other ones than a record. */
const line = { goodsId: '1', formulaId: '1' }
const pageParams: Record<string, Record<string, unknown>> = {
  'pages/baobiao/AgencyDateils': { type: 1 },
  'pages/baobiao/AgencyDateilsToDo': { type: 11, zhuangtai: '待审核' },
  'pages/baobiao/BaoBiaoLiePeiZhi': { item: { api: '销售单汇总表', fieldSetting: [], preArr: [] } },
  'pages/common/CostPriceInput': { list: [line] },
  'pages/salesBills/components/customSetting': { params: line },
  'pages/salesBills/components/formulaCustom': { params: line },
}

/** The number of phones that open the pages in parallel. */
const phones = 4

test('every page opens without an error in the console', { timeout: 180_000 }, async ({ server, browser }) => {
  const remaining = [...pages.keys()]
  const faults: [path: string, ...errors: string[]][] = []

  async function openPages(): Promise<void> {
    const phone = await Phone.start(browser, server.address)
    await phone.signIn()
    // A copy of what this phone has stored after signing in, put back after each page that opened,
    // so that the next one starts signed in.
    const stored = await phone.page.evaluate(() =>
      tabStorage!.keys().map((key) => [key, tabStorage!.get(key)] as const),
    )
    for (let path = remaining.shift(); path; path = remaining.shift()) {
      try {
        // A page without an entry in pageParams gets an empty record.
        await phone.open(path, pageParams[path] ?? { item: {} })
        const errors = await phone.takeErrors()
        if (errors.length) faults.push([path, ...errors])
        // Some pages, such as the sign-in page, clear the stored data.
        await phone.page.evaluate((entries) => entries.forEach(([key, value]) => tabStorage!.set(key, value)), stored)
        await phone.open('pages/wode/wode')
      } catch (error) {
        faults.push([path, String(error), ...(await phone.takeErrors())])
        // Goes on with a new phone, since the old one may be stuck. The failed path has already
        // left the queue and is not tried again, so the recursion ends.
        return openPages()
      }
    }
  }

  await Promise.all(Array.from({ length: phones }, openPages))
  expect(faults).toEqual([])
})

import { pages } from '@/pages'
import { expect } from 'vitest'
import { Phone, test } from './harness'

/** This many phones share the pages. */
const phones = 4

test('every page opens without an error in the console', { timeout: 180_000 }, async ({ server, browser }) => {
  const waiting = [...pages.keys()]
  const faults: Record<string, string[]> = {}

  async function openPages(): Promise<void> {
    const phone = await Phone.start(browser, server.address)
    await phone.signIn()
    const memory = await phone.page.evaluate(() => ({ ...localStorage }))
    for (let path = waiting.shift(); path; path = waiting.shift()) {
      try {
        await phone.open(path)
        await phone.settles()
        // The sign-in page, for one, has forgotten the user.
        await phone.page.evaluate((memory) => void Object.assign(localStorage, memory), memory)
        await phone.open('pages/wode/wode')
      } catch (error) {
        faults[path] = [String(error), ...phone.takeErrors()]
        return openPages()
      }
      const errors = phone.takeErrors()
      if (errors.length) faults[path] = errors
    }
  }

  await Promise.all(Array.from({ length: phones }, openPages))
  expect(faults).toEqual({})
})

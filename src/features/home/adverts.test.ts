/*
 * Checks that `loadAdvert` skips adverts meant for another account book and takes the next one
 * that fits.
 */
import { storage } from '@/platform/storage'
import { expect, onTestFinished, test, vi } from 'vitest'
import { loadAdvert } from './adverts'

test('an advert for one account book is not shown in another', async () => {
  const records = [{ picture: 'a', accountBookId: '1' }, { picture: 'b' }]
  // Each call needs a new response, because a body can be read only once.
  vi.stubGlobal('fetch', async () => new Response(JSON.stringify({ success: true, result: { records } })))
  onTestFinished(() => void vi.unstubAllGlobals())
  const pictureIn = async (book: string) => {
    storage.set('account_book_id', book)
    return (await loadAdvert())?.picture
  }
  expect([await pictureIn('1'), await pictureIn('2')]).toEqual(['a', 'b'])
})

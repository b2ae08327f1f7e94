/*
 * Checks where `partnerOnPaper` gets its data: from the server's reply, from the partners stored
 * on the phone, or from neither.
 */
import { storage } from '@/platform/storage'
import { afterEach, expect, test, vi } from 'vitest'
import { partnerOnPaper } from './partner'

afterEach(() => vi.unstubAllGlobals())

/**
 * `known` and `present` share the id 7 but differ in name, which shows whether the stored partner
 * or the reply was used.
 */
const [known, other, present] = ['山客', '别家', '山客（新）'].map((companyName, index) => ({
  id: index === 1 ? '8' : '7',
  companyName,
}))

test.each([
  ['is read for each paper', '7', async () => Response.json({ success: true, code: 200, result: present }), present],
  ['is the one that the phone knows if the reply is lost', '7', () => Promise.reject(new TypeError()), known],
  ['is never another one', '9', () => Promise.reject(new TypeError()), {}],
  ['is missing if the bill has none', undefined, () => Promise.reject(new TypeError()), {}],
])('the partner on a printed or shared bill %s', async (_, id, fetch, partner) => {
  storage.set('WLDW', [other, known])
  vi.stubGlobal('fetch', fetch)
  expect(await partnerOnPaper(id)).toEqual(partner)
})

import { toast } from '@/platform/dialogs'
import { afterEach, expect, test, vi } from 'vitest'
import { h, type SetupContext, type VNode } from 'vue'
import { renderToString } from 'vue/server-renderer'
import ShareCard from './share.vue'

/** What the user can tap: the two buttons on the card, and the cancel button of the sheet. */
let controls: Record<string, () => unknown> = {}

vi.mock('@/components/BottomSheet.vue', () => ({
  default: (_: unknown, { attrs, slots }: SetupContext) => {
    // Finds the buttons by position in the slot's first element, so swapping them in the card
    // would swap the two controls.
    const [toFriend, copyLink] = (slots.default!()[0].children as VNode[]).map(({ props }) => props!.onClick)
    controls = { toFriend, copyLink, cancel: () => (attrs['onUpdate:show'] as (shown: boolean) => void)(false) }
    return slots.default!()
  },
}))

afterEach(() => vi.unstubAllGlobals())

const page = { title: '销售出库单', wxUrl: 'https://shop/bill', ImgUrl: 'https://shop/logo.png', fzUrl: '/bill' }

/** Taps a control, on a phone with or without a share sheet. Returns what was shared, copied, emitted and shown. */
async function tap(control: string, hasSheet: boolean) {
  const [share, writeText, onClose] = [vi.fn(async () => {}), vi.fn(async () => {}), vi.fn()]
  vi.stubGlobal('navigator', { canShare: () => hasSheet, share, clipboard: { writeText } })
  // The toast outlives a render, so one from the previous case would be taken for this one's.
  toast.value = undefined
  await renderToString(h(ShareCard, { bool: true, ...page, onClose }))
  controls[control]()
  // Lets the promises started by the handler settle before the calls are read.
  await new Promise(setImmediate)
  const [shared, copied, closed] = [share, writeText, onClose].map(({ mock }) => mock.calls.flat())
  return { shared, copied, closed, toast: (toast.value as { text: string } | undefined)?.text }
}

/**
 * The common base of all outcomes: the card closes exactly once, with false, whatever is tapped.
 */
const nothing = { shared: [], copied: [], closed: [false], toast: undefined }
/**
 * The page passes no description, so this text has to come from the card itself.
 */
const sent = { url: page.wxUrl, title: page.title, text: '描述摘要', thumbnail: page.ImgUrl }

// The two copies differ: the fallback for a missing share sheet copies wxUrl, while the copy
// button copies fzUrl.
test.each([
  ['toFriend', true, { shared: [sent] }],
  ['toFriend', false, { copied: [page.wxUrl], toast: '浏览器不能直接分享，链接已复制' }],
  ['copyLink', true, { copied: [page.fzUrl], toast: '复制成功' }],
  ['cancel', true, {}],
])('%s closes the card (share sheet: %s)', async (control, hasSheet, outcome) => {
  expect(await tap(control, hasSheet)).toEqual({ ...nothing, ...outcome })
})

test('the card is empty until it is shown', async () => {
  // An empty comment node is what Vue renders for a false v-if.
  expect(await renderToString(h(ShareCard, page))).toBe('<!---->')
  expect(await renderToString(h(ShareCard, { ...page, bool: true }))).toMatch(/微信好友.*复制链接/s)
})

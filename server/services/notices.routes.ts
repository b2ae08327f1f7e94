/*
 * Serves news, messages to users and the list of app updates. Whether a message has been read is
 * not stored in the notice but as a mark for each user, so one message to everybody can be read
 * for one user and unread for another. News carries no such state.
 */
import { open, paging, signedIn, text, type Call, type Routes } from '../core/api'
import { sharedCollection } from '../core/collection'
import { notices, readMarks } from './notices'
import { field } from '../core/input'

const messagesOf = (userId: string) => ({ msgCategory: 2, userId: ['', userId] }) as const

const isRead = (userId: string, noticeId: string) => Boolean(readMarks.first({ userId, noticeId }))

/**
 * Looks for a mark first, so that reading a message again adds no second one.
 */
function markRead(userId: string, noticeId: string): void {
  if (!isRead(userId, noticeId)) readMarks.add({ userId, noticeId })
}

const searchText = ({ data }: Call) => text(data.keywords).trim()

interface AppUpdate {
  platform: number
  versionNumber: number
  updateContent: string
  isForcedUpdate: number
  updateLink: string
}

const updates = sharedCollection<AppUpdate>('app_update', [])

export default {
  'GET /sys/annountCement/getAccountBeyond': signedIn(({ user, data }) => {
    // Read marks are in another collection, so unread messages are filtered here and not by the
    // query.
    const unread = notices.find(messagesOf(user.id)).filter((notice) => !isRead(user.id, notice.id))
    const { pageSize } = paging(data)
    // The total counts all unread messages, not just those returned: with 12 unread and a page
    // size of 5, it is 12.
    return { records: unread.reverse().slice(0, pageSize), total: unread.length }
  }),
  'GET /sys/annountCement/getAccountBeyondList': signedIn((call) => {
    const { user, data } = call
    const page = notices.page({ match: messagesOf(user.id), search: searchText(call), ...paging(data) })
    // Adds readFlag, 1 or 0, to the notices of this page only.
    const records = page.records.map((notice) => ({ ...notice, readFlag: Number(isRead(user.id, notice.id)) }))
    return { ...page, records }
  }),
  'GET /sys/annountCement/toReadAccountBeyond': signedIn(({ user, data }) =>
    markRead(user.id, field.found('消息', notices)(data.id).id),
  ),
  'GET /sys/annountCement/allToRead': signedIn(({ user }) =>
    notices.find(messagesOf(user.id)).forEach((notice) => markRead(user.id, notice.id)),
  ),
  'GET /sys/annountCement/getNotice': signedIn((call) =>
    notices.page({ match: { msgCategory: 1 }, search: searchText(call), ...paging(call.data) }),
  ),

  'GET /hmxappupdates/hmxAppUpdates/list': open(() => updates.page({})),
} satisfies Routes

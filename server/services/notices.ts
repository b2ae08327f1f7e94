import { sharedCollection } from '../core/collection'

/** Product news, and messages to the users. */

interface Notice {
  /** 1 news, 2 message. */
  msgCategory: 1 | 2
  /** Whom the message is for; everybody when empty. */
  userId: string
  titile: string
  msgAbstract: string
  msgContent: string
  sendTime: string
}

export const notices = sharedCollection<Notice>(
  'notice',
  ['msgCategory,userId'],
  ['titile', 'msgAbstract', 'msgContent'],
)
export const readMarks = sharedCollection<{ noticeId: string; userId: string }>('notice_read', ['userId,noticeId'])

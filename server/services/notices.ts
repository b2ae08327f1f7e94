import { sharedCollection } from '../core/collection'

/** Product news and messages to users. */

interface Notice {
  /** 1: news, 2: message. */
  msgCategory: 1 | 2
  /** The recipient of a message; empty if it is for everybody. */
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

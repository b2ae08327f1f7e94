import { sharedCollection } from '../core/collection'

/** What the home page shows for some seconds when the application starts. */
interface Advert {
  /** The only account book in which it is shown; without one it is shown in all. */
  accountBookId?: string
  /** 1 once a day; 3, 4 and 5 once in 7, 30 and 180 days; else at every start. */
  showType: number
  picture: string
  showTime: number
  /** A tap opens 1 the link, 2 the second picture. */
  skipType?: number
  skipLink?: string
  skipPicture?: string
}

export const adverts = sharedCollection<Advert>('advert', [])

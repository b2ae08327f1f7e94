import { sharedCollection } from '../core/collection'

/** An advertisement that the home page shows for some seconds when the application starts. */
interface Advert {
  /** The account book in which it is shown; all if missing. */
  accountBookId?: string
  /** How often it is shown: 1 once a day; 3, 4 and 5 once in 7, 30 and 180 days; else at every start. */
  showType: number
  picture: string
  /** In seconds. */
  showTime: number
  /** What a tap opens: 1 the link, 2 the second picture. */
  skipType?: number
  skipLink?: string
  skipPicture?: string
}

export const adverts = sharedCollection<Advert>('advert', [])

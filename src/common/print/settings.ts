import { storage } from '@/platform/storage'

/** What the user has said about the receipt printer of this phone. */

/** In millimetres. */
export const paperWidths = ['58', '80', '110'] as const
export type PaperWidth = (typeof paperWidths)[number]

export const storedPaperWidth = (): PaperWidth =>
  paperWidths.find((width) => width === String(storage.get('paperWidth'))) ?? '58'

/** In dots. */
export const storedLineSpace = () => parseInt(String(storage.get('lineSpace'))) || 64

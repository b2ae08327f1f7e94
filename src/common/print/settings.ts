import { storage } from '@/platform/storage'

/** The settings for the receipt printer, which are stored on the phone. */

/** The paper widths in millimetres. */
export const paperWidths = ['58', '80', '110'] as const
export type PaperWidth = (typeof paperWidths)[number]

export const storedPaperWidth = (): PaperWidth =>
  paperWidths.find((width) => width === String(storage.get('paperWidth'))) ?? '58'

/** The distance between lines in dots. */
export const storedLineSpace = () => parseInt(String(storage.get('lineSpace'))) || 64

import { sharedCollection } from '../core/collection'

/** What a barcode stands for in every shop, kept for all account books of this server. */

interface LibraryRecord {
  barCode: string
  name: string
  /** The specification. */
  type?: string
  price?: string
  originplace?: string
  /** The address of a picture. */
  pic?: string
}

export const barcodeLibrary = sharedCollection<LibraryRecord>('barcode_library', ['barCode'])

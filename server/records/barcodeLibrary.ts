import { sharedCollection } from '../core/collection'

/** Goods by barcode, shared by all account books of this server, to fill in a new goods. */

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

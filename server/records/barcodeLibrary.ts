import { sharedCollection } from '../core/collection'

/** Product data by barcode, to fill in a new goods. All account books of this server share it. */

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

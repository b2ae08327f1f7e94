import { Refusal, text, type Routes } from '../core/api'
import { collection } from '../core/collection'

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

export const barcodeLibrary = collection<LibraryRecord>('barcode_library', ['barCode'])

export default {
  'GET /hmxGoods/hmxGoods/barcode2/query': ({ data }) => {
    const record = barcodeLibrary.first({ barCode: text(data.barCode) })
    if (!record) throw new Refusal('条码库中没有这个条码')
    return record
  },
} satisfies Routes

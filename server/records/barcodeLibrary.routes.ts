/*
 * Looks up a barcode in the shared library for any member, and refuses with a message if it is
 * unknown.
 */
import { anyMember, Refusal, text, type Routes } from '../core/api'
import { barcodeLibrary } from './barcodeLibrary'

export default {
  'GET /hmxGoods/hmxGoods/barcode2/query': anyMember(({ data }) => {
    const record = barcodeLibrary.first({ barCode: text(data.barCode) })
    if (!record) throw new Refusal('条码库中没有这个条码')
    return record
  }),
} satisfies Routes

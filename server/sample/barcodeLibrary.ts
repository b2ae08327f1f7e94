/*
 * Adds three sample articles to the barcode library, one record per entry in list order.
 */
import { barcodeLibrary } from '../records/barcodeLibrary'

/**
 * Prices are display text with currency sign and unit, not numbers to calculate with.
 */
const entries: [barCode: string, name: string, type: string, price: string, originplace: string][] = [
  ['6900000100014', '羊角锤', '0.5kg 木柄', '￥26.00元', '浙江省永康市'],
  ['6900000100021', '美工刀', '18mm 合金', '￥9.90元', '浙江省义乌市'],
  ['6900000100038', '防水胶带', '50mm×10m', '￥12.50元', '广东省东莞市'],
]

export const sampleBarcodeLibrary = () =>
  entries.forEach(([barCode, name, type, price, originplace]) =>
    barcodeLibrary.add({ barCode, name, type, price, originplace }),
  )

import { Bluetooth } from '@/platform/bluetooth'
import { navigateTo, openPages, topPage, type Params } from '@/platform/stack'
import { storage } from '@/platform/storage'
import * as names from '@rules/print/types'
import { watch } from 'vue'
import type { PrintData } from './printedBill'

export const connectionPage = '/pages/printSet/bluetoothConnect'

/** Opens the page for connecting a Bluetooth printer. When the user returns with one, opens the receipt. */
export function connectThenPrint(bill: PrintData): void {
  const start = topPage.value!
  navigateTo(connectionPage)
  const stop = watch(topPage, (front) => {
    if (front !== start && openPages.value.includes(start)) return
    stop()
    if (front === start && Bluetooth.isCanPrint) printNavigate(bill)
  })
}

/** A printer that was connected earlier is enough, because the preview checks the connection before it prints. */
const printerKnown = () => Bluetooth.isCanPrint || Boolean(storage.get('BLUETOOTH_DEVICE_ID'))

/** Requires a connected printer. Without one, forgets the printer that was connected earlier. */
function printerReady(): boolean {
  if (!Bluetooth.isCanPrint) storage.remove('BLUETOOTH_DEVICE_ID')
  return Bluetooth.isCanPrint
}

/** Types of bill that share a preview page. */
interface Family {
  types: readonly string[]
  preview: string
  hasPrinter: () => boolean
  /** The page parameters that pass the bill to the preview. */
  toParams: (bill: PrintData) => Params
}

const asParams = { hasPrinter: printerKnown, toParams: (params: PrintData) => ({ params }) }
const asQuery = {
  hasPrinter: printerReady,
  toParams: (queryData: PrintData) => ({ queryData, type: queryData.billType }),
}

const families: Family[] = [
  { types: names.salesTypes, preview: '/pages/salesBills/printPreview/index', ...asParams },
  { types: names.purchaseTypes, preview: '/pages/purchaseBills/purchasePreview/purchasePreview', ...asParams },
  { types: names.productionTypes, preview: '/pages/productionManage/printPreview/index', ...asParams },
  {
    types: [...names.stockTypes, '拆装单'],
    preview: '/pages/kuCunDanPrintTemplate/kuCunDanPrintTemplate',
    ...asQuery,
  },
  {
    types: [...names.balanceTypes, '成本调整单'],
    preview: '/pages/tiaozhengPrintTemplate/tiaozhengPrintTemplate',
    ...asQuery,
  },
  {
    types: [...names.settlementTypes, ...names.moneyTypes, ...names.invoiceTypes],
    preview: '/pages/printSettlement/index',
    hasPrinter: printerKnown,
    toParams(bill) {
      storage.set('printData', bill)
      return { api: bill.billType }
    },
  },
]

/** Types of bill that are printed only as receipts, so that the user has no other printer to choose. */
const receiptsOnly = [...names.productionTypes, '拆装单']

/**
 * Opens the preview of the receipt or, without a printer, possibly the page for connecting one. Returns false if the
 * user has to choose between a Bluetooth and a cloud printer first.
 */
export function printNavigate(bill: PrintData): boolean {
  const { preview, hasPrinter, toParams } = families.find(({ types }) => names.among(types, bill.billType))!
  if (hasPrinter()) navigateTo(preview, toParams(bill))
  else if (names.among(receiptsOnly, bill.billType)) connectThenPrint(bill)
  else return false
  return true
}

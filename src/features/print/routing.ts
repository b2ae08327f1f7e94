import { Bluetooth } from '@/platform/bluetooth'
import { navigateTo, openPages, topPage, type Params } from '@/platform/stack'
import { storage } from '@/platform/storage'
import * as names from '@rules/print/types'
import { watch } from 'vue'
import type { PrintData } from './printedBill'

export const connectionPage = '/pages/printSet/bluetoothConnect'

/** Lets the user connect a printer. Once he comes back with one, the bill's receipt is on. */
export function connectFor(bill: PrintData): void {
  const start = topPage.value!
  navigateTo(connectionPage)
  const stop = watch(topPage, (front) => {
    if (front !== start && openPages.value.includes(start)) return
    stop()
    if (front === start && Bluetooth.isCanPrint) printNavigate(bill)
  })
}

/** A printer that is only remembered will do; the preview asks it before it prints. */
const printerKnown = () => Bluetooth.isCanPrint || Boolean(storage.get('BLUETOOTH_DEVICE_ID'))

function printerReady(): boolean {
  if (!Bluetooth.isCanPrint) storage.remove('BLUETOOTH_DEVICE_ID')
  return Bluetooth.isCanPrint
}

interface Family {
  types: readonly string[]
  preview: string
  hasPrinter: () => boolean
  /** Hands the bill to the preview. */
  hand: (bill: PrintData) => Params
}

const asParams = { hasPrinter: printerKnown, hand: (params: PrintData) => ({ params }) }
const asQuery = { hasPrinter: printerReady, hand: (queryData: PrintData) => ({ queryData, type: queryData.billType }) }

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
    hand(bill) {
      storage.set('printData', bill)
      return { api: bill.billType }
    },
  },
]

const receiptsOnly = [...names.productionTypes, '拆装单']

/** Opens the page that leads to the bill's receipt. False when the user has yet to choose a way of printing. */
export function printNavigate(bill: PrintData): boolean {
  const { preview, hasPrinter, hand } = families.find(({ types }) => names.among(types, bill.billType))!
  if (hasPrinter()) navigateTo(preview, hand(bill))
  else if (names.among(receiptsOnly, bill.billType)) connectFor(bill)
  else return false
  return true
}

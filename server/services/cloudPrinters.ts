/*
 * Stores cloud printers and refuses a second one with the same deviceId, by which print requests
 * look a printer up.
 */
import { Refusal } from '../core/api'
import { collection } from '../core/collection'

interface CloudPrinter {
  brand: string
  name: string
  deviceId: string
  checkCode: string
}

export const cloudPrinters = collection<CloudPrinter>('cloudPrinters', ['deviceId'])

export function addCloudPrinter(printer: CloudPrinter): void {
  if (cloudPrinters.find({ deviceId: printer.deviceId }).length) throw new Refusal('该打印机已添加')
  cloudPrinters.add(printer)
}

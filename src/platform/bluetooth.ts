import { storage } from './storage'
import { shallowReactive } from 'vue'

export interface Printer {
  platform: string
  deviceId: string
  writeCharaterId: string
  writeServiceId: string
  notifyCharaterId: string
  notifyServiceId: string
  readCharaterId: string
  readServiceId: string
}

const noPrinter: Printer = {
  platform: '',
  deviceId: '',
  writeCharaterId: '',
  writeServiceId: '',
  notifyCharaterId: '',
  notifyServiceId: '',
  readCharaterId: '',
  readServiceId: '',
}

/** The receipt printer that every page prints on. */
export const Bluetooth = shallowReactive({ BLEInformation: noPrinter, isCanPrint: false })
export const BLEInformationSet = (printer: Printer) => void (Bluetooth.BLEInformation = printer)
export const isCanPrintSet = (ready: boolean) => void (Bluetooth.isCanPrint = ready)

/** Called for every connection that comes up or goes down. */
export function connectionChanged({ deviceId, connected }: { deviceId: string; connected: boolean }): void {
  isCanPrintSet(connected)
  if (connected) storage.set('BLUETOOTH_DEVICE_ID', deviceId)
  else storage.remove('BLUETOOTH_DEVICE_ID')
}

import { storage } from './storage'
import { delays } from './timing'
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

/** The connected receipt printer, shared by all pages. */
export const Bluetooth = shallowReactive({ BLEInformation: noPrinter, isCanPrint: false })
export const BLEInformationSet = (printer: Printer) => void (Bluetooth.BLEInformation = printer)
export const isCanPrintSet = (ready: boolean) => void (Bluetooth.isCanPrint = ready)

/** Stores the new state whenever a Bluetooth device connects or disconnects. */
function connectionChanged({ deviceId, connected }: { deviceId: string; connected: boolean }): void {
  isCanPrintSet(connected)
  if (connected) storage.set('BLUETOOTH_DEVICE_ID', deviceId)
  else storage.remove('BLUETOOTH_DEVICE_ID')
}

/** Types for the part of the Web Bluetooth API that printing uses; TypeScript has none. */
interface GattCharacteristic {
  uuid: string
  properties: Record<'write' | 'notify' | 'read', boolean>
  writeValueWithResponse(bytes: Uint8Array): Promise<void>
}

interface GattService {
  uuid: string
  getCharacteristics(): Promise<GattCharacteristic[]>
  getCharacteristic(uuid: string): Promise<GattCharacteristic>
}

interface BrowserDevice {
  id: string
  name?: string
  ongattserverdisconnected?: () => void
  gatt: {
    connected: boolean
    connect(): Promise<unknown>
    disconnect(): void
    getPrimaryServices(): Promise<GattService[]>
    getPrimaryService(uuid: string): Promise<GattService>
  }
}

interface Adapter {
  getAvailability(): Promise<boolean>
  requestDevice(options: object): Promise<BrowserDevice>
}

export const bluetoothErrors = {
  alreadyConnected: -1,
  noDevice: 10002,
  notConnected: 10003,
  noService: 10004,
  noCharacteristic: 10005,
  connectionLost: 10006,
  system: 10008,
}

export class BluetoothFailed extends Error {
  constructor(
    readonly code: number,
    cause?: unknown,
  ) {
    super(`Bluetooth failed with ${code}`, { cause })
  }
}

const failsWith = (code: number) => (cause: unknown) => {
  throw new BluetoothFailed(code, cause)
}

const standardUuid = (short: string) => `0000${short}-0000-1000-8000-00805f9b34fb`

/** Browsers give access only to services listed in advance: those of receipt printers, then device information. */
const printerServices = [
  ...['18f0', 'ff00', 'ffe0', 'fff0', 'ae30'].map(standardUuid),
  '49535343-fe7d-4ae5-8fa9-9fafd205e455',
  'e7810a71-73ae-499d-8c15-faa9aef0c3f2',
  ...['fee7', '180a'].map(standardUuid),
]

export interface Device {
  deviceId: string
  name: string
}

/** Devices that the user has picked. The browser forgets them when the page is reloaded. */
const picked = new Map<string, BrowserDevice>()
const asDevice = ({ id, name }: BrowserDevice): Device => ({ deviceId: id, name: name ?? '' })
const adapter = () => (navigator as { bluetooth?: Adapter }).bluetooth

export const hasAdapter = () => Boolean(adapter())
export const adapterAvailable = async () => (await adapter()?.getAvailability()) ?? false

/** The message for the user when Web Bluetooth is not available. */
export const whyNoAdapter = () =>
  isSecureContext ? '当前浏览器不支持蓝牙打印' : '蓝牙打印需要通过 https 地址打开本应用'

export const knowsDevice = (deviceId: string) => picked.has(deviceId)
export const connectedDevices = () => [...picked.values()].filter(({ gatt }) => gatt.connected).map(asDevice)

/** Opens the device picker of the browser, optionally for one device name. Returns undefined if the user cancels. */
export async function pickDevice(name?: string): Promise<Device | undefined> {
  const filter = name ? { filters: [{ name }] } : { acceptAllDevices: true }
  try {
    const device = await adapter()!.requestDevice({ ...filter, optionalServices: printerServices })
    picked.set(device.id, device)
    return asDevice(device)
  } catch (error) {
    if ((error as Error).name !== 'NotFoundError') throw new BluetoothFailed(bluetoothErrors.system, error)
  }
}

function deviceOf(deviceId: string): BrowserDevice {
  const device = picked.get(deviceId)
  if (!device) throw new BluetoothFailed(bluetoothErrors.noDevice)
  return device
}

/** Disconnects all devices, when the application is closed or reloaded. */
const disconnectAll = () => connectedDevices().forEach(({ deviceId }) => disconnect(deviceId))

function onDisconnect(deviceId: string): void {
  // If another printer was used before and is switched off now, the current one stays ready.
  if (!connectedDevices().some((other) => other.deviceId === storage.get('BLUETOOTH_DEVICE_ID')))
    connectionChanged({ deviceId, connected: false })
}

export async function connect(deviceId: string): Promise<void> {
  const device = deviceOf(deviceId)
  if (device.gatt.connected) throw new BluetoothFailed(bluetoothErrors.alreadyConnected)
  await device.gatt.connect().catch(failsWith(bluetoothErrors.notConnected))
  device.ongattserverdisconnected = () => onDisconnect(deviceId)
  addEventListener('pagehide', disconnectAll)
  connectionChanged({ deviceId, connected: true })
}

export function disconnect(deviceId: string): void {
  deviceOf(deviceId).gatt.disconnect()
  onDisconnect(deviceId)
}

function connectionTo(deviceId: string) {
  const { gatt } = deviceOf(deviceId)
  if (!gatt.connected) throw new BluetoothFailed(bluetoothErrors.connectionLost)
  return gatt
}

const serviceOf = (deviceId: string, serviceId: string) =>
  connectionTo(deviceId).getPrimaryService(serviceId).catch(failsWith(bluetoothErrors.noService))

/** The ids of the Bluetooth services of a connected device, in the order of `printerServices`. */
export async function listServices(deviceId: string): Promise<string[]> {
  const services = await connectionTo(deviceId).getPrimaryServices().catch(failsWith(bluetoothErrors.noService))
  return printerServices.filter((wanted) => services.some(({ uuid }) => uuid === wanted))
}

export type Characteristic = Pick<GattCharacteristic, 'uuid' | 'properties'>

export async function listCharacteristics(deviceId: string, serviceId: string): Promise<Characteristic[]> {
  const service = await serviceOf(deviceId, serviceId)
  return service.getCharacteristics().catch(failsWith(bluetoothErrors.noCharacteristic))
}

/** Limits the time of a write, since a printer that stops answering would block all later receipts. */
const withTimeout = (write: Promise<void>) =>
  new Promise<void>((resolve, reject) => {
    const timer = setTimeout(reject, delays.printerAnswer)
    write.then(resolve, reject).finally(() => clearTimeout(timer))
  })

export async function writeCharacteristic(deviceId: string, serviceId: string, uuid: string, bytes: Uint8Array) {
  const service = await serviceOf(deviceId, serviceId)
  const characteristic = await service.getCharacteristic(uuid).catch(failsWith(bluetoothErrors.noCharacteristic))
  await withTimeout(characteristic.writeValueWithResponse(bytes)).catch(failsWith(bluetoothErrors.system))
}

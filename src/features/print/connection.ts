/*
 * Turns Bluetooth failures into short messages for the user, and searches a connected device for
 * the characteristics that printing needs. What it finds goes into the shared `Bluetooth` state,
 * together with the flag that printing is possible.
 */
import {
  BLEInformationSet,
  Bluetooth,
  bluetoothErrors,
  BluetoothFailed,
  isCanPrintSet,
  listCharacteristics,
  listServices,
} from '@/platform/bluetooth'
import { showToast } from '@/platform/dialogs'

const errorTexts: Record<number, string | undefined> = {
  10000: '未初始化蓝牙适配器',
  10001: '当前蓝牙适配器不可用',
  10002: '没有找到指定设备',
  10003: '连接失败',
  10004: '没有找到指定服务',
  10005: '没有找到指定特征值',
  10006: '当前连接已断开',
  10007: '当前特征值不支持此操作',
  10008: '其余所有系统上报的异常',
  10009: 'Android 系统特有，系统版本低于 4.3 不支持 BLE',
  [-1]: '设备已连接',
}

export function errorCodeTip(error: unknown): void {
  // Other errors are passed on, so that a programming error is not shown as a Bluetooth problem.
  if (!(error instanceof BluetoothFailed)) throw error
  showToast(errorTexts[error.code] ?? '')
}

/**
 * Finds and stores the Bluetooth characteristics through which the printer is read, written and sends notifications.
 * Returns whether it has all three. Only then can it print.
 */
export async function getCharacteristics(deviceId: string): Promise<boolean> {
  const missing = new Set(['notify', 'write', 'read'] as const)
  for (const service of await listServices(deviceId)) {
    for (const { uuid, properties } of await listCharacteristics(deviceId, service)) {
      // One characteristic can fill several roles. The first match for a role is kept, because the
      // role then leaves `missing`.
      for (const kind of [...missing].filter((kind) => properties[kind])) {
        BLEInformationSet({ ...Bluetooth.BLEInformation, [`${kind}CharaterId`]: uuid, [`${kind}ServiceId`]: service })
        missing.delete(kind)
      }
    }
    if (missing.size) continue
    isCanPrintSet(true)
    return true
  }
  // Only a missing write characteristic is an error; without notify or read the result is just
  // false.
  if (missing.has('write')) throw new BluetoothFailed(bluetoothErrors.noCharacteristic)
  return false
}

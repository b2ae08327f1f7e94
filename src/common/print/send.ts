import { writeCharacteristic, type Printer } from '@/platform/bluetooth'
import { delays, wait } from '@/platform/timing'

/** The number of bytes that fit into one write of Bluetooth Low Energy. */
const pieceLength = 20

async function writeInPieces(bytes: number[], { deviceId, writeServiceId, writeCharaterId }: Printer) {
  for (let start = 0; start < bytes.length; start += pieceLength) {
    if (start) await wait(delays.printerPiece)
    const piece = Uint8Array.from(bytes.slice(start, start + pieceLength))
    await writeCharacteristic(deviceId, writeServiceId, writeCharaterId, piece)
  }
}

let previous: Promise<unknown> = Promise.resolve()

/** Sends a receipt to the printer, after all earlier ones. Rejects if a write fails, without sending the rest. */
export function sendToPrinter(bytes: number[], printer: Printer): Promise<void> {
  const sent = previous.then(() => writeInPieces(bytes, printer))
  previous = sent.catch(() => undefined)
  return sent
}

/*
 * Queues three receipts at once against a mocked Bluetooth write that records the length and first
 * byte of each piece.
 */
import { Bluetooth } from '@/platform/bluetooth'
import { expect, test, vi } from 'vitest'
import { sendToPrinter } from './send'

const pieces: string[] = []

vi.mock('@/platform/bluetooth', async (original) => ({
  ...(await original()),
  async writeCharacteristic(_device: string, _service: string, _characteristic: string, piece: Uint8Array) {
    // A zero byte makes the write fail. The second receipt has one at the start of its second
    // piece, so its last 41 bytes are never recorded.
    if (piece.includes(0)) throw new Error('lost')
    pieces.push(`${piece.length} of ${piece[0]}`)
  },
}))

test('receipts are sent one after the other, and a failed one does not block the others', async () => {
  const bytes = (value: number, count: number) => Array<number>(count).fill(value)
  const receipts = [bytes(1, 45), [...bytes(2, 20), 0, ...bytes(2, 40)], bytes(3, 20)]
  const outcomes = await Promise.allSettled(receipts.map((receipt) => sendToPrinter(receipt, Bluetooth.BLEInformation)))
  expect(outcomes.map(({ status }) => status)).toEqual(['fulfilled', 'rejected', 'fulfilled'])
  expect(pieces).toEqual(['20 of 1', '20 of 1', '5 of 1', '20 of 2', '20 of 3'])
})

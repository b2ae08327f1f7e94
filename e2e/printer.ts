import { readPaper, lineText } from '@/common/print/testing'
import type { CDPSession } from 'playwright-core'
import type { Phone } from './harness'

const address = '09:09:09:09:09:09'
const uuid = (short: string) => `0000${short}-0000-1000-8000-00805f9b34fb`
const [accepted, refused] = [0, 1]

/** A receipt printer in the simulated Bluetooth of the browser. It is picked automatically when the browser asks. */
export class SimulatedPrinter {
  static readonly title = '前台小票机'
  /** The data that the printer has received, one piece for each write. */
  pieces: Buffer[] = []
  /** The connection breaks after this many pieces. */
  lostAfter = Infinity

  private constructor(private readonly radio: CDPSession) {}

  static async create({ page }: Phone): Promise<SimulatedPrinter> {
    const radio = await page.context().browser()!.newBrowserCDPSession()
    const printer = new SimulatedPrinter(radio)
    await printer.switchOn()
    const chooser = await page.context().newCDPSession(page)
    await chooser.send('DeviceAccess.enable')
    const answered = new Set<string>()
    chooser.on('DeviceAccess.deviceRequestPrompted', ({ id, devices: [device] }) => {
      // The chooser reports each change of its list, and a second answer crashes the browser.
      if (!device || answered.has(id)) return
      answered.add(id)
      chooser.send('DeviceAccess.selectPrompt', { id, deviceId: device.id })
    })
    page.once('close', () => radio.detach().catch(() => undefined))
    return printer
  }

  private async switchOn() {
    const { radio } = this
    await radio.send('BluetoothEmulation.enable', { state: 'powered-on', leSupported: true })
    const device = { address, name: SimulatedPrinter.title, manufacturerData: [], knownServiceUuids: [] }
    await radio.send('BluetoothEmulation.simulatePreconnectedPeripheral', device)
    radio.on('BluetoothEmulation.gattOperationReceived', ({ type }) =>
      radio.send('BluetoothEmulation.simulateGATTOperationResponse', { address, type, code: accepted }),
    )
    radio.on('BluetoothEmulation.characteristicOperationReceived', ({ characteristicId, data }) =>
      this.receive(characteristicId, Buffer.from(data!, 'base64')),
    )
    await this.offerServices()
  }

  private async offerServices() {
    await this.offer('18f0', { '2af0': { notify: true }, '2af1': { write: true } })
    await this.offer('180a', { '2a24': { read: true } })
  }

  private async offer(service: string, characteristics: Record<string, object>) {
    const { serviceId } = await this.radio.send('BluetoothEmulation.addService', {
      address,
      serviceUuid: uuid(service),
    })
    for (const [short, properties] of Object.entries(characteristics))
      await this.radio.send('BluetoothEmulation.addCharacteristic', {
        serviceId,
        characteristicUuid: uuid(short),
        properties,
      })
  }

  private async receive(characteristicId: string, piece: Buffer) {
    const lost = this.pieces.length >= this.lostAfter
    if (!lost) this.pieces.push(piece)
    const answer = { characteristicId, type: 'write' as const, code: lost ? refused : accepted }
    await this.radio.send('BluetoothEmulation.simulateCharacteristicOperationResponse', answer)
    // The simulation cannot break a connection while a write waits for its answer.
    if (lost) await this.breakConnection()
  }

  /** Breaks the connection. This also removes the simulated services, so they are added again. */
  private async breakConnection() {
    await this.radio.send('BluetoothEmulation.simulateGATTDisconnection', { address })
    await this.offerServices()
  }

  /** Returns the lines that were printed since the last call. */
  takePaper(): string[] {
    return readPaper(Buffer.concat(this.pieces.splice(0))).map(lineText)
  }
}

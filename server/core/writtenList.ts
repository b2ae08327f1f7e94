import { promisify } from 'node:util'
import { gzip } from 'node:zlib'
import { done, envelope } from './api'

const rowsInPart = 50

/** The reply with a long list that many phones read: written and compressed only once for all of them. */
export class WrittenList {
  readonly body: Buffer<ArrayBuffer>
  private gzipped?: Promise<Buffer<ArrayBuffer>>

  constructor(rows: object[]) {
    const [start, end] = JSON.stringify(envelope(true, 200, done, [])).split('[]')
    // In parts, since one text of several megabytes would take twice as long.
    const parts = Array.from({ length: Math.ceil(rows.length / rowsInPart) }, (_, part) => {
      const text = JSON.stringify(rows.slice(part * rowsInPart, (part + 1) * rowsInPart))
      return Buffer.from((part ? ',' : '') + text.slice(1, -1))
    })
    this.body = Buffer.concat([Buffer.from(`${start}[`), ...parts, Buffer.from(`]${end}`)])
  }

  compressed = () => (this.gzipped ??= promisify(gzip)(this.body, { level: 1 }) as Promise<Buffer<ArrayBuffer>>)
}

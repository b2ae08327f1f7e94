import { promisify } from 'node:util'
import { gzip } from 'node:zlib'
import { done, envelope } from './api'

/** The reply with a long list that many phones read: written and compressed only once for all of them. */
export class WrittenList {
  readonly body: Buffer<ArrayBuffer>
  private gzipped?: Promise<Buffer<ArrayBuffer>>

  constructor(rows: object[]) {
    const [start, end] = JSON.stringify(envelope(true, 200, done, [])).split('[]')
    // Row by row, since one text of several megabytes would take twice as long.
    const texts = rows.map((row, index) => Buffer.from((index ? ',' : '') + JSON.stringify(row)))
    this.body = Buffer.concat([Buffer.from(`${start}[`), ...texts, Buffer.from(`]${end}`)])
  }

  compressed = () => (this.gzipped ??= promisify(gzip)(this.body, { level: 1 }) as Promise<Buffer<ArrayBuffer>>)
}

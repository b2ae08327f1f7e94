import type { Context } from 'hono'
import { Refusal, type Call, type Route } from './core/api'

/**
 * What a request brings, read no further than its route allows. All requests share one thread: whatever takes long to
 * read, or is handed on in great numbers, would keep everybody else waiting.
 */

const kilobyte = 2 ** 10
const megabyte = 2 ** 20

/** A line of a bill has about a hundred. */
const mostValues = 300_000
const mostFiles = 20

const isUpload = (type: string) => type.includes('multipart')

function largestBody({ access }: Route, type: string): number {
  if (access === 'open') return 16 * kilobyte
  if (isUpload(type)) return 20 * megabyte
  return type.includes('form') ? 64 * kilobyte : 8 * megabyte
}

const sizeText = (size: number) => (size < megabyte ? `${size / kilobyte}KB` : `${size / megabyte}MB`)

async function contentOf({ headers, body }: Request, most: number): Promise<Buffer<ArrayBuffer>> {
  const tooLarge = () => new Refusal(`提交的内容过大，一次不能超过${sizeText(most)}`)
  if (Number(headers.get('Content-Length')) > most) throw tooLarge()
  const pieces: Uint8Array[] = []
  let size = 0
  for await (const piece of (body ?? []) as AsyncIterable<Uint8Array>) {
    size += piece.length
    if (size > most) throw tooLarge()
    pieces.push(piece)
  }
  return Buffer.concat(pieces)
}

/** Every value but the first follows one of these signs. Those that stand in texts count as well, which few do. */
const isSign = new Uint8Array(256)
for (const sign of Buffer.from(',:[{')) isSign[sign] = 1

function refuseManyValues(content: Buffer): void {
  let count = 0
  for (let place = 0; place < content.length; place++) count += isSign[content[place]]
  if (count > mostValues) throw new Refusal(`提交的内容过多，一次不能超过${mostValues}项，请分几次提交`)
}

function refuseManyFiles(content: Buffer, type: string): void {
  const boundary = /boundary="?([^";]+)/i.exec(type)?.[1]
  if (!boundary) return
  let count = -1
  for (let place = 0; place >= 0 && count <= mostFiles; count++) place = content.indexOf(`--${boundary}`, place + 1)
  if (count > mostFiles) throw new Refusal(`一次最多上传${mostFiles}个文件`)
}

type Sent = Pick<Call, 'data' | 'body' | 'files'>

async function readForm(content: Response): Promise<Sent> {
  const sent = [...(await content.formData())]
  const files = await Promise.all(sent.flatMap(([, value]) => (value instanceof File ? value.arrayBuffer() : [])))
  const data = Object.fromEntries(sent.filter(([, value]) => typeof value === 'string'))
  return { data, body: undefined, files: files.map((file) => Buffer.from(file)) }
}

function readJson(content: Buffer): Sent {
  const body: unknown = JSON.parse(content.toString() || '{}')
  return { data: typeof body === 'object' && body && !Array.isArray(body) ? (body as Call['data']) : {}, body }
}

export async function readRequest({ req }: Context, route: Route): Promise<Sent> {
  const inAddress: Call['data'] = { ...req.query(), ...req.param() }
  if (req.method === 'GET') return { data: inAddress, body: undefined }
  const type = req.header('Content-Type') ?? ''
  const content = await contentOf(req.raw, largestBody(route, type))
  if (isUpload(type)) refuseManyFiles(content, type)
  else refuseManyValues(content)
  const isForm = type.includes('form')
  const read = async () =>
    isForm ? readForm(new Response(content, { headers: { 'Content-Type': type } })) : readJson(content)
  const sent = await read().catch(() => {
    throw new Refusal('请求内容无法识别')
  })
  // The record can be large: what it lacks is added, and it is not copied.
  for (const name of Object.keys(inAddress)) if (!Object.hasOwn(sent.data, name)) sent.data[name] = inAddress[name]
  return sent
}

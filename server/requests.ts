import type { Context } from 'hono'
import { Refusal, type Call, type Route } from './core/api'

/** What a request brings, read no further than its route allows. */

const kilobyte = 2 ** 10
const megabyte = 2 ** 20

function largestBody({ access }: Route, type: string): number {
  if (access === 'open') return 16 * kilobyte
  return (type.includes('multipart') ? 20 : 8) * megabyte
}

async function contentOf({ headers, body }: Request, most: number): Promise<Buffer<ArrayBuffer>> {
  const tooLarge = () => new Refusal('请求内容过大')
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

type Sent = Pick<Call, 'data' | 'body' | 'files'>

async function readForm(content: Response): Promise<Sent> {
  const sent = [...(await content.formData())]
  const files = await Promise.all(sent.flatMap(([, value]) => (value instanceof File ? value.arrayBuffer() : [])))
  const data = Object.fromEntries(sent.filter(([, value]) => typeof value === 'string'))
  return { data, body: undefined, files: files.map((file) => Buffer.from(file)) }
}

async function readJson(content: Response): Promise<Sent> {
  const body: unknown = JSON.parse((await content.text()) || '{}')
  return { data: typeof body === 'object' && !Array.isArray(body) ? { ...body } : {}, body }
}

export async function readRequest({ req }: Context, route: Route): Promise<Sent> {
  const inAddress = { ...req.query(), ...req.param() }
  if (req.method === 'GET') return { data: inAddress, body: undefined }
  const type = req.header('Content-Type') ?? ''
  const content = new Response(await contentOf(req.raw, largestBody(route, type)), {
    headers: { 'Content-Type': type },
  })
  const sent = await (type.includes('form') ? readForm : readJson)(content).catch(() => {
    throw new Refusal('请求内容无法识别')
  })
  return { ...sent, data: { ...inAddress, ...sent.data } }
}

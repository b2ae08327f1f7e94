import type { Context } from 'hono'
import { Refusal, type Call, type Route } from './core/api'
import { parseWellFormed } from './core/wellFormed'

/**
 * Reads the content of requests, with limits for its size and for the number of values and files. All requests share
 * one thread, so a huge one would block all others.
 */

const kilobyte = 2 ** 10
const megabyte = 2 ** 20

/** The maximum number of names and values in a JSON body. A line of a bill has about a hundred. */
const mostValues = 1_000_000
const mostFiles = 20

const isUpload = (type: string) => type.includes('multipart')

function largestBody({ access }: Route, type: string): number {
  if (access === 'open') return 16 * kilobyte
  if (isUpload(type)) return 20 * megabyte
  return type.includes('form') ? 64 * kilobyte : 16 * megabyte
}

const sizeText = (size: number) => (size < megabyte ? `${size / kilobyte}KB` : `${size / megabyte}MB`)

async function bodyOf({ headers, body }: Request, limit: number): Promise<Buffer<ArrayBuffer>> {
  const tooLarge = () => new Refusal(`提交的内容过大，一次不能超过${sizeText(limit)}`)
  if (Number(headers.get('Content-Length')) > limit) throw tooLarge()
  const chunks: Uint8Array[] = []
  let size = 0
  for await (const chunk of (body ?? []) as AsyncIterable<Uint8Array>) {
    size += chunk.length
    if (size > limit) throw tooLarge()
    chunks.push(chunk)
  }
  return Buffer.concat(chunks)
}

/**
 * The characters before each value in JSON. Counting them estimates the number of values without parsing. Those within
 * texts are counted, too, but they are few.
 */
const startsValue = new Uint8Array(256)
for (const character of Buffer.from(',:[{')) startsValue[character] = 1

function refuseManyValues(content: Buffer): void {
  let count = 0
  for (let position = 0; position < content.length; position++) count += startsValue[content[position]]
  if (count > mostValues) throw new Refusal(`提交的内容过多，一次不能超过${mostValues}项，请分几次提交`)
}

function refuseManyFiles(content: Buffer, type: string): void {
  // Anything unusual before or in the boundary is refused, since the parser might take another one than is counted here.
  const boundary = /^multipart\/form-data(?:;[^",;]*)*?;\s*boundary="?([^\s",;\\]+)"?\s*(?:;[^,]*)?$/i.exec(type)?.[1]
  if (!boundary) throw new Refusal('请求内容无法识别')
  let count = -1
  for (let position = 0; position >= 0 && count <= mostFiles; count++)
    position = content.indexOf(`--${boundary}`, position + 1)
  if (count > mostFiles) throw new Refusal(`一次最多上传${mostFiles}个文件`)
}

type RequestContent = Pick<Call, 'data' | 'body' | 'files'>

async function readForm(content: Response): Promise<RequestContent> {
  const entries = [...(await content.formData())]
  const files = await Promise.all(entries.flatMap(([, value]) => (value instanceof File ? value.arrayBuffer() : [])))
  const data = Object.fromEntries(entries.filter(([, value]) => typeof value === 'string'))
  return { data, body: undefined, files: files.map((file) => Buffer.from(file)) }
}

function readJson(content: Buffer): RequestContent {
  const body = parseWellFormed(content.toString() || '{}')
  return { data: typeof body === 'object' && body && !Array.isArray(body) ? (body as Call['data']) : {}, body }
}

const typeOf = ({ req }: Context) => req.header('Content-Type') ?? ''

/** Receives the body of a request; undefined if it cannot have one. */
export async function receiveBody(context: Context, route: Route): Promise<Buffer<ArrayBuffer> | undefined> {
  if (context.req.method === 'GET') return undefined
  const type = typeOf(context)
  const body = await bodyOf(context.req.raw, largestBody(route, type))
  if (isUpload(type)) refuseManyFiles(body, type)
  else refuseManyValues(body)
  return body
}

export async function readRequest(context: Context, content?: Buffer<ArrayBuffer>): Promise<RequestContent> {
  const { req } = context
  const addressParameters: Call['data'] = { ...req.query(), ...req.param() }
  if (!content) return { data: addressParameters, body: undefined }
  const type = typeOf(context)
  const isForm = type.includes('form')
  const read = async () =>
    isForm ? readForm(new Response(content, { headers: { 'Content-Type': type } })) : readJson(content)
  const request = await read().catch(() => {
    throw new Refusal('请求内容无法识别')
  })
  // Adds the missing parameters to the object itself, since copying a large one would be slow.
  for (const name of Object.keys(addressParameters))
    if (!Object.hasOwn(request.data, name)) request.data[name] = addressParameters[name]
  return request
}

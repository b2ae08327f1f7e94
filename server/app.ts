import type { HttpBindings } from '@hono/node-server'
import { serveStatic } from '@hono/node-server/serve-static'
import { Hono, type Context, type MiddlewareHandler } from 'hono'
import { compress } from 'hono/compress'
import { hiddenFigure } from '@rules/exact'
import { currentBook, membership, seesCosts } from './access/books'
import { requireRight } from './access/operations'
import { sessionBook, signedInUser, signedOut } from './access/users'
import { inRequestTransaction } from './access/requestTransaction'
import { done, envelope, Refusal, Success, type Call, type Route, type Routes } from './core/api'
import { repeatWhilePostponed } from './core/busyBooks'
import { changedScope, faultOfData, transaction, withinBook } from './core/database'
import { filesFolder } from './core/files'
import { Moved, moveToOtherThread, withTimeLimit, WriteRefused, type Reply } from './core/longWork'
import { networkOf } from './core/network'
import { WrittenList } from './core/writtenList'
import { findReply, inTurn, requestKey, storeReply } from './repetitions'
import { readRequest, receiveBody } from './requests'

/** All files with routes, in any folder of the server. */
const routeFiles = import.meta.glob<{ default: Routes }>('./**/*.routes.ts', { eager: true })

export const routes = Object.values(routeFiles).flatMap((file) =>
  Object.entries(file.default).map(([name, route]) => {
    const [method, path] = name.split(' ')
    return { methods: method === 'ANY' ? ['POST', 'GET', 'PUT', 'DELETE'] : [method], path, route }
  }),
)

const successEnvelope = (result: unknown) =>
  result instanceof Success
    ? envelope(true, 200, result.message, result.result)
    : envelope(true, 200, done, result ?? null)

/** What comes with a request: its connection and, in a thread for long requests, what it had found out before. */
interface Environment {
  Bindings?: HttpBindings & Pick<Call, 'found'>
}

type Replacer = (key: string, value: unknown) => unknown

const jsonType = { 'Content-Type': 'application/json' }

/** A reply with its length, since short ones are not compressed if their length is known. */
function jsonReply(answer: object, status = 200, replacer?: Replacer): Reply {
  const body = answer instanceof Buffer ? answer : Buffer.from(JSON.stringify(answer, replacer))
  return { status, headers: { ...jsonType, 'Content-Length': String(body.length) }, body }
}

export const readResponse = async (response: Response): Promise<Reply> => ({
  status: response.status,
  headers: Object.fromEntries(response.headers),
  body: new Uint8Array(await response.arrayBuffer()),
})

async function send(context: Context, { status, headers, body, compressed }: Reply): Promise<Response> {
  const isCompressed = compressed && /\bgzip\b/.test(context.req.header('Accept-Encoding') ?? '')
  if (isCompressed) context.header('Content-Encoding', 'gzip')
  return context.body(isCompressed ? await compressed() : body, status as 200, headers)
}

/**
 * The user's membership in the account book that the request names. Uploads name none: they use the book of the
 * session.
 */
function memberFor(context: Context, { user, token, data }: Call) {
  const bookId = data.accountBookId || data.abId || data.hmxAccountBookId || context.req.header('AccountBook-Id')
  const member = membership(user.id, bookId || sessionBook(token))
  if (!member) throw new Refusal('您不在该账套中，请重新选择账套')
  // What a page does not show, it does not change.
  return context.req.header('Costs-Hidden') === '1' ? { ...member, hidesCosts: true } : member
}

/**
 * The address of a client. Behind a web server on this machine, that names it last among the addresses on the way.
 */
function addressOf(context: Context<Environment>): string {
  const address = networkOf(context.env?.incoming?.socket.remoteAddress ?? '')
  const isLocal = ['127.0.0.1', '::1'].includes(address)
  return networkOf((isLocal && context.req.header('X-Forwarded-For')?.split(',').at(-1)?.trim()) || address)
}

/**
 * Hides purchase prices from users who may not see costs. Every list and bill contains them, in the units of its goods.
 */
function purchasePriceFilter({ member }: Call): Replacer | undefined {
  if (!member || withinBook(member.hmxAccountBookId, () => seesCosts(member))) return undefined
  return (key, value) => (key === 'presetBidPrice' ? hiddenFigure : value)
}

/** The reply with the result of a route. It is stored for repetitions if the request has changed something. */
function replyWith(call: Call, key: string, result: unknown): Reply | Promise<Reply> {
  if (result instanceof Response) return readResponse(result)
  if (result instanceof WrittenList) return { status: 200, headers: jsonType, ...result }
  const reply = jsonReply(successEnvelope(result), 200, purchasePriceFilter(call))
  const changed = call.changed ?? changedScope()
  if (key && changed) storeReply(key, reply.body, call.book ? changed : 'shared')
  return reply
}

/** More bytes of JSON, as a bill with over 1,000 lines has, take long and almost always change something. */
const longBody = 1_000_000
const isKnownToBeLong = (context: Context, { body }: Call) =>
  body !== undefined && Number(context.req.header('Content-Length')) > longBody

function answer(context: Context, route: Route, call: Call, key: string, mayMove: boolean): Reply | Promise<Reply> {
  const { access, right } = route
  const isMovable = mayMove && access === 'book'
  if (access === 'book' || access === 'member') call.member = memberFor(context, call)
  const answerInBook = () =>
    inRequestTransaction(call, () => {
      if (access === 'book') call.book = currentBook()
      const earlier = key && access === 'book' && findReply(key, 'book')
      if (earlier) return jsonReply(earlier)
      if (Array.isArray(right)) requireRight(call, ...right)
      else if (right && !right(call)) throw new Refusal('没有权限！')
      if (isMovable && isKnownToBeLong(context, call)) moveToOtherThread()
      const result = route.answer(call)
      return result instanceof Promise
        ? result.then((later) => withinBook(call.book?.id, () => transaction(() => replyWith(call, key, later))))
        : replyWith(call, key, result)
    })
  return isMovable ? withTimeLimit(answerInBook) : answerInBook()
}

/** The status of a reply in a thread for long requests that refuses to change data. Its text names the database. */
export const writeRefused = 503

function replyToFault(error: unknown): Reply {
  if (error instanceof Refusal)
    return jsonReply(envelope(false, error.code, error.message), error.code === signedOut ? signedOut : 200)
  if (error instanceof WriteRefused) return { status: writeRefused, headers: {}, body: Buffer.from(error.scope) }
  console.error(error)
  return jsonReply(envelope(false, 500, faultOfData(error) ?? '服务器出错了，请稍后重试'))
}

async function respond(context: Context<Environment>, route: Route): Promise<Reply> {
  const token = route.access === 'open' ? '' : (context.req.header('X-Access-Token') ?? '')
  const currentUser = () => (route.access === 'open' ? undefined : signedInUser(token))
  const address = addressOf(context)

  const id = context.req.header('X-Request-Id')
  const key = id ? requestKey(token, id) : ''
  /** The reply to an earlier request with this id. That may have ended the session, as a new password does. */
  const earlierReply = () => key && findReply(key, 'shared')

  async function respondTo(body?: Buffer<ArrayBuffer>, mayMove = true): Promise<Reply> {
    const earlier = earlierReply()
    if (earlier) return jsonReply(earlier)
    const request = await readRequest(context, body)
    // Checks the session again, since it may have ended while the body was being received.
    const call = { ...request, token, user: currentUser(), address, found: context.env?.found } as Call
    try {
      return await answer(context, route, call, key, mayMove)
    } catch (error) {
      if (!(error instanceof Moved)) throw error
      const { otherThread, writes, found } = error
      const bookId = call.member.hmxAccountBookId
      const moved = await otherThread({ request: context.req.raw, body, address, bookId, writes, found })
      return moved ?? respondTo(body, false)
    }
  }

  if (!earlierReply()) currentUser()
  const body = await receiveBody(context, route)
  const reply = () => repeatWhilePostponed(() => respondTo(body)).catch(replyToFault)
  // Only now, since a request that has arrived in part must be carried out when the browser sends it again.
  return key ? inTurn(key, reply) : reply()
}

const handle = async (context: Context, route: Route): Promise<Response> =>
  send(context, await respond(context, route).catch(replyToFault))

/** Built files and uploaded pictures can be cached forever: changed ones get a new name. */
function caching({ req: { path }, res }: Context): string {
  if (res.ok && /^\/(assets|api\/files)\//.test(path)) return 'max-age=31536000, immutable'
  return path.startsWith('/api/') ? 'no-store' : 'no-cache'
}

/** Adds security and cache headers, except those that the response already has. */
const withHeaders: MiddlewareHandler = async (context, next) => {
  await next()
  const headers = {
    'Content-Security-Policy':
      "script-src 'self' blob: 'wasm-unsafe-eval'; object-src 'none'; base-uri 'none'; frame-ancestors 'self'",
    'X-Content-Type-Options': 'nosniff',
    'Referrer-Policy': 'no-referrer',
    'Cache-Control': caching(context),
  }
  for (const [name, value] of Object.entries(headers)) if (!context.res.headers.has(name)) context.header(name, value)
}

export function createApp(folder: string): Hono {
  const app = new Hono()
  app.use(compress(), withHeaders)
  for (const { methods, path, route } of routes)
    app.on(methods, `/api${path}`, (context) => handle(context as Context, route))
  app.get(
    '/api/files/*',
    serveStatic({ root: filesFolder(), rewriteRequestPath: (path) => path.replace('/api/files', '') }),
  )
  app.all('/api/*', (context) => send(context, jsonReply(envelope(false, 404, '服务器没有这个功能'))))
  app.use('*', serveStatic({ root: folder }))
  return app
}

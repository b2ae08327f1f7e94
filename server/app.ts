import type { HttpBindings } from '@hono/node-server'
import { serveStatic } from '@hono/node-server/serve-static'
import { Hono, type Context, type MiddlewareHandler } from 'hono'
import { compress } from 'hono/compress'
import { hiddenFigure } from '@rules/exact'
import { currentBook, membership, seesCosts } from './access/books'
import { requireRight } from './access/operations'
import { sessionBook, signedInUser, signedOut } from './access/users'
import { inRequestTransaction } from './access/requestTransaction'
import { Refusal, Success, type Call, type Route, type Routes } from './core/api'
import { occupyBook, repeatWhilePostponed } from './core/busyBooks'
import { faultOfData, withinBook } from './core/database'
import { filesFolder } from './core/files'
import { Moved, withTimeLimit } from './core/longWork'
import { readRequest, receiveBody } from './requests'

/** All files with routes, in any folder of the server. */
const routeFiles = import.meta.glob<{ default: Routes }>('./**/*.routes.ts', { eager: true })

export const routes = Object.values(routeFiles).flatMap((file) =>
  Object.entries(file.default).map(([name, route]) => {
    const [method, path] = name.split(' ')
    return { methods: method === 'ANY' ? ['POST', 'GET', 'PUT', 'DELETE'] : [method], path, route }
  }),
)

const envelope = (success: boolean, code: number, message: string, result: unknown = null) => ({
  success,
  code,
  message,
  result,
})

const successEnvelope = (result: unknown) =>
  result instanceof Success
    ? envelope(true, 200, result.message, result.result)
    : envelope(true, 200, '操作成功', result ?? null)

type Replacer = (key: string, value: unknown) => unknown

/** Sends JSON with its length, since short replies are not compressed if their length is known. */
function reply(context: Context, answer: object, status: 200 | 401 = 200, replacer?: Replacer) {
  const body = Buffer.from(JSON.stringify(answer, replacer))
  return context.body(body, status, { 'Content-Type': 'application/json', 'Content-Length': String(body.length) })
}

/**
 * The user's membership in the account book that the request names. Uploads name none: they use the book of the
 * session.
 */
function memberFor(context: Context, { user, token, data }: Call) {
  const bookId = data.accountBookId || data.abId || data.hmxAccountBookId || context.req.header('AccountBook-Id')
  const member = membership(user.id, bookId || sessionBook(token))
  if (!member) throw new Refusal('您不在该账套中，请重新选择账套')
  return member
}

function answer(context: Context, route: Route, call: Call): unknown {
  const { access, right } = route
  if (access === 'book' || access === 'member') call.member = memberFor(context, call)
  const answerInBook = () => {
    if (access === 'book') call.book = currentBook()
    if (Array.isArray(right)) requireRight(call, ...right)
    else if (right && !right(call)) throw new Refusal('没有权限！')
    return route.answer(call)
  }
  return withTimeLimit(() => inRequestTransaction(call, answerInBook))
}

/**
 * Hides purchase prices from users who may not see costs. Every list and bill contains them, in the units of its goods.
 */
function purchasePriceFilter({ member }: Call): Replacer | undefined {
  if (!member || withinBook(member.hmxAccountBookId, () => seesCosts(member))) return undefined
  return (key, value) => (key === 'presetBidPrice' ? hiddenFigure : value)
}

async function handle(context: Context<{ Bindings?: HttpBindings }>, route: Route) {
  const token = route.access === 'open' ? '' : (context.req.header('X-Access-Token') ?? '')
  const currentUser = () => (route.access === 'open' ? undefined : signedInUser(token))
  const address = context.env?.incoming?.socket.remoteAddress?.replace('::ffff:', '') ?? ''

  async function respond(body?: Buffer<ArrayBuffer>): Promise<Response> {
    const request = await readRequest(context, body)
    // Checks the session again, since it may have ended while the body was being received.
    const call = { ...request, token, user: currentUser(), address } as Call
    try {
      const result = await answer(context, route, call)
      if (result instanceof Response) return result
      return reply(context, successEnvelope(result), 200, purchasePriceFilter(call))
    } catch (error) {
      if (!(error instanceof Moved)) throw error
      return occupyBook(call.member.hmxAccountBookId, () => error.respond(context.req.raw, body, address))
    }
  }

  try {
    currentUser()
    const body = await receiveBody(context, route)
    return await repeatWhilePostponed(() => respond(body))
  } catch (error) {
    if (error instanceof Refusal)
      return reply(context, envelope(false, error.code, error.message), error.code === signedOut ? signedOut : 200)
    console.error(error)
    return reply(context, envelope(false, 500, faultOfData(error) ?? '服务器出错了，请稍后重试'))
  }
}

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
  app.all('/api/*', (context) => reply(context, envelope(false, 404, '服务器没有这个功能')))
  app.use('*', serveStatic({ root: folder }))
  return app
}

import { serveStatic } from '@hono/node-server/serve-static'
import { Hono, type Context } from 'hono'
import { bodyLimit } from 'hono/body-limit'
import { compress } from 'hono/compress'
import { Refusal, Said, type Call, type Route, type Routes } from './core/api'
import { currentBook, may, membership, workFor } from './access/books'
import { filesFolder } from './core/files'
import { sessionUser } from './access/users'

/** Each of these files answers the requests that it names. */
const files = import.meta.glob<{ default: Routes }>('./**/*.routes.ts', { eager: true })

const envelope = (success: boolean, code: number, message: string, result: unknown = null) => ({
  success,
  code,
  message,
  result,
})

const done = (result: unknown) =>
  result instanceof Said
    ? envelope(true, 200, result.message, result.result)
    : envelope(true, 200, '操作成功', result ?? null)

class NoSession extends Error {}

async function readBody(context: Context): Promise<Pick<Call, 'data' | 'files'> & { body?: unknown }> {
  const query = context.req.query()
  if (context.req.method === 'GET') return { data: query }
  const type = context.req.header('Content-Type') ?? ''
  if (type.includes('form')) {
    const sent = [...(await context.req.formData())]
    const files = sent.flatMap(([, value]) => (value instanceof File ? value.arrayBuffer() : []))
    return {
      data: { ...query, ...Object.fromEntries(sent.filter(([, value]) => typeof value === 'string')) },
      files: (await Promise.all(files)).map((content) => Buffer.from(content)),
    }
  }
  const body: unknown = await context.req.json().catch(() => {
    throw new Refusal('请求内容无法识别')
  })
  return { data: { ...query, ...(Array.isArray(body) ? {} : (body as object)) }, body }
}

/** The request names the account book, and the user must belong to it. */
function memberFor(context: Context, { user, data }: Call) {
  const bookId = data.accountBookId || data.abId || data.hmxAccountBookId || context.req.header('AccountBook-Id')
  const member = membership(user.id, bookId)
  if (!member) throw new Refusal('您不在该账套中，请重新选择账套')
  return member
}

function answer(context: Context, route: Route, call: Call) {
  const { access, right } = route
  if (access === 'book') call.member = memberFor(context, call)
  return workFor(call, () => {
    if (access === 'book') call.book = currentBook()
    if (right && !(Array.isArray(right) ? may(call.member, ...right) : right(call))) throw new Refusal('没有权限！')
    return route.answer(call)
  })
}

async function handle(context: Context, route: Route) {
  try {
    const token = context.req.header('X-Access-Token') ?? ''
    const user = sessionUser(token)
    if (route.access !== 'open' && !user) throw new NoSession()
    const sent = await readBody(context)
    Object.assign(sent.data, context.req.param())
    const result = await answer(context, route, { ...sent, token, user } as Call)
    return result instanceof Response ? result : context.json(done(result))
  } catch (error) {
    if (error instanceof NoSession) return context.json(envelope(false, 401, 'Token失效，请重新登录'), 401)
    if (error instanceof Refusal) return context.json(envelope(false, error.code, error.message))
    console.error(error)
    return context.json(envelope(false, 500, '服务器出错了，请稍后重试'))
  }
}

export function createApp(folder: string): Hono {
  const app = new Hono()
  app.use(compress())
  app.use('/api/*', bodyLimit({ maxSize: 20 * 2 ** 20 }))
  for (const { default: routes } of Object.values(files)) {
    for (const [name, given] of Object.entries(routes)) {
      const [method, path] = name.split(' ')
      const route: Route = typeof given === 'function' ? { access: 'book', answer: given } : given
      const methods = method === 'ANY' ? ['GET', 'POST', 'PUT', 'DELETE'] : [method]
      app.on(methods, `/api${path}`, (context) => handle(context, route))
    }
  }
  app.get(
    '/api/files/*',
    serveStatic({ root: filesFolder(), rewriteRequestPath: (path) => path.replace('/api/files', '') }),
  )
  app.all('/api/*', (context) => context.json(envelope(false, 404, '服务器没有这个功能')))
  app.use('*', serveStatic({ root: folder }))
  return app
}

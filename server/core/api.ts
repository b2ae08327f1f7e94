import type { Menu, Operation } from '@rules/menus'

/** A request to the server. `server/access` adds the signed-in user and the account book to this type. */
export interface Call {
  /** The parameters, from the query, the form or the JSON object; empty if the body is a JSON array. */
  data: Record<string, unknown>
  /** The unchanged JSON body, for requests that send an array. */
  body: unknown
  /** The content of uploaded files. */
  files?: Buffer[]
  /** The IP address of the client. */
  address?: string
  /** What the request had found out before it was moved to this thread. */
  found?: string
}

/** A request handler. Its result is sent in a JSON envelope, but a `Response` is sent as it is. */
export type Answer = (call: Call) => unknown

/**
 * A handler with its access rule: `open` to anybody, for a signed-in `user`, or for members of the account book, if
 * required with a permission (`book`). `member` routes work even when the database of the book cannot be read.
 */
export interface Route {
  access: 'open' | 'user' | 'member' | 'book'
  right?: [menu: Menu, code: Operation] | ((call: Call) => boolean)
  answer: Answer
}

/** Routes by method (or ANY) and path, such as "GET /sys/logout". */
export type Routes = Record<string, Route>

export const open = (answer: Answer): Route => ({ access: 'open', answer })
export const signedIn = (answer: Answer): Route => ({ access: 'user', answer })
export const memberOnly = (answer: Answer): Route => ({ access: 'member', answer })
export const anyMember = (answer: Answer): Route => ({ access: 'book', answer })
export const needs = (menu: Menu, code: Operation, answer: Answer): Route => ({
  access: 'book',
  right: [menu, code],
  answer,
})
/** A route whose permission check is more than one operation of one menu. */
export const allowedIf = (right: (call: Call) => boolean, answer: Answer): Route => ({ access: 'book', right, answer })

/** An error whose message is shown to the user, such as invalid input or a missing permission. */
export class Refusal extends Error {
  constructor(
    message: string,
    readonly code = 500,
  ) {
    super(message)
  }
}

/** What every reply consists of. */
export const envelope = (success: boolean, code: number, message: string, result: unknown = null) => ({
  success,
  code,
  message,
  result,
})

export const done = '操作成功'

/** A result with a success message for the user. */
export class Success {
  constructor(
    readonly message: string,
    readonly result: unknown = null,
  ) {}
}

/** Converts a string or number to text; anything else becomes an empty text. */
export function text(value: unknown): string {
  return typeof value === 'string' ? value : typeof value === 'number' ? String(value) : ''
}

/** Parses a parameter with several values, sent as an array or separated by commas. */
export const list = (value: unknown) =>
  (Array.isArray(value) ? value.map(text) : text(value).split(',')).filter(Boolean)

const largestPage = 1000
const lastPage = 1e6

const positiveInteger = (value: unknown, fallback: number, limit: number) =>
  Math.min(Math.max(1, Math.trunc(Number(text(value))) || fallback), limit)

/** Page number and page size of a list request, limited to sensible values. */
export const paging = ({ pageNo, pageSize }: Call['data'], limit = largestPage) => ({
  pageNo: positiveInteger(pageNo, 1, lastPage),
  pageSize: positiveInteger(pageSize, 10, limit),
})

/** Cuts the requested page out of a complete list. */
export function pageOf<T>(all: T[], data: Call['data'], limit?: number) {
  const { pageNo, pageSize } = paging(data, limit)
  const records = all.slice((pageNo - 1) * pageSize, pageNo * pageSize)
  return { records, total: all.length, pages: Math.ceil(all.length / pageSize) }
}

import type { Menu, Operation } from '@rules/menus'

/** What a request brings. Who sent it is added where users are known. */
export interface Call {
  /** The query, the form or the JSON record; empty when the body is a list. */
  data: Record<string, unknown>
  /** The JSON body as it came, for calls that send a list. */
  body: unknown
  /** The contents of uploaded files. */
  files?: Buffer[]
  /** Of the machine that sent it. */
  address?: string
}

/** The result, or a promise of it. A `Response` goes out as it is, without the envelope. */
export type Answer = (call: Call) => unknown

/**
 * Who may call: anybody, a signed-in user, or a member of the account book with a right in it.
 * To a mere `member` the answer is open even when the data of the book cannot be read.
 */
export interface Route {
  access: 'open' | 'user' | 'member' | 'book'
  right?: [menu: Menu, code: Operation] | ((call: Call) => boolean)
  answer: Answer
}

/** Method (or ANY) and path, as in "GET /sys/logout", with what answers them. */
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
/** For a right that is not one operation of one menu. */
export const allowedIf = (right: (call: Call) => boolean, answer: Answer): Route => ({ access: 'book', right, answer })

/** The request is understood and not carried out; the user reads why. */
export class Refusal extends Error {
  constructor(
    message: string,
    readonly code = 500,
  ) {
    super(message)
  }
}

/** A result with a message of its own. */
export class Success {
  constructor(
    readonly message: string,
    readonly result: unknown = null,
  ) {}
}

/** A value as text, empty when it is missing or no text. */
export function text(value: unknown): string {
  return typeof value === 'string' ? value : typeof value === 'number' ? String(value) : ''
}

/** The values of a field that brings several, as a list or joined by commas. */
export const list = (value: unknown) =>
  (Array.isArray(value) ? value.map(text) : text(value).split(',')).filter(Boolean)

const largestPage = 1000
const lastPage = 1e6

const counted = (value: unknown, usual: number, most: number) =>
  Math.min(Math.max(1, Math.trunc(Number(text(value))) || usual), most)

/** The paging of a list request. */
export const paging = ({ pageNo, pageSize }: Call['data'], most = largestPage) => ({
  pageNo: counted(pageNo, 1, lastPage),
  pageSize: counted(pageSize, 10, most),
})

/** The page of a whole list that a request asks for. */
export function pageOf<T>(all: T[], data: Call['data'], most?: number) {
  const { pageNo, pageSize } = paging(data, most)
  const records = all.slice((pageNo - 1) * pageSize, pageNo * pageSize)
  return { records, total: all.length, pages: Math.ceil(all.length / pageSize) }
}

import type { User } from '../access/users'
import type { Book, Member } from '../access/books'

/** What a request brings and who sent it. */
export interface Call {
  /** The query, the form or the JSON record; empty when the body is a list. */
  data: Record<string, unknown>
  /** The JSON body as it came, for calls that send a list. */
  body: unknown
  /** The contents of uploaded files. */
  files?: Buffer[]
  token: string
  user: User & { id: string }
  /** The account book that the request is about; the user belongs to it. */
  book: Book & { id: string }
  member: Member & { id: string }
}

type Answer = (call: Call) => unknown

/** Who may call: anybody, a signed-in user, or a member of the account book with a right in it. */
export interface Route {
  access: 'open' | 'user' | 'book'
  right?: [menu: string, code: string]
  answer: Answer
}

/** Method (or ANY) and path, as in "GET /sys/logout", with what answers them. A plain function asks for a member of the book. */
export type Routes = Record<string, Answer | Route>

export const open = (answer: Answer): Route => ({ access: 'open', answer })
export const signedIn = (answer: Answer): Route => ({ access: 'user', answer })
export const needs = (menu: string, code: string, answer: Answer): Route => ({
  access: 'book',
  right: [menu, code],
  answer,
})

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
export class Said {
  constructor(
    readonly message: string,
    readonly result: unknown = null,
  ) {}
}

/** A text of the request, empty when it is missing or no text. */
export function text(value: unknown): string {
  return typeof value === 'string' ? value : typeof value === 'number' ? String(value) : ''
}

/** The paging of a list request. */
export const paging = ({ pageNo, pageSize }: Record<string, unknown>) => ({
  pageNo: Math.max(1, Math.trunc(Number(pageNo)) || 1),
  pageSize: Math.max(1, Math.trunc(Number(pageSize)) || 10),
})

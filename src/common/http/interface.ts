import { seesCosts } from '@/common/utils/permissions'
import { holdLoading, showToast, uncover } from '@/platform/dialogs'
import { navigateTo, openPages, pagePainting, reLaunch } from '@/platform/stack'
import { randomKey } from '@/platform/randomKey'
import { storage } from '@/platform/storage'
import { delays, timeLimit, wait } from '@/platform/timing'
import { hasUnsavedInput } from '@/platform/unsaved'
import { BASE_URL, url_whiteList } from './config'
import { identify } from './requestIds'
import { watch } from 'vue'

/** The format of every reply of the server. */
export interface Reply<T = unknown> {
  success: boolean
  code: number
  message: string
  result: T
}

export interface Page<T> {
  records: T[]
  pages: number
  total: number
}

export type Method = 'GET' | 'POST' | 'PUT' | 'DELETE'
export type Data = Record<string, unknown> | unknown[]

interface RequestOptions {
  url: string
  method?: Method
  data?: Data
  /** Whether the loading mask is shown. While data is only being read, the user can leave the page. */
  showLoading?: boolean | 'reading'
  /** The format of the request body: "json", or any other value for a form. The default is a form for DELETE only. */
  dataType?: string
  baseUrl?: string
}

/**
 * Thrown if there is no usable reply: the server could not be reached, was too slow, or failed. If nobody catches it,
 * its message is shown to the user.
 */
export class RequestFailed extends Error {
  constructor(
    message: string,
    readonly status?: number,
    readonly body?: unknown,
  ) {
    super(message)
  }
}

/**
 * Thrown if the session has ended, or if the user has gone to another account book since the request was sent. Its page is
 * closed then, so no message is shown.
 */
export class SignedOut extends RequestFailed {}

const signInPage = 'pages/login/login'
const expired = 'Token失效，请重新登录'

const openSignIn = () => openPages.value.find(({ path }) => path === signInPage)

/**
 * Opens the sign-in page. If a page has unsaved work, for example because another tab has signed out, all pages stay below
 * it. Then this resolves with true when the user is back on them.
 */
async function signInAgain(): Promise<boolean> {
  if (!openSignIn()) {
    if (hasUnsavedInput()) navigateTo(signInPage, { keepsWork: true })
    else reLaunch(signInPage)
    showToast('登录已过期，请重新登录')
  }
  if (!openSignIn()?.params.keepsWork) return false
  uncover()
  const sentBy = sender()
  await new Promise<void>((resolve) => {
    const stop = watch(openSignIn, (page) => page || (stop(), resolve()), { flush: 'sync' })
  })
  return sender() === sentBy
}

/** Adds the current account book to a record that names none. Returns a copy, so the caller's record is unchanged. */
function withAccountBook(url: string, data?: Data): Data | undefined {
  const id = storage.get<string>('account_book_id')
  if (!data || Array.isArray(data) || !id || url_whiteList.includes(url)) return data
  if (data.accountBookId || data.abId || data.hmxAccountBookId) return data
  return { ...data, accountBookId: id, abId: id, hmxAccountBookId: id }
}

const asText = (value: unknown) => (typeof value === 'object' ? JSON.stringify(value) : String(value))

function asForm(data: Data = {}): URLSearchParams {
  const entries = Object.entries(data).filter(([, value]) => value != null)
  return new URLSearchParams(entries.map(([key, value]) => [key, asText(value)]))
}

export const sessionHeaders = () => ({
  'X-Access-Token': storage.get<string>('userToken') || storage.get<string>('userToken-temp') || '',
  'AccountBook-Id': String(storage.get('account_book_id') ?? ''),
  'Hmx-Experience-User': Number(storage.get('sampleFlag')) === 1 ? 'new' : 'old',
})

interface Received {
  status: number
  text: string
  /** The reply; undefined if it is not in the format of the server. */
  body?: Partial<Reply>
}

/** How often a request is sent again if there is no reply. */
const repetitions = 2

/**
 * Sends a request, and again if there is no reply. Our server recognises the id, and carries it out once. Others get it only
 * once, since they do not know ids. All attempts together have the time of one request.
 */
async function send(options: RequestOptions): Promise<Received> {
  const { url, method = 'POST', dataType = method === 'DELETE' ? 'form' : 'json', baseUrl = BASE_URL } = options
  const data = withAccountBook(url, options.data)
  const json = dataType === 'json'
  const query = method === 'GET' && data ? `?${asForm(data)}` : ''
  const body = method === 'GET' || !data ? undefined : json ? JSON.stringify(data) : asForm(data)
  const headers = {
    'Content-Type': `application/${json ? 'json' : 'x-www-form-urlencoded'};charset=UTF-8`,
    ...sessionHeaders(),
  }
  const { id, ended } =
    method === 'GET' ? { id: randomKey() } : identify(`${method} ${url}`, `${body ?? ''}${JSON.stringify(headers)}`)
  const painting = pagePainting()
  if (painting) await painting
  const isOurs = baseUrl.startsWith('/')
  // The user can get the right to see costs while a page without them is open, which must not overwrite them.
  const hiddenCosts = !seesCosts() && { 'Costs-Hidden': '1' }
  const signal = timeLimit(delays.requestTimeout)

  /** Undefined if the server was not reached, or its reply was lost. */
  async function receive(): Promise<Received | undefined> {
    try {
      const response = await fetch(baseUrl + url + query, {
        method,
        body,
        // Other sites may refuse requests with headers that they do not know.
        headers: isOurs ? { ...headers, 'X-Request-Id': id, ...hiddenCosts } : headers,
        signal,
      })
      const text = await response.text().catch(() => '')
      return { status: response.status, text, body: parse(text) }
    } catch {
      return undefined
    }
  }

  let received = await receive()
  for (let count = 0; count < repetitions && isOurs && !received?.body && !signal.aborted; count++) {
    await wait(delays.repetition)
    received = await receive()
  }
  ended?.(Boolean(received?.body))
  if (received) return received
  throw new RequestFailed(signal.aborted ? '服务器响应超时，请稍后重试' : '无法连接服务器，请检查网络')
}

/**
 * Throws and opens the sign-in page if a reply says that the session has ended. For a page that stays open, this is a lost
 * reply like any other, of which the user must know when he goes on: scanned goods may be missing.
 */
export async function checkSession(status: number, body?: Partial<Reply>): Promise<void> {
  if (status !== 401 && !(status === 500 && body?.message === expired)) return
  if (await signInAgain()) throw new RequestFailed('登录前的操作可能没有完成，请核对')
  throw new SignedOut(expired, status, body)
}

/** The message for a refusal without a reason. */
const unexplained = '操作失败，请稍后重试'
/** The reason of a refusal or, if the server gave none, the message of the page. */
export const reasonOr = (message: string, fallback: string) => (message && message !== unexplained ? message : fallback)

/** Completes a reply, so that a refusal always has a message. */
export function withReason(body: Partial<Reply>): Reply {
  const { success, code, message } = body
  const refused = success === false || (success !== true && code !== 200)
  return { ...(body as Reply), message: message || (refused ? unexplained : '') }
}

/** The user and his account book. A late reply for others must change neither the session nor what the phone stores. */
const sender = () => [storage.get('userId'), storage.get('account_book_id')].join('/')

/** Sends a request. Resolves with the reply, also with a refusal, and rejects if there is no reply. */
export async function request<T = unknown>(options: RequestOptions): Promise<Reply<T>> {
  const { showLoading } = options
  const sentBy = sender()
  const release = showLoading && holdLoading(undefined, showLoading === 'reading')
  try {
    const { status, text, body } = await send(options)
    if (sender() !== sentBy) throw new SignedOut('已切换账套')
    await checkSession(status, body)
    if (status !== 200) throw new RequestFailed(body?.message || '服务器出错了，请稍后重试', status, body)
    if (!body) throw new RequestFailed('服务器的回复无法识别，请稍后重试', status, text)
    return withReason(body) as Reply<T>
  } finally {
    if (release) release(delays.maskEnd)
  }
}

function parse(text: string): Partial<Reply> | undefined {
  try {
    const body = JSON.parse(text)
    return body && typeof body === 'object' ? body : undefined
  } catch {
    return undefined
  }
}

/** Requests by method. All pages use these functions. */
export const getAction = <T = unknown>(url: string, data?: Data, showLoading?: RequestOptions['showLoading']) =>
  request<T>({ url, method: 'GET', data, showLoading })

export const postAction = <T = unknown>(url: string, data?: Data, showLoading?: RequestOptions['showLoading']) =>
  request<T>({ url, method: 'POST', data, showLoading })

export const putAction = <T = unknown>(url: string, data?: Data, showLoading?: RequestOptions['showLoading']) =>
  request<T>({ url, method: 'PUT', data, showLoading })

export const deleteAction = <T = unknown>(url: string, data?: Data, showLoading?: RequestOptions['showLoading']) =>
  request<T>({ url, method: 'DELETE', data, showLoading })

export const httpAction = <T = unknown>(
  method: Method,
  url: string,
  data?: Data,
  showLoading?: RequestOptions['showLoading'],
) => request<T>({ url, method, data, showLoading })

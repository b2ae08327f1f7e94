import { createHash, randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import { Refusal } from '../core/api'
import { sharedCollection } from '../core/collection'
import { field, type Field } from '../core/input'
import { rateLimit } from '../core/limits'
import { createFairQueue } from '../core/queue'
import { dayLength } from '../core/time'

export interface User {
  phone: string
  realname: string
  /** Salt and hash of the password. Never sent to clients. */
  password: string
  /** The account book that the user last chose, used at the next sign-in; empty if there is none. */
  accountBookId?: string
  /** The account book whose staff created the account. It opens no other until an SMS code proves the number. */
  madeIn?: string
}

interface Session {
  /** The hash of the session token, so that a stolen database contains no valid tokens. */
  token: string
  userId: string
  expires: number
  /** The account book of this session. The user can work in another one on a second phone. */
  accountBookId?: string
}

export const users = sharedCollection<User>('user', ['phone'])
const sessions = sharedCollection<Session>('session', ['token', 'userId'])

/** The error code that makes the phone show the sign-in page. */
export const signedOut = 401

const sessionLength = 30 * dayLength

export const phoneNumber: Field<string> = (sent) => {
  const phone = field.text('手机号')(sent)
  if (!/^1\d{10}$/.test(phone)) throw new Refusal('请输入正确的手机号')
  return phone
}

export const isAllowedPassword = (password: string) => /^.{6,16}$/.test(password) && Boolean(password.trim())

export const newPassword: Field<string> = (sent) => {
  if (typeof sent !== 'string' || !isAllowedPassword(sent)) throw new Refusal('登录密码应为6-16位')
  return sent
}

/** Hashes a password. Slow on purpose, and so asynchronous, to not block other requests. */
const computeHash = (password: string, salt: Buffer) => promisify(scrypt)(password, salt, 32) as Promise<Buffer>

/** Hashes are computed one after the other, in turn for each IP address, so that nobody can keep the server busy. */
const queueFor = createFairQueue(500)

export async function hashPassword(password: string, address = ''): Promise<string> {
  const salt = randomBytes(16)
  const hash = await queueFor(address, () => computeHash(password, salt))
  return `${salt.toString('hex')}:${hash.toString('hex')}`
}

/**
 * Counted for each phone number and its stored password at each IP address, so that nobody locks out somebody else, and a
 * new password can be used at once.
 */
const passwordAttempts = rateLimit(10, 15 * 60_000)

/**
 * Compares a password with that of a user. For a phone number without an account or password it takes as long and
 * refuses after as many attempts, so that nobody can find out which numbers are known.
 */
export const isPassword = (
  { phone, password: stored }: Pick<User, 'phone' | 'password'>,
  password: string,
  address = '',
): Promise<boolean> =>
  queueFor(address, async () => {
    const attempt = [phone, stored, address].join(' ')
    if (!passwordAttempts.take(attempt)) throw new Refusal('密码错误次数过多，请15分钟后再试，或用短信验证码重设密码')
    const [salt, hash] = stored.split(':').map((part) => Buffer.from(part, 'hex'))
    const computed = await computeHash(password, salt)
    const isCorrect = hash !== undefined && timingSafeEqual(computed, hash)
    if (isCorrect) passwordAttempts.renew(attempt)
    return isCorrect
  })

const hashToken = (token: string) => createHash('sha256').update(token).digest('hex')

export function startSession(userId: string): string {
  const token = randomBytes(32).toString('hex')
  const { accountBookId } = users.get(userId)!
  sessions.add({ token: hashToken(token), userId, expires: Date.now() + sessionLength, accountBookId })
  return token
}

const sessionOf = (token: string) => sessions.first({ token: hashToken(token) })

export function sessionUser(token: string) {
  const session = token ? sessionOf(token) : undefined
  return session && session.expires > Date.now() ? users.get(session.userId) : undefined
}

/** The user of a session token. Refuses invalid or expired tokens. */
export function signedInUser(token: string) {
  const user = sessionUser(token)
  if (!user) throw new Refusal('Token失效，请重新登录', signedOut)
  return user
}

export const sessionBook = (token: string) => sessionOf(token)?.accountBookId

/** Selects the account book for this session and for the next sign-in. */
export function useBook(userId: string, token: string, accountBookId: string): void {
  const session = sessionOf(token)
  if (session) sessions.change(session.id, { accountBookId })
  users.change(userId, { accountBookId })
}

export const endSession = (token: string) => sessions.remove({ token: hashToken(token) })

/** Stores a new password, and ends all sessions of the user. */
export function setPassword(userId: string, hash: string): void {
  users.change(userId, { password: hash })
  sessions.remove({ userId })
}

export function removeUser(id: string): void {
  sessions.remove({ userId: id })
  users.remove({ id })
}

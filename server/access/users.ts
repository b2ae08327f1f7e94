import { createHash, randomBytes, scryptSync, timingSafeEqual } from 'node:crypto'
import { sharedCollection } from '../core/collection'

export interface User {
  phone: string
  realname: string
  /** Salt and hash, never sent. */
  password: string
  /** The account book in use; empty until one is chosen. */
  accountBookId?: string
}

interface Session {
  /** The hash of the token: whoever reads the database cannot sign in with it. */
  token: string
  userId: string
  expires: number
}

export const users = sharedCollection<User>('user', ['phone'])
const sessions = sharedCollection<Session>('session', ['token', 'userId'])

const sessionLength = 30 * 24 * 3600_000

export function hashPassword(password: string): string {
  const salt = randomBytes(16)
  return `${salt.toString('hex')}:${scryptSync(password, salt, 32).toString('hex')}`
}

export function isPassword(user: User, password: string): boolean {
  const [salt, hash] = user.password.split(':').map((part) => Buffer.from(part, 'hex'))
  return timingSafeEqual(scryptSync(password, salt, 32), hash)
}

const hashToken = (token: string) => createHash('sha256').update(token).digest('hex')

export function startSession(userId: string): string {
  const token = randomBytes(32).toString('hex')
  sessions.add({ token: hashToken(token), userId, expires: Date.now() + sessionLength })
  return token
}

export function sessionUser(token: string) {
  const session = token ? sessions.first({ token: hashToken(token) }) : undefined
  return session && session.expires > Date.now() ? users.get(session.userId) : undefined
}

export const endSession = (token: string) => sessions.remove({ token: hashToken(token) })

/** After a new password, every phone has to sign in again. */
export function setPassword(userId: string, password: string): void {
  users.change(userId, { password: hashPassword(password) })
  sessions.remove({ userId })
}

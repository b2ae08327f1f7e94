import { createHash } from 'node:crypto'
import { deflateRawSync, inflateRawSync } from 'node:zlib'
import { defineSchemaWith, sharedSql, sql } from './core/database'
import { dayLength } from './core/time'
import type { Scope } from './core/versions'

/**
 * The same request gets the same reply. If the reply to a change is lost, the phone sends the request again with the same
 * id, and it is not carried out a second time. The replies are stored in the transaction of their change, so that neither
 * is there without the other. Readings and refusals are not stored, since they would be different by now.
 */

const schema = `
  DROP TABLE IF EXISTS answer;
  CREATE TABLE IF NOT EXISTS reply (request TEXT PRIMARY KEY, time INTEGER NOT NULL, body BLOB NOT NULL);
  CREATE INDEX IF NOT EXISTS reply_time ON reply (time)
`
defineSchemaWith('shared', (database) => database.exec(schema))
defineSchemaWith('book', (database) => database.exec(schema))

const keptFor = dayLength

const statementIn = (scope: Scope) => (scope === 'book' ? sql : sharedSql)

/** The key of a request. The token is part of it, so that nobody gets the reply to the request of another user. */
export const requestKey = (token: string, id: string) => createHash('sha256').update(`${token} ${id}`).digest('base64')

export function storeReply(request: string, reply: Uint8Array, scope: Scope): void {
  const statement = statementIn(scope)
  const now = Date.now()
  statement('DELETE FROM reply WHERE time < ?').run(now - keptFor)
  statement('INSERT OR REPLACE INTO reply (request, time, body) VALUES (?, ?, ?)').run(
    request,
    now,
    deflateRawSync(reply, { level: 1 }),
  )
}

/** The reply to an earlier request with this key. */
export function findReply(request: string, scope: Scope): Buffer<ArrayBuffer> | undefined {
  const found = statementIn(scope)('SELECT body FROM reply WHERE request = ?').get(request) as
    { body: Uint8Array } | undefined
  return found && inflateRawSync(found.body)
}

const running = new Map<string, Promise<unknown>>()

/** Carries out requests with the same key one after the other, so that the second finds the reply of the first. */
export async function inTurn<T>(request: string, work: () => Promise<T>): Promise<T> {
  while (running.has(request)) await running.get(request)
  const result = work()
  const ended = result.then(
    () => running.delete(request),
    () => running.delete(request),
  )
  running.set(request, ended)
  return result
}

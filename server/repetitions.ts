import { createHash } from 'node:crypto'
import { deflateRawSync, inflateRawSync } from 'node:zlib'
import { billStatus } from '@rules/bill/types'
import { envelope } from './core/api'
import { defineSchemaWith, sharedSql, sql, withinBook } from './core/database'
import type { Effect } from './core/effects'

/**
 * If the reply to a change is lost, the phone sends it again with the same id, and gets the reply of the first request
 * instead of a second bill or a refusal. The replies are stored in the transaction of their change, so that neither is
 * there without the other.
 *
 * A reply counts only while its change still holds. After somebody has taken that back, the same request is a new one.
 * Readings and refusals are not stored, since they would be different by now.
 */

const schema = `CREATE TABLE IF NOT EXISTS answer (
  id INTEGER PRIMARY KEY, request TEXT NOT NULL UNIQUE, effects TEXT NOT NULL, reply BLOB NOT NULL
)`
defineSchemaWith('shared', (database) => database.exec(schema))
defineSchemaWith('book', (database) => database.exec(schema))

const mostAnswers = 500

interface StoredAnswer {
  effects: string
  reply: Uint8Array
}

const digest = (text: string) => createHash('sha256').update(text).digest('base64')

/** The key of a request. The token is part of it, so that nobody gets the reply to the request of another user. */
export const requestKey = (token: string, id: string) => digest(`${token} ${id}`)

/** What was changed, in short; undefined if it no longer exists, or counts no longer. Payments and deliveries change a bill as well. */
function stateOf({ book, table, id, isNew }: Effect): string | undefined {
  const query = `SELECT doc FROM "${table}" WHERE id = ?`
  const found = (book ? withinBook(book, () => sql(query).get(id)) : sharedSql(query).get(id)) as
    { doc: string } | undefined
  if (!found) return undefined
  const isBill = table === 'bill_head'
  if (!isNew && !isBill) return digest(found.doc)
  const { status, execution, revision, voided } = JSON.parse(found.doc)
  if (!isNew) return [status, execution, revision].join('/')
  // Somebody can have taken a new bill or invoice for a mistake, and voided it.
  return voided || (isBill && [billStatus.voided, billStatus.reversed].includes(status)) ? undefined : ''
}

/** The reply to a request that arrives after its correction. Nobody waits for it any more. */
const outdated = deflateRawSync(JSON.stringify(envelope(false, 500, '已被更新的修改取代')))

type EffectWithState = Effect & { state?: string }

/**
 * Stores the reply to a request, with its effects. What concerns the shared database is stored there. The requests that
 * it replaces are refused from now on: the phone has given them up, but the network may still deliver them.
 */
export function storeAnswer(request: string, reply: Uint8Array, effects: Effect[], replaced: string[] = []): void {
  const states = effects.map((effect): EffectWithState => ({ ...effect, state: effect.id && stateOf(effect) }))
  const values = [request, JSON.stringify(states), deflateRawSync(reply, { level: 1 })]
  const store = (statement: typeof sql) => {
    const add = statement('INSERT OR REPLACE INTO answer (request, effects, reply) VALUES (?, ?, ?)')
    for (const earlier of replaced) add.run(earlier, '[]', outdated)
    const { lastInsertRowid } = add.run(values)
    statement('DELETE FROM answer WHERE id <= ?').run(Number(lastInsertRowid) - mostAnswers)
  }
  if (effects.every(({ book }) => book)) withinBook(effects[0].book, () => store(sql))
  else store(sharedSql)
}

/** The reply to an earlier request with this key, if what it has changed still holds. */
export function findAnswer(request: string, scope: 'shared' | 'book'): Buffer<ArrayBuffer> | undefined {
  const statement = scope === 'shared' ? sharedSql : sql
  const found = statement('SELECT effects, reply FROM answer WHERE request = ?').get(request) as
    StoredAnswer | undefined
  const holds = ({ state, ...effect }: EffectWithState) => !effect.id || stateOf(effect) === state
  return found && JSON.parse(found.effects).every(holds) ? inflateRawSync(found.reply) : undefined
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

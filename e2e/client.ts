import { randomUUID } from 'node:crypto'
import { ownerPhone } from '../server/sample/sample'
import { samplePassword, type Server } from './server'

/** Signs in as the owner of the sample business, or as another user, to send requests without a browser. */
export async function connect(server: Server, username = ownerPhone) {
  // No keep-alive: a test that is busy filling the database would not notice that the server closes the connection.
  const headers: Record<string, string> = { 'Content-Type': 'application/json', Connection: 'close' }

  async function call<T = string>(
    method: 'GET' | 'POST',
    path: string,
    data: Record<string, unknown> = {},
  ): Promise<T> {
    const address = new URL(`${server.address}/api${path}`)
    if (method === 'GET') address.search = String(new URLSearchParams(data as Record<string, string>))
    const reply = await fetch(address, {
      method,
      headers: { ...headers, 'X-Request-Id': randomUUID() },
      body: method === 'GET' ? undefined : JSON.stringify(data),
    })
    const { success, message, result } = (await reply.json()) as { success: boolean; message: string; result: T }
    if (!success) throw new Error(`${path}: ${message}`)
    return result
  }

  const user = { username, password: samplePassword }
  const { token, accountBookId } = await call<Record<string, string>>('POST', '/sys/login', user)
  Object.assign(headers, { 'X-Access-Token': token, 'AccountBook-Id': accountBookId })
  return { accountBookId, call }
}

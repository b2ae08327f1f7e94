/*
 * Starts real server processes and checks what they leave on disk. One test kills a server three
 * times while four writers save and audit bills, then opens its database in this process and
 * compares it with what the replies confirmed and with its own totals. The other starts the built
 * program from `dist` six times on one folder, where each start finds what the earlier ones left,
 * so their order matters.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { readdirSync, statSync } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import { createServer, type AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { connect } from '../e2e/client'
import { Server } from '../e2e/server'
import { billKinds } from '@rules/bill/kinds'
import { billStatus, type TradeBill } from '@rules/bill/types'
import { bills } from './bills/bill/store'
import { enterBook, openDatabase, sql } from './core/database'
import { sumUnits, toUnits } from './ledger/units'
import { balance } from './ledger/entries'
import { quantityInStock } from './ledger/stock'
import { line, receiptRequest } from './testing'

const receipt = 2
const { path } = billKinds[receipt]
const crashes = 3
const writers = 4
/**
 * Each round waits for eight more bills than were confirmed before it, so the three rounds confirm
 * at least 24.
 */
const billsBetweenCrashes = 8

test('a server that is killed while saving loses no confirmed bill and posts none partially', async ({
  onTestFinished,
}) => {
  const server = await Server.create()
  onTestFinished(() => server.remove())
  const { accountBookId, call } = await connect(server)
  const supplier = await call('POST', '/hmxCompany/hmxCompany/add', { companyName: '厂家' })
  const units = { goodsManyNorms: [{ unit: '盒', scale: 1 }] }
  const nail = await call('POST', '/hmxGoods/hmxGoods/appAdd', { goodsName: '钉子', ...units })

  const lines = Array.from({ length: 20 }, (_, index) => line(nail, index + 1, 0.1, { side: 'in', unit: '盒' }))
  const sent = receiptRequest(supplier, lines)
  const confirmed = new Map<string, number>()
  // Never returns: it ends only when a call throws, as it does once the server is killed. A status
  // is noted after its reply, so the map never claims more than the server has confirmed.
  async function write(): Promise<never> {
    for (;;) {
      const { id } = (await call<{ buyOrderPage: { id: string } }>('POST', `${path}/add`, sent)).buyOrderPage
      confirmed.set(id, billStatus.saved)
      await call('GET', `${path}/changeStatus`, { id, code: billStatus.audited })
      confirmed.set(id, billStatus.audited)
    }
  }

  for (let crash = 0; crash < crashes; crash++) {
    const errors = Array.from({ length: writers }, () => write().catch((error: unknown) => error))
    const target = confirmed.size + billsBetweenCrashes
    await vi.waitUntil(() => confirmed.size >= target, { timeout: 10_000, interval: 7 })
    // SIGKILL gives the process no chance to finish its work or close the database.
    await server.stop('SIGKILL')
    // The only errors are those of the lost connection, before a reply or in the middle of one.
    for (const error of await Promise.all(errors)) expect((error as Error).name).toMatch(/^(TypeError|SyntaxError)$/)
    await server.start()
  }

  openDatabase(server.dataFolder)
  enterBook(accountBookId)
  expect(confirmed.size).toBeGreaterThan(crashes)
  // A reply can be lost after its work was done, so a bill noted as saved may be audited by now.
  // One noted as audited must still be so.
  const lost = [...confirmed].filter(([id, status]) => ![status, billStatus.audited].includes(bills.get(id)!.status))
  expect(lost).toEqual([])

  const status = [billStatus.audited]
  // The audited bills in the database are the measure here, not the map, which lacks those whose
  // reply was lost. 24 of them must have 24 × 20 = 480 movements; a bill posted in part would make
  // the counts or sums differ.
  const audited = bills.find<TradeBill>({ kinds: [receipt], status, partner: supplier })
  const total = sumUnits(audited, ({ due }) => toUnits(due))
  const pieces = audited.flatMap(({ lines }) => lines).reduce((sum, { number }) => sum + toUnits(number), 0)
  const movements = sql('SELECT count(*) AS moves, sum(number) AS pieces FROM movement WHERE goods = ?').get(nail)
  expect(balance('payable', supplier)).toBe(total)
  expect(quantityInStock(nail, '1')).toBe(pieces)
  expect(movements).toMatchObject({ moves: audited.length * lines.length, pieces })
}, 60_000)

test('a first start on a taken port or with a password that nobody could enter makes no sample business, so that the next one still prints its password. Its files are for its user only', async ({
  onTestFinished,
}) => {
  const folder = await mkdtemp(join(tmpdir(), 'stockbook-'))
  const other = createServer().listen(0, '127.0.0.1')
  await once(other, 'listening')
  onTestFinished(() => {
    other.close()
    return rm(folder, { recursive: true })
  })
  /** Starts a server, and returns what it prints until it ends or can be used. */
  async function output(port: number, samplePassword = ''): Promise<string> {
    const env = { ...process.env, PORT: String(port), DATA_FOLDER: folder, SAMPLE_PASSWORD: samplePassword }
    const server = spawn(process.execPath, ['dist/server/main.js'], { env })
    let printed = ''
    for (const stream of [server.stdout, server.stderr]) stream.on('data', (text) => (printed += text))
    await vi.waitUntil(() => server.exitCode !== null || /Sign in/.test(printed), { timeout: 60_000 })
    // Waits for the exit, so that the next start does not meet a process that still uses the
    // folder.
    if (server.exitCode === null && server.kill()) await once(server, 'exit')
    return printed
  }
  expect(await output((other.address() as AddressInfo).port)).toMatch('is taken')
  for (const refused of ['short', 'a'.repeat(17), ' '.repeat(6)])
    expect(await output(0, refused)).toMatch('SAMPLE_PASSWORD needs 6 to 16 characters')
  expect(await output(0)).toMatch(/Sign in with \d+ and the password \S+/)
  // Only the first start needs it.
  expect(await output(0, 'short')).toMatch('Sign in as before')

  const files = readdirSync(folder, { recursive: true }) as string[]
  expect(files).toContain('stockbook.db')
  // 0o077 selects the rights of the group and of others: 0o600 gives 0 and passes, 0o644 gives
  // 0o044 and is listed.
  expect(files.filter((file) => statSync(join(folder, file)).mode & 0o077)).toEqual([])
}, 120_000)

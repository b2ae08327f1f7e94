import { expect, test } from 'vitest'
import { Server, samplePassword } from '../e2e/server'
import { billStatus } from '../src/common/bill/types'
import { toWire } from '../src/common/bill/wire'
import { bills } from './bills/store'
import { openDatabase, sql } from './database'
import { toUnits } from './ledger/figures'
import { balance } from './ledger/postings'
import { inStock } from './ledger/stock'
import { ownerPhone } from './sample'
import { bill, line } from './testing'

const receipt = 2
const crashes = 3
const writers = 4
const writingTime = 250

const paths = { bills: '/hmxBuyOrder/hmxBuyOrder', goods: '/hmxGoods/hmxGoods', partners: '/hmxCompany/hmxCompany' }

test('a server killed in the middle of its work has lost no confirmed bill and booked none by halves', async ({
  onTestFinished,
}) => {
  const server = await Server.create()
  onTestFinished(() => server.remove())

  const headers: Record<string, string> = { 'Content-Type': 'application/json' }
  async function call<T = string>(method: string, path: string, body?: unknown): Promise<T> {
    const reply = await fetch(`${server.address}/api${path}`, { method, headers, body: JSON.stringify(body) })
    const { success, message, result } = (await reply.json()) as { success: boolean; message: string; result: T }
    expect(success, message).toBe(true)
    return result
  }

  const owner = { username: ownerPhone, password: samplePassword }
  const { token, accountBookId } = await call<Record<string, string>>('POST', '/sys/login', owner)
  Object.assign(headers, { 'X-Access-Token': token, 'AccountBook-Id': accountBookId })
  const maker = await call('POST', `${paths.partners}/add`, { companyName: '厂家' })
  const nail = await call('POST', `${paths.goods}/appAdd`, {
    goodsName: '钉子',
    goodsManyNorms: [{ unit: '盒', scale: 1 }],
  })

  const lines = Array.from({ length: 20 }, (_, index) => line(nail, index + 1, 0.1, { side: 'in' }))
  const sent = toWire(receipt, bill(maker, lines), { accountBookId })
  const confirmed = new Map<string, number>()
  async function write(): Promise<never> {
    for (;;) {
      const { buyOrderPage } = await call<{ buyOrderPage: { id: string } }>('POST', `${paths.bills}/add`, sent)
      confirmed.set(buyOrderPage.id, billStatus.saved)
      await call('GET', `${paths.bills}/changeStatus?id=${buyOrderPage.id}&code=${billStatus.audited}`)
      confirmed.set(buyOrderPage.id, billStatus.audited)
    }
  }

  for (let crash = 0; crash < crashes; crash++) {
    const ends = Array.from({ length: writers }, () => write().catch((error: unknown) => error))
    await new Promise((resolve) => setTimeout(resolve, writingTime))
    await server.stop('SIGKILL')
    // Nothing but the lost connection has ended them.
    for (const end of await Promise.all(ends)) expect(end).toBeInstanceOf(TypeError)
    await server.start()
  }

  openDatabase(server.dataFolder)
  expect(confirmed.size).toBeGreaterThan(crashes)
  const lost = [...confirmed].filter(([id, status]) => ![status, billStatus.audited].includes(bills.get(id)!.status))
  expect(lost).toEqual([])

  const audited = bills.find({
    hmxAccountBookId: accountBookId,
    kinds: [receipt],
    status: [billStatus.audited],
    partner: maker,
  })
  const total = audited.reduce((sum, { due }) => sum + toUnits(due), 0)
  const pieces = audited.flatMap(({ lines }) => lines).reduce((sum, { number }) => sum + toUnits(number), 0)
  const moved = sql('SELECT count(*) AS moves, sum(number) AS pieces FROM movement WHERE goods = ?').get(nail)
  expect(balance(accountBookId, 'payable', maker)).toBe(total)
  expect(inStock(nail, 'A')).toBe(pieces)
  expect(moved).toMatchObject({ moves: audited.length * lines.length, pieces })
}, 20_000)

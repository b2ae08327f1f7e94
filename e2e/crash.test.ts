/*
 * Audits saved bills on a real server process while that process is killed again and again, then
 * opens the server's data folder from the test and compares what it holds with the replies that
 * came back. The bills are prepared in the folder while the server is being created, and wait in
 * one queue that parallel auditors share. A bill leaves the queue when it is sent, and ends among
 * the confirmed or the refused ones, or returns to the queue if no reply could be read. The
 * database is opened here only after the last kill, when the server no longer writes to it.
 */
import { billKinds } from '@rules/bill/kinds'
import { billStatus } from '@rules/bill/types'
import { expect, test, vi } from 'vitest'
import { startSession } from '../server/access/users'
import { familyOf } from '../server/bills/bill/family'
import type { RandomChoices } from '../server/bills/testing/randomFamily'
import { bills } from '../server/bills/bill/store'
import {
  createRandomChoices,
  compareWithBills,
  consent,
  randomFamilies,
  unlessRefused,
} from '../server/bills/testing/randomBills'
import { enterBook, openDatabase } from '../server/core/database'
import { findLedgerFaults } from '../server/ledger/consistency'
import { bill, createBusiness } from '../server/testing'
import { Server } from './server'

const kinds = [...randomFamilies.keys()]
const receipt = 2
const rounds = 12
const crashes = 8
const auditors = 4

interface SavedBill {
  id: string
  kind: number
}

/** Buys goods with serial numbers. Random bills leave too few of them in stock for the bills that adjust them. */
function buyNumberedGoods(business: ReturnType<typeof createBusiness>, chance: RandomChoices): void {
  // Only lines that came with serial numbers are kept. Their lists are replaced by one number made
  // from the place after the filter, N0, N1, N2 and so on, so no two lines of this receipt share a
  // number.
  const lines = Array.from({ length: 1000 }, () => chance.line('in', chance.warehouse()))
    .filter(({ serialNumberList }) => serialNumberList.length)
    .map((line, index) => ({ ...line, serialNumberList: [{ hmxSerialNumber1: `N${index}` }] }))
  business.command(business.save(receipt, bill(chance.partner(), lines), consent).id, billStatus.audited, consent)
}

/** Creates a business with saved bills of every kind, and with audited ones that those can call in or settle. */
function prepare(folder: string) {
  const business = createBusiness({ folder })
  business.setParameter('allow_negative_inventory', '1')
  const chance = createRandomChoices(business, 5)
  function saveRandomBill(kind: number): SavedBill[] {
    const made = randomFamilies.get(kind)!.make(kind, chance)
    // The generator may give nothing for a kind; the checks on made and id then lead to an empty
    // array, which flatMap drops. The bills that are made all get the same date.
    const dated = made && { ...made, isSupplement: true, date: '2026-05-15' }
    const id = dated && unlessRefused(() => business.save(kind, dated as never, consent).id)
    return id ? [{ id, kind }] : []
  }
  const saveOneOfEachKind = () => kinds.flatMap(saveRandomBill)
  // Each round saves its bills of all kinds before it audits them. A refused audit does not stop
  // the round.
  for (let round = 0; round < rounds; round++)
    saveOneOfEachKind().forEach(({ id }) => unlessRefused(() => business.command(id, billStatus.audited, consent)))
  buyNumberedGoods(business, chance)
  // These are saved but not audited, at most twelve of a kind, since a refused save leaves none.
  const waiting = Array.from({ length: rounds }, saveOneOfEachKind).flat()
  const headers = { 'X-Access-Token': startSession(business.call.user.id), 'AccountBook-Id': business.id }
  openDatabase()
  return { bookId: business.id, waiting, headers }
}

/** The request that audits a bill. Its name depends on the family. A stock count needs a pre-audit first. */
function auditOf({ id, kind }: SavedBill): string {
  const offered = familyOf(kind).actions(kind)
  // The first name in this list that the family offers wins, so preAudit has to stand before
  // audit.
  const action = ['preAudit', 'audit', 'verify', 'changeStatus'].find((name) => `GET ${name}` in offered)
  const query = Object.entries({ id, code: billStatus.audited, status: billStatus.audited, ...consent })
  return `/api${billKinds[kind].path}/${action}?${query.map((pair) => pair.join('=')).join('&')}`
}

test('a server that is killed during audits loses none that it has confirmed, and posts none in part', async (context) => {
  // Set by the callback below, which has to run before create resolves, as the bills are read from
  // it right after.
  let prepared!: ReturnType<typeof prepare>
  const server = await Server.create((folder) => (prepared = prepare(folder)))
  context.onTestFinished(() => server.remove())
  const { bookId, waiting, headers } = prepared

  const confirmed: SavedBill[] = []
  const refused: SavedBill[] = []
  async function audit(): Promise<void> {
    // shift takes the bill out at once, without an await in between, so two auditors cannot get
    // the same one.
    for (let next = waiting.shift(); next; next = waiting.shift()) {
      const bill = next
      // The request id is the id of the bill, so the second attempt after a crash carries the same
      // one as the first.
      const send = () => fetch(server.address + auditOf(bill), { headers: { ...headers, 'X-Request-Id': bill.id } })
      const reply = await send()
        .then((response) => response.json())
        .catch((error) => {
          // The phone sends it again after the crash.
          waiting.push(bill)
          // Ends this auditor. During the crashes allSettled absorbs the error; in the final audit
          // it fails the test.
          throw error
        })
      const answered = reply.success ? confirmed : refused
      answered.push(bill)
    }
  }

  // Two shares more than there are crashes, so that bills remain for the last audit. With 205
  // bills a share is floor(205 / 10) = 20, and the first kill comes when 185 or fewer are left in
  // the queue.
  const betweenCrashes = Math.floor(waiting.length / (crashes + 2))
  for (let crash = 0; crash < crashes; crash++) {
    const left = Math.max(0, waiting.length - betweenCrashes)
    const ends = Promise.allSettled(Array.from({ length: auditors }, audit))
    // The queue shrinks when bills are sent, not when they are answered, so requests can still be
    // open at the kill that follows.
    await vi.waitUntil(() => waiting.length <= left, { timeout: 30_000, interval: 1 })
    await server.stop('SIGKILL')
    // The auditors must have ended before the restart. Otherwise they could go on with the new
    // process, and lost bills might not be back in the queue when the next limit is computed.
    await ends
    await server.start()
  }
  await audit()
  await server.stop('SIGKILL')

  openDatabase(server.dataFolder)
  enterBook(bookId)
  // Guards against an empty success: at least one bill of each family must have been confirmed.
  const reached = new Set(confirmed.map(({ kind }) => familyOf(kind)))
  expect(kinds.filter((kind) => !reached.has(familyOf(kind)))).toEqual([])
  // Any status but saved passes, because a stock count is only pre-audited here.
  expect(confirmed.filter(({ id }) => bills.get(id)!.status === billStatus.saved)).toEqual([])
  expect(refused.filter(({ id }) => bills.get(id)!.status === billStatus.audited)).toEqual([])
  expect(findLedgerFaults()).toEqual([])
  compareWithBills()
})

import { getAction } from '@/common/http/interface'
import { showText } from '@/common/utils/toast'
import { confirms, withLoading } from '@/platform/dialogs'
import { usePage } from '@/platform/page'
import type { Params } from '@/platform/stack'
import { useWaiting } from '@/platform/waiting'
import type { BillKind } from '@rules/bill/kinds'
import type { Bill, BillLine, WithGoods } from '@rules/bill/types'
import type { BillEditor } from './editor'
import { mayView } from './open'
import type { Wire } from './wire'

/** Calling in (调单): copies the lines of another bill into the bill on the page. */

type Line = Pick<BillLine, 'callDocumentId' | 'callDocumentType' | 'goodsName' | 'calledIn'>
type CallingBill = Bill & WithGoods<Line>

/** What is taken over from another bill. */
interface CalledBill<B extends CallingBill> {
  /** The number of that bill, which is added to the remark. */
  orderNumber?: string
  head: Partial<B>
  lines: B['lines']
}

/** A kind of bill from which lines can be called in. */
export interface Source<B extends CallingBill> {
  kind: BillKind
  /** The text in the menu, if it is not 调用 with the name of the kind. */
  text?: string
  /** The page on which the user chooses the source bill. */
  picker: [page: string, params: Params]
  /** The action that reads the source bill, if the picker returns only its id. */
  read?: string
  /** Selects what is copied into the bill on the page. */
  bring(source: Wire, bill: B): CalledBill<B>
  /** Replaces the prices of the lines, if those of the source bill mean nothing to the bill on the page. */
  reprice?(called: CalledBill<B>, bill: B): Promise<unknown>
}

async function read({ kind, read }: Pick<Source<CallingBill>, 'kind' | 'read'>, id: string): Promise<Wire | undefined> {
  const { success, message, result } = await getAction<Wire | null>(`${kind.path}/${read}`, { id }, 'reading')
  if (success && result) return result
  showText(success ? `该${kind.name}不存在` : message)
}

/** The first three names. */
function listed(names: string[]): string {
  const different = [...new Set(names)]
  return different.slice(0, 3).join('、') + (different.length > 3 ? '等' : '')
}

/** Names the called-in goods that would come twice, and the bills that already have them. Empty if there are none. */
export function repeatedIn(bill: Pick<CallingBill, 'orderNumber' | 'lines'>, type: number, called: Line[]) {
  const present = new Set(bill.lines.map(({ callDocumentId }) => callDocumentId))
  const repeated = called.flatMap(({ goodsName, callDocumentId, calledIn }) => {
    const number = present.has(callDocumentId) ? '本单' : calledIn?.[type]
    return number && number !== bill.orderNumber ? { goodsName, number } : []
  })
  const [names, numbers] = [repeated.map(({ goodsName }) => goodsName), repeated.map(({ number }) => number)].map(
    listed,
  )
  return names && `${names}已在${numbers}中，会重复。`
}

/** Adds the lines of other bills to a bill, whose remark then names these. Returns the added lines. */
function addCalled<B extends CallingBill>(bill: B, { name, type }: BillKind, called: CalledBill<B>[]): B['lines'] {
  const callType = String(type)
  const before = bill.lines.length
  for (const { orderNumber, head, lines } of called) {
    Object.assign(bill, head, { callType })
    if (orderNumber) bill.remark = `调${name}${orderNumber};${bill.remark}`
    const source = { callDocumentId_dictText: orderNumber, callDocumentType: callType, calledIn: undefined }
    bill.lines.push(...lines.map((line) => ({ ...line, ...source })))
  }
  return bill.lines.slice(before)
}

/** `onAdded` is called with the added lines. */
export function useCallIn<B extends CallingBill>(
  editor: BillEditor<B>,
  sources: Source<B>[],
  onAdded: (lines: B['lines']) => void = () => undefined,
) {
  const { bill, locked } = editor
  const page = usePage()
  const unlessGivenUp = useWaiting()
  const refuse = () => showText('当前状态不支持调单操作！')
  /** The source whose picker was opened last. */
  let [chosenSource] = sources

  /** Adds the lines. Returns false if none were added, for example because the user has declined. */
  async function take(kind: BillKind, bills: CalledBill<B>[]): Promise<boolean> {
    const current = bill.value
    const filled = bills.filter(({ lines }) => lines.length)
    // The user may have left while the source was being read.
    if (!page.isOpen()) return false
    if (locked.value) return (refuse(), false)
    if (!filled.length) return (showText(`该${kind.name}没有可调用的明细`), false)
    const called = filled.flatMap(({ lines }) => lines)
    const repeated = repeatedIn(current, editor.definition.kind.type!, called)
    if (repeated && !(await confirms({ content: `${repeated}是否继续？`, confirmText: '继续调入' }))) return false
    if (locked.value || bill.value !== current) return (refuse(), false)
    onAdded(addCalled(current, kind, filled))
    return true
  }

  /** Handles the answer of a picker: the source bills themselves, or the id of one that must be read. */
  async function transferBill(answer: Wire[] | { billId: string; billName: string }) {
    async function bring(source: Source<B>, wires: Wire[]) {
      const called = wires.map((wire) => source.bring(wire, bill.value))
      if (source.reprice) await withLoading(Promise.all(called.map((one) => source.reprice!(one, bill.value))))
      return take(source.kind, called)
    }
    if (Array.isArray(answer)) return answer.length ? bring(chosenSource, answer) : showText('没有选择单据')
    const source = sources.find(({ kind }) => kind.name === answer.billName)
    if (!source) return showText(`${editor.definition.kind.name}不能调用${answer.billName}`)
    const { draft } = bill.value
    // Who stops waiting for a bill may call in another one instead.
    const found = await unlessGivenUp(read(source, answer.billId))
    if (found && bill.value.draft === draft) bring(source, [found])
  }
  if (sources.length) page.on('transferBill', transferBill)

  return {
    transferOptions: sources.map(({ kind, text = `调用${kind.name}` }, index) => ({
      id: String(index),
      text,
      disable: !mayView(kind),
    })),
    read,
    take,
    transferBillChange({ id }: { id: string }) {
      if (locked.value) return refuse()
      chosenSource = sources[Number(id)]
      page.open(...chosenSource.picker)
    },
  }
}

export type CallIn = Pick<ReturnType<typeof useCallIn>, 'transferOptions' | 'transferBillChange'>

import { postAction } from '@/common/http/interface'
import { latestOnly } from '@/common/http/latest'
import { useRetry } from '@/common/http/retry'
import { afterChangesAbove } from '@/common/utils/billChanges'
import { accSubMoreParam } from '@/common/utils/numbers'
import { showText } from '@/common/utils/toast'
import type { BillEditor } from '@/features/bill/editor'
import { openByNumber } from '@/features/bill/open'
import { useSum } from '@/features/bill/sum'
import { records } from '@/features/bill/wire'
import { passesUnless } from '@/features/money/moneyBill'
import { overwriting } from '@/features/money/overwriting'
import { usePage } from '@/platform/page'
import { isPrepayment, amountToSettle } from '@rules/bill/settlement'
import { computed, ref } from 'vue'
import { allocate } from './allocation'
import type { OpenBill, SettlementBill, SettlementDefinition } from './definition'
import { readOpenBill } from './wire'

/** The open bills of the partner or carrier of a settlement: reads them, and allocates money to them. */

/** The open bill with what the user has entered for it before its figures were read again. */
function withEntered(line: OpenBill, former: OpenBill[]): OpenBill {
  const { documentOrderId, orderType } = line
  const same = former.find((one) => one.documentOrderId === documentOrderId && one.orderType === orderType)
  return same ? { ...line, thisPrice: same.thisPrice, check: same.check } : line
}

/** Reads the open bills into the lines of the settlement. */
function useOpenBillsReader(definition: SettlementDefinition, { bill, locked }: BillEditor<SettlementBill>) {
  const { kind, openBills } = definition
  const newest = latestOnly()
  /** The number of the line that the user has tapped. */
  const activeOrder = ref<string>()
  /** Whether the open bills are still unknown, because no list of them has come. */
  const unread = ref(false)
  async function read(keepsEntered = false) {
    const settlement = bill.value
    const [action, params] = openBills.request(settlement) ?? []
    unread.value = Boolean(action)
    const reply = action && (await newest(postAction(`${kind.path}/${action}`, params, 'reading')))
    // Meanwhile the page may show another settlement, or the user may have changed this one to a prepayment.
    if (!reply || settlement !== bill.value || locked.value || isPrepayment(settlement)) return
    if (reply.code !== 200) return showText(openBills.refusal?.(reply.message) ?? reply.message)
    const former = keepsEntered ? settlement.lines : []
    settlement.lines = records(reply.result).map((row) => withEntered(readOpenBill(definition, row), former))
    unread.value = false
  }

  const withRetry = useRetry()
  const readAgain = async () => void (!bill.value.id && bill.value.lines.length && (await read(true)))
  // The user can open a bill of the list and correct it. Its old amount would be settled.
  afterChangesAbove(usePage(), () => void withRetry(readAgain))

  function getSettlementOrders() {
    if (!openBills.keepsActiveLine) activeOrder.value = undefined
    return read()
  }

  /** Lists the open bills of another partner, carrier or handler. Those of the former one must not stay, even if this fails. */
  function listAnew() {
    bill.value.lines = []
    return getSettlementOrders()
  }

  return { activeOrder, unread, getSettlementOrders, listAnew }
}

export const notLoaded = '未结清的单据没有加载出来，请点“刷新明细”'

export function useOpenBills(definition: SettlementDefinition, editor: BillEditor<SettlementBill>) {
  const { bill, locked } = editor
  const { kind, words } = definition
  const reader = useOpenBillsReader(definition, editor)
  const { activeOrder, unread, getSettlementOrders } = reader
  const activeBtn = ref<'auto' | 'refresh' | 'look'>('look')
  const thisPrice = useSum(
    () => bill.value.lines,
    (line) => (line.check ? line.thisPrice : 0),
  )

  const { mayOverwrite, noteAllocation } = overwriting(bill, ({ lines }) => lines.map((line) => line.thisPrice))

  function mayUse(tool: 'auto' | 'refresh', name: string): boolean {
    if (!locked.value) activeBtn.value = tool
    return passesUnless(locked.value ? `当前状态不允许${name}!` : !bill.value.hmxCompanyId && words.chooseParty)
  }

  async function onAutomaticAllocation() {
    if (!mayUse('auto', '自动分配')) return
    if (!bill.value.lines.length) return showText(unread.value ? notLoaded : words.nothingOpen)
    if (!(await mayOverwrite(words.mayAllocate))) return
    const { lines } = bill.value
    const rests = lines.map(({ surplusPrice }) => surplusPrice)
    allocate(amountToSettle(kind.type, bill.value), rests).forEach((amount, index) => writeOff(lines[index], amount))
    noteAllocation()
    showText(words.allocated)
  }

  async function onRefreshSub() {
    if (mayUse('refresh', '刷新明细') && (await mayOverwrite(words.mayRefresh))) await getSettlementOrders()
  }

  function onViewReceivables() {
    activeBtn.value = 'look'
    const line = bill.value.lines.find(({ settlementOrderNumber }) => settlementOrderNumber === activeOrder.value)
    if (line) openByNumber(definition.openBills.viewed, line.settlementOrderNumber, line.documentOrderId)
    else showText('请选择要查看的单据')
  }

  return {
    ...reader,
    activeBtn,
    thisPrice,
    balance: computed(() => accSubMoreParam([amountToSettle(kind.type, bill.value), thisPrice.value])),
    onAutomaticAllocation,
    onRefreshSub,
    onViewReceivables,
    selectSettlement: (line: OpenBill) => void (locked.value || (line.check = !line.check)),
    priceInputChange: writeOff,
  }
}

function writeOff(line: OpenBill, amount: number): void {
  line.thisPrice = amount
  line.check = amount !== 0
}

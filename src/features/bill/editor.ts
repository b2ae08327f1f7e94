import { getAction, SignedOut } from '@/common/http/interface'
import { loadPartners } from '@/features/record/partners'
import { getTodayDate } from '@/common/utils/dateFormatter'
import { getUserInfoId, getUserInfoName, supplementPermissions, timeDisabled } from '@/common/utils/session'
import { showText } from '@/common/utils/toast'
import { handlePermissions, seesCosts } from '@/common/utils/util'
import { defaultWarehouse, useWarehouses } from '@/common/utils/warehouses'
import { showModal } from '@/platform/dialogs'
import { randomName } from '@/platform/names'
import { usePage } from '@/platform/page'
import { computed, inject, provide, ref, shallowRef, watch, type InjectionKey } from 'vue'
import { billAmounts } from '@rules/bill/amounts'
import { useBillCommands } from './commands'
import type { BillDefinition } from './definition'
import { changeLine } from './lines'
import { changeMoreOperation, type MoreItem } from './more'
import { copyOf, newBill } from './newBill'
import { useBillOptions } from './options'
import { tradeWires } from '@rules/bill/trade'
import type { TradeBill, ExtensionField } from '@rules/bill/types'
import { fromWire } from '@rules/bill/wire'

/** The bill on a page. The blocks of the page read it and change it; they find the editor by `useBill`. */

const key: InjectionKey<BillEditor> = Symbol('bill')
export const useBill = () => inject(key)!
export type BillEditor = ReturnType<typeof useBillEditor>

/** What the server tells about lines and fields takes no part when a bill is compared with its stored self. */
const toldByServer = new Set([
  'useNumber',
  'goodsManyNorms',
  'formulaList',
  'formula',
  'outerGoodsName',
  'outerGoodsNumber',
  'outerGoodsSpecs',
  'outerGoodsUnit',
])

const written = (bill: TradeBill) =>
  JSON.stringify(bill, (field, value) => {
    if (toldByServer.has(field)) return undefined
    if (field !== 'extendFields') return value
    return (value as ExtensionField[]).map(({ fieldName, fieldType, fieldValue }) => [fieldName, fieldType, fieldValue])
  })

export function useBillEditor(definition: BillDefinition) {
  const { kind } = definition
  const page = usePage<{ id?: string }>()
  const may = computed(() => handlePermissions(kind.menu))
  /** The prices of purchases are what the goods cost the business. */
  const pricesHidden = computed(() => kind.trade === 'buys' && !seesCosts())

  const bill = ref(newBill())
  const amounts = computed(() => billAmounts(bill.value))
  const { ckOptions: storehouses, getWarehouseDataForBill, hasCompany, hasInOutCompany: usable } = useWarehouses(bill)
  const options = useBillOptions()

  let stored = ''
  const settle = () => void (stored = written(bill.value))
  const changed = () => written(bill.value) !== stored

  /** The settings of the fields may have changed; what the user has entered stays. */
  async function loadExtensionFields() {
    const shown = bill.value
    const { code, result } = await getAction<ExtensionField[] | null>('/hmxOrderExtendField/hmxOrderExtendField/list', {
      orderType: kind.group,
    })
    if (code !== 200 || shown !== bill.value) return
    const untouched = !changed()
    const entered = new Map(shown.extendFields.map(({ fieldName, fieldValue }) => [fieldName, fieldValue]))
    shown.extendFields = (result ?? []).map((field) => ({
      ...field,
      fieldValue: entered.get(field.fieldName) ?? field.fieldValue ?? '',
    }))
    if (untouched) settle()
  }

  function show(next: TradeBill) {
    bill.value = next
    settle()
    if (!next.extendFields.length) loadExtensionFields()
  }
  /** The work on the bill has the phone's own name, which outlives its saving. */
  function load(record: unknown, draft = randomName()) {
    show({ ...fromWire(kind.type, record as Record<string, unknown>), draft })
  }
  // Somebody else may have added the partner since this phone has read them.
  watch(
    () => bill.value.hmxCompanyId,
    () => void (hasCompany.value || loadPartners()),
  )

  function blank() {
    const hmxStorehouseId = defaultWarehouse(storehouses.value)?.id ?? ''
    return newBill({ hmxStorehouseId, sysUserId: getUserInfoId() ?? '', createName: getUserInfoName() })
  }

  /** What the user has entered and not saved would be lost. */
  const wouldLose = () => !commands.locked.value && changed()
  /** A page that holds more than this bill asks in its own way. */
  const guard = shallowRef<() => Promise<boolean>>()
  const mayLeave = async (title: string) =>
    guard.value ? guard.value() : !wouldLose() || (await showModal({ title, content: '是否继续？', showCancel: true }))

  function startAnew() {
    browsing = { direction: 0, pageNo: 0, total: 1 }
    show(blank())
  }
  const unsaved = '当前单据还未保存，'
  const onNewOrder = async () => (await mayLeave(unsaved)) && startAnew()
  page.onBack(() => {
    if (!wouldLose()) return false
    mayLeave(unsaved).then((leaves) => leaves && page.back())
    return true
  })

  const read = (id: string) => getAction(`${kind.path}/${tradeWires[kind.type].read}`, { id }, true)

  /** A bill that did not come is asked for again: an empty one in its place would be written twice. */
  async function getOrderDetailById(id: string): Promise<void> {
    const reply = await read(id).catch((error: Error) => {
      if (error instanceof SignedOut) throw error
      return { code: 0, message: error.message, result: null }
    })
    if (reply.code === 200) return load(reply.result)
    const question = { title: '单据没有加载出来', content: reply.message, confirmText: '重试', showCancel: true }
    if (await showModal(question)) return getOrderDetailById(id)
    page.back()
  }

  /** What the server refuses may have happened already, when its answer was lost. */
  async function showAsItIs() {
    const { id, status, revision, draft } = bill.value
    const { code, result } = await read(id)
    if (code !== 200 || bill.value.id !== id) return
    const now = fromWire(kind.type, result as Record<string, unknown>)
    if (now.status !== status || (now.revision !== revision && !changed())) load(result, draft)
  }

  /** A walk through all bills of the kind begins at the end that its first step looks for. */
  let browsing = { direction: 0, pageNo: 0, total: 1 }
  async function switchoverBill(step: 1 | 2) {
    if (!(await mayLeave('当前单据还未保存'))) return
    const direction = browsing.direction || step
    const onwards = step === direction
    const atEnd = step === 1 ? '已经是第一条了' : '已经是最后一条了'
    if (!browsing.total || browsing.pageNo === (onwards ? browsing.total : 1)) return showText(atEnd)
    const pageNo = browsing.pageNo + (onwards ? 1 : -1)
    const { code, message, result } = await getAction<{ records: unknown[]; total: number }>(
      `${kind.path}/preOrNextOrder`,
      { type: String(kind.type), orderFlag: direction, pageSize: 1, pageNo },
      true,
    )
    if (code !== 200) return showText(message)
    browsing = { direction, pageNo, total: result.total || 1 }
    if (result.records.length) load(result.records[0])
    else showText(atEnd)
  }

  const messages = shallowRef<{ code: number; message: string }>()
  const commands = useBillCommands(definition, {
    bill,
    may,
    usable,
    pricesHidden,
    changed,
    load,
    showAsItIs,
    settle,
    startAnew,
    showMessages: (code, message) => void (messages.value = { code, message }),
  })
  const { locked } = commands

  function setStorehouse(id: string) {
    bill.value.hmxStorehouseId = id
    bill.value.lines.filter((line) => !line.hmxStorehouseId).forEach((line) => (line.hmxStorehouseId = id))
  }

  async function choosePartner() {
    if (locked.value) return
    const event = `selectCompany-${kind.abbr}`
    const answer = await page.ask<[{ companyId: string; companyName: string }]>(
      '/pages/wanglai_company/wanglai_company',
      { isSelect: 'true', from: event },
      event,
    )
    if (answer) Object.assign(bill.value, { hmxCompanyId: answer[0].companyId, hmxCompanyName: answer[0].companyName })
  }

  /** Only a bill that is written afterwards has a date of its own. */
  function supplementChange() {
    if (locked.value || !supplementPermissions(bill.value)) return
    const isSupplement = !bill.value.isSupplement
    Object.assign(bill.value, { isSupplement, ...(!isSupplement && { date: getTodayDate() }) })
  }

  /** The discount of the bill is that of every line. */
  function setDiscount(typed: number) {
    const discountRate = typed > 0 && typed <= 100 ? typed : 100
    bill.value.discountRate = discountRate
    bill.value.lines.forEach((line) => changeLine(line, { discountRate }))
  }

  const more = computed(() => changeMoreOperation(kind.more!, bill.value.status, kind.menu, usable.value))
  const sure = (content: string, title = '操作确认') => showModal({ title, content, showCancel: true })
  const actions: Record<number, () => unknown> = {
    1: async () => (await sure('确定要作废当前单据吗？')) && commands.updateOrder(10),
    2: async () => (await sure('确定要反审当前的单据吗？')) && commands.updateOrder(15),
    3: async () =>
      (await sure('注：对应的应付款记录将会被自动红冲', '确定要红冲当前单据吗？')) && commands.updateOrder(20),
    6: async () => {
      if (!(await sure('确定要复制当前单据吗？'))) return
      bill.value = { ...copyOf(bill.value), createName: getUserInfoName() }
      showText('单据复制成功')
    },
    7: () => page.open('/pages/purchaseBills/public/billOperationList', { billId: bill.value.id }),
    8: () => page.open('/pages/purchaseBills/public/billContrast', { from: definition.bid, billId: bill.value.id }),
    10: () => switchoverBill(1),
    11: () => switchoverBill(2),
    12: () => page.open(definition.preview, { params: bill.value }),
    13: () => page.open('/pages/documentExtension/docExtAttr', { orderType: kind.group }),
  }
  const normalActionChange = ({ id }: Pick<MoreItem, 'id'>) => actions[id]?.()

  page.on('refreshExtendData', () => void loadExtensionFields())

  startAnew()
  getWarehouseDataForBill('hmxStorehouseId').then(() => {
    setStorehouse(bill.value.hmxStorehouseId)
    // A default that came late is no change of the user's.
    if (commands.isNew.value && written({ ...bill.value, hmxStorehouseId: '' }) === stored) settle()
  })
  if (page.params.id) getOrderDetailById(page.params.id)

  const editor = {
    definition,
    bill,
    amounts,
    may,
    pricesHidden,
    storehouses,
    usable,
    ...options,
    ...commands,
    guard,
    show,
    blank,
    getOrderDetailById,
    messages,
    more,
    dateFixed: computed(() => timeDisabled(bill.value)),
    nameOfStorehouse: (id: string) => storehouses.value.find((option) => option.id === id)?.text ?? '',
    onNewOrder,
    setStorehouse,
    choosePartner,
    supplementChange,
    setDiscount,
    normalActionChange,
  }
  provide(key, editor)
  return editor
}

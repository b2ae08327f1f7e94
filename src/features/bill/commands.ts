import { getAction, httpAction, postAction } from '@/common/http/interface'
import { getAccountBookId, sysConfig } from '@/common/utils/session'
import { getMessageByChangeOrderStatus } from '@rules/bill/status'
import { showText } from '@/common/utils/toast'
import { showModal } from '@/platform/dialogs'
import { usePage } from '@/platform/page'
import { delays } from '@/platform/timing'
import { computed, ref, type Ref } from 'vue'
import { firstRefusal, tradeChecks } from './checks'
import type { BillDefinition } from './definition'
import { accept, insist, shortStock, type Answer, type Refusals } from './insist'
import { tradeWires } from '@rules/bill/trade'
import { billStatus, type TradeBill, type BillLine } from '@rules/bill/types'
import { toWire } from '@rules/bill/wire'

/** Saving a bill, and what can be done with a saved one. */

interface Host {
  bill: Ref<TradeBill>
  may: Ref<{ XinZeng: boolean; XiuGai: boolean; ShenHe: boolean; LuRu: boolean }>
  /** Neither its partner nor its warehouse is out of use. */
  usable: Ref<boolean>
  pricesHidden: Ref<boolean>
  changed(): boolean
  load(record: unknown, draft?: string): void
  /** Reads the bill again where its status has changed. */
  showAsItIs(): Promise<void>
  /** The bill on the page is now as the server has it. */
  settle(): void
  startAnew(): void
  showMessages(code: number, message: string): void
}

const costs = '/hmxStorehouseGoods/hmxStorehouseGoods/getTheCostPriceOfTheProduct'
const commandNames: Record<number, string> = { 5: '审核', 10: '作废', 15: '反审', 20: '红冲' }

export function useBillCommands(definition: BillDefinition, host: Host) {
  const { kind, costChecked } = definition
  const { bill, may, usable } = host
  const page = usePage()
  const checks = tradeChecks(definition, () => !host.pricesHidden.value)

  const isNew = computed(() => bill.value.status === billStatus.fresh)
  const locked = computed(() => !isNew.value && bill.value.status !== billStatus.saved)
  const mayAudit = computed(() => bill.value.status === billStatus.saved && may.value.ShenHe)
  /** One thing at a time is done with the bill, however often the user taps. */
  let running: Promise<unknown> | undefined
  const alone =
    <Args extends unknown[]>(work: (...args: Args) => Promise<unknown>) =>
    async (...args: Args): Promise<void> => {
      if (running) return
      running = work(...args)
      try {
        await running
      } finally {
        running = undefined
      }
    }
  /** Whoever adds to the bill waits until the server has it as it was. */
  const whenSaved = async () => void (await running?.catch(() => undefined))

  /** What the user reads after a command has gone through. */
  const done = ref('')

  const commonRefusals: Refusals = {
    101: (message) => accept({ compulsoryCredit: true }, { title: message, content: '是否继续?' }),
    720: (message) => host.showMessages(720, message),
    721: (message) => host.showMessages(721, message),
  }
  const saveRefusals: Refusals = {
    ...commonRefusals,
    303: () => accept({ compulsory: true }, { title: '有商品销售单价低于成本价', content: '是否继续?' }),
    48: shortStock('是否继续保存?', '无法进行保存!'),
  }

  async function confirmSave() {
    if (locked.value || !usable.value || !(isNew.value || mayAudit.value)) return
    const { id, draft } = bill.value
    if (id && !may.value.XiuGai) return showText('没有修改权限！')
    if (!may.value.XinZeng) return showText('没有新增权限！')
    const refusal = firstRefusal(checks, bill.value)
    if (refusal) return showText(refusal, null, delays.noticeToast)

    const [method, action] = id ? [tradeWires[kind.type].edit, 'edit'] : (['POST', 'add'] as const)
    const reply = await insist((consent) => {
      const body = toWire(kind.type, bill.value, { accountBookId: getAccountBookId(), consent })
      return httpAction(method, `${kind.path}/${action}`, body, true)
    }, saveRefusals)
    if (!reply) return
    showText(id ? '修改成功！' : '新增成功！')
    host.load(reply.result, draft)
    goOnAfterSave()
  }

  function goOnAfterSave() {
    const { id } = bill.value
    const { verify_order_after_document_saved, open_new_order_after_document_saved } = sysConfig()
    if (verify_order_after_document_saved && may.value.ShenHe) {
      // By then the page may show another bill.
      page.later(delays.autoAudit, () => bill.value.id === id && alone(onToExamine)())
    } else if (open_new_order_after_document_saved && may.value.LuRu) host.startAnew()
  }

  async function onToExamine() {
    if (!mayAudit.value || !usable.value) return
    if (host.changed()) return showText('请先保存！')
    if (bill.value.execution === 2) return showText('当前业务单据已被终止，不能进行审核操作')
    const question = { title: '操作确认', content: '确定要审核当前单据吗？', showCancel: true }
    if (sysConfig().prompt_on_verify && !(await showModal(question))) return
    await updateOrder(billStatus.audited)
  }

  /** The user gives goods without a cost one, or lets them go without. */
  async function askCosts(lines: BillLine[], state: number): Promise<Answer> {
    if (!lines.length) return
    const list = lines.map((line) => ({ ...line, hmxAccountBookId: getAccountBookId() }))
    const answer = await page.ask<[unknown, number, boolean]>(
      '/pages/common/CostPriceInput',
      { list, state },
      'costPriceConfirm',
    )
    return answer && { allowZeroCost: answer[2] }
  }

  async function findCosts(code: number): Promise<Answer> {
    const goods = bill.value.lines.filter(({ goodsNatureId }) => goodsNatureId === '1')
    if (!goods.length || !costChecked.includes(code) || sysConfig().allow_zero_cost) return {}
    const places = goods.map(({ goodsId, hmxStorehouseId }) => ({
      hmxAccountBookId: getAccountBookId(),
      hmxGoodsId: goodsId,
      hmxStorehouseId,
    }))
    const { success, message, result } = await postAction<{ hmxGoodsId: string; cosrPrice: number | string }[]>(
      costs,
      places,
      true,
    )
    if (!success) return showText(message)
    // A hidden cost is a cost.
    const free = result
      .filter(({ cosrPrice }) => !cosrPrice || Number(cosrPrice) <= 0)
      .map(({ hmxGoodsId }) => hmxGoodsId)
    if (!free.length) return {}
    return askCosts(
      goods.filter(({ goodsId }) => free.includes(goodsId)),
      code,
    )
  }

  async function updateOrder(code: number) {
    await noting
    const { id, revision, lines } = bill.value
    const given = await findCosts(code)
    if (!given || bill.value.id !== id) return
    if (code === billStatus.audited && host.changed()) return showText('请先保存！')
    const name = commandNames[code]
    const short = shortStock(`是否继续${name}?`, `无法进行${name}!`)
    const refusals: Refusals = {
      ...commonRefusals,
      48: short,
      49: short,
      50: (message) => {
        const goodsId = message.split('，')[1]
        return askCosts(
          lines.filter((line) => line.goodsId === goodsId),
          code,
        )
      },
    }
    const flag = (value?: boolean) => (value ? '1' : '0')
    const reply = await insist(
      ({ negativeInventory, allowZeroCost, compulsoryCredit }) => {
        const consent = {
          negativeInventory: flag(negativeInventory),
          allowZeroCost: flag(allowZeroCost),
          compulsoryCredit: flag(compulsoryCredit),
        }
        return getAction(`${kind.path}/changeStatus`, { id, code, revision, ...consent }, true)
      },
      refusals,
      given,
    )
    if (bill.value.id !== id) return
    if (!reply) return host.showAsItIs()
    bill.value.status = code === 15 ? billStatus.saved : code
    host.settle()
    done.value = getMessageByChangeOrderStatus(code)
    const startsAnew = code === billStatus.audited && sysConfig().open_new_order_after_document_verify
    if (startsAnew && may.value.LuRu) host.startAnew()
  }

  /** The postscript of a locked bill is stored at once; other commands wait for it. */
  let noting: Promise<unknown> | undefined
  const updatePostScript = () => (noting = storePostScript().finally(() => (noting = undefined)))
  async function storePostScript() {
    if (!locked.value) return
    const { id: orderId, postscript } = bill.value
    const { code, message, result } = await getAction<number>(`${kind.path}/addPostScript`, { orderId, postscript })
    showText(code === 200 ? '附记修改成功！' : message)
    if (code !== 200 || bill.value.id !== orderId) return
    bill.value.revision = result
    host.settle()
  }

  return {
    isNew,
    locked,
    mayAudit,
    done,
    whenSaved,
    confirmSave: alone(confirmSave),
    onToExamine: alone(onToExamine),
    updateOrder: alone(updateOrder),
    updatePostScript,
  }
}

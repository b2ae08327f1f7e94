/*
 * Turns a `TradeDefinition` into a working editor and puts it within reach of the components
 * below. `billDefinitionOf` joins the definition with the request and reply format of its bill
 * type; `useTradeEditor` starts the common editor with the result, then attaches partner, goods,
 * refusals and rebate to it. These parts share the reactive `editor.bill`, from which, with the
 * totals of the goods lists, the amounts are computed. `useTradeEditor` has to run during the
 * setup of a component, because it provides its result there.
 */
import { showText } from '@/common/utils/toast'
import { useAccounts } from '@/features/bill/accounts'
import { useCallIn } from '@/features/bill/callIn'
import { chosen, firstChecks } from '@/features/bill/checks'
import type { BillDefinition } from '@/features/bill/definition'
import { useBillEditor, type BillEditor } from '@/features/bill/editor'
import type { BillPrintData } from '@/features/bill/printData'
import { usePartner } from '@/features/bill/partner'
import { commandsByCode, endingCommands } from '@/features/bill/statusCommands'
import { useGoods } from '@/features/lines/billGoods'
import { copyLine } from '@/features/lines/billLine'
import { usePartnerGoods } from '@/features/lines/partnerGoods'
import { billAmounts } from '@rules/bill/amounts'
import { blankTradeBill } from '@rules/bill/blank'
import { commandCodes } from '@rules/bill/numbers'
import { rebateOfLines } from '@rules/bill/rebates'
import { execution, type TradeBill } from '@rules/bill/types'
import { hiddenFigure } from '@rules/exact'
import { computed, inject, provide, watch } from 'vue'
import { hidesPrices } from './checks'
import { partnerOf, type TradeDefinition } from './definition'
import { tradePrintData } from './printData'
import { sourcesOf } from './sources'
import { readTrade, writeTrade } from './wire'
import { tradeFormats } from './formats'

/** The editor of purchase and sales bills: the common bill editor with partner, goods and payment. */

/** The status commands. If the bill moves goods, they always send the flags for negative stock and zero cost. */
function commandsOf({ costChecked }: TradeDefinition) {
  // Reversing an audit gets the zero-cost flag only if `costChecked` has an entry for that
  // command, whatever the value of the entry.
  if (!costChecked) return { ...commandsByCode(), ...endingCommands }
  return commandsByCode({
    flags: ['negativeInventory', 'allowZeroCost'],
    unauditFlags: commandCodes.unaudit in costChecked ? ['allowZeroCost'] : [],
  })
}

/**
 * `kind.type` must have an entry in `tradeFormats`; without one the destructuring below throws.
 */
export function billDefinitionOf(definition: TradeDefinition): BillDefinition<TradeBill> {
  const { kind, storehouses, lists } = definition
  const { read, edit, browseParams = {} } = tradeFormats[kind.type]
  const takesSerials = lists.some(({ serials }) => serials)
  // The split only sets the order of the checks: `hmxStorehouseId` is asked for before any other
  // warehouse, however the definition lists them.
  const receiving = storehouses.filter(({ field }) => field === 'hmxStorehouseId')
  const issuing = storehouses.filter(({ field }) => field !== 'hmxStorehouseId')
  return {
    kind,
    blank: blankTradeBill,
    // A copy starts as an unexecuted bill that was not called in, so both marks of the former bill
    // are reset.
    copy: ({ lines }) => ({
      lines: lines.map((line) => copyLine(line, takesSerials)),
      execution: execution.open,
      callType: undefined,
    }),
    read: (reply) => readTrade(kind.type, reply),
    write: (bill, consent) => writeTrade(kind.type, bill, consent),
    requests: { read, edit, browse: ['preOrNextOrder', browseParams], postscript: ['addPostScript', 'orderId'] },
    checks: [
      ...firstChecks,
      chosen('hmxCompanyId', partnerOf(kind)),
      ...[...receiving, ...issuing].map(({ field, title }) => chosen(field, title)),
      ...definition.checks,
    ],
    commands: commandsOf(definition),
  }
}

/** Deducts what belongs to the called-in goods of the rebates of their bills, until the user types another rebate. */
function useCalledRebate({ bill }: BillEditor<TradeBill>): void {
  // The getter builds a new object on each run, so the callback also runs when the share is
  // unchanged. The bill is compared as well, so that a bill that takes the place of another keeps
  // its own rebate.
  watch(
    () => ({ shown: bill.value, share: rebateOfLines(bill.value.lines) }),
    ({ shown, share }, before) => {
      // The rebate follows only while it still equals the previous share. With a share of 5 and a
      // rebate of 5, a new share of 8 makes the rebate 8; if the user had typed 6, it stays 6.
      if (shown === before.shown && shown.rebate === before.share) shown.rebate = share
    },
  )
}

const key = Symbol('trade')
/**
 * Works only in components below the one that called `useTradeEditor`. Elsewhere it returns
 * undefined, which the `!` hides from the type checker.
 */
export const useTrade = () => inject<ReturnType<typeof useTradeEditor>>(key)!

export function useTradeEditor(definition: TradeDefinition) {
  const { kind, storehouses, lists, costChecked, notOverridable = [] } = definition
  // `goods` is declared further down, so this function may be called only after `useGoods` has
  // returned.
  const printData = (bill: TradeBill): BillPrintData => tradePrintData(definition, bill, goods.storehouses.nameOf)
  const editor = useBillEditor({ ...billDefinitionOf(definition), printData })
  usePartner(editor)
  usePartnerGoods(editor)
  const defaulted = storehouses.length === 1 ? [storehouses[0].field] : []
  const goods = useGoods(editor, {
    lists,
    defaultStorehouses: defaulted,
    costChecked,
    pricesHidden: () => hidesPrices(kind),
  })
  editor.join({ refusals: () => Object.fromEntries(notOverridable.map((code) => [code, showText])) })
  useCalledRebate(editor)
  // One entry per list, with the total of the list, stands in for the single lines; `billAmounts`
  // gets only a side and a price from each.
  const amounts = computed(() => {
    const { rebate, paid, logistics } = editor.bill.value
    const lines = goods.lists.map(({ side, total }) => ({ side, allPrice: total.value }))
    return billAmounts({ lines, rebate, paid, logistics }, kind)
  })
  const trade = {
    definition,
    editor,
    goods,
    amounts,
    amount: goods.amountOf(definition.money.due, () => amounts.value.due),
    /** Hides rebates and payments together with the prices, because the cost could be worked out from them. */
    payment: (figure: number) => (goods.pricesHidden.value ? hiddenFigure : figure),
    accounts: useAccounts(),
    callIn: useCallIn(editor, sourcesOf(definition)),
  }
  provide(key, trade)
  return trade
}

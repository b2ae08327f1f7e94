/*
 * Turns a settlement definition into one for the common bill editor, then joins that editor with
 * the open bills and with the reactions to a changed type or party. They share the editor's `bill`
 * ref: a change is written there first, and the open items are read afterwards from what it then
 * holds. The result is provided to the components below, which take it with `useSettlement`.
 */
import { showText } from '@/common/utils/toast'
import { chosen, firstChecks } from '@/features/bill/checks'
import type { BillDefinition, Check, Command } from '@/features/bill/definition'
import { useBillEditor } from '@/features/bill/editor'
import { printedHead, type BillPrintData } from '@/features/bill/printData'
import { commandsByCode } from '@/features/bill/statusCommands'
import { record } from '@/features/bill/wire'
import type { SettlementBill as Printed } from '@/features/print/printedBill'
import { refusalCodes } from '@rules/bill/numbers'
import { isPrepayment, moneyOf, amountToSettle, refundFault, settlementTypes, writtenOff } from '@rules/bill/settlement'
import { inject, provide } from 'vue'
import { ticked, type SettlementBill, type SettlementDefinition } from './definition'
import { useOpenBills } from './openBills'
import { readSettlement, writeSettlement } from './wire'

/** The settlement editor: the common bill editor, plus money accounts and the open bills of a partner or carrier. */

/** Checks that the money covers exactly the amounts that are written off, and has the right direction. */
function balanced({ kind, words }: SettlementDefinition): Check<SettlementBill> {
  return (bill) => {
    const amount = amountToSettle(kind.type, bill)
    // A prepayment has no lines to compare with, so it only needs an amount above 0.
    if (isPrepayment(bill)) return amount <= 0 && '预付款金额不能为0！'
    const lines = ticked(bill)
    if (!lines.length) return words.nothingTicked
    // The comparison is exact: with 150 to settle, 150 written off passes and 140 gives
    // `unbalanced`. A refund fault is reported before that.
    return refundFault(bill) || (writtenOff(lines) !== amount && words.unbalanced)
  }
}

/**
 * Copies the common audit and reverse commands with the action names used for settlements;
 * `cancel` stays as it is.
 */
function commands() {
  const { audit, cancel, reverse } = commandsByCode()
  const withAction = (action: string, command: Command): Command => ({ ...command, request: () => [action] })
  return { audit: withAction('verify', audit), cancel, reverse: withAction('redRush', reverse) }
}

/**
 * Later spreads win, so the bill's own values replace stored head fields of the same name, and a
 * line's fields replace those in its `passthrough`. Unticked lines are not printed.
 */
function printDataOf({ kind, party }: SettlementDefinition, bill: SettlementBill): BillPrintData {
  const { id, date, hmxCompanyName, discountPrice, serviceCharge, accounts } = bill
  return {
    billId: id,
    billType: kind.name as Printed['billType'],
    head: {
      ...record(bill.passthrough?.head),
      ...printedHead(bill),
      collectionTime: date,
      [party.nameField]: hmxCompanyName,
      discountPrice,
      serviceCharge,
      allPrice: moneyOf(bill),
    },
    accounts,
    lines: ticked(bill).map(({ passthrough, ...line }) => ({ ...passthrough, ...line })),
  }
}

export const billDefinitionOf = (definition: SettlementDefinition): BillDefinition<SettlementBill> => ({
  kind: definition.kind,
  // A function, so that each new settlement gets its own arrays. `start` comes last and can preset
  // a field, as the carriers do with the settlement type.
  blank: () => ({
    hmxCompanyId: '',
    hmxCompanyName: '',
    settlementTypeId: '',
    discountPrice: 0,
    serviceCharge: 0,
    accounts: [],
    lines: [],
    ...definition.start,
  }),
  read: (reply) => readSettlement(definition, reply),
  write: (bill) => writeSettlement(definition, bill),
  requests: {
    read: 'getById',
    edit: 'POST',
    browse: ['preOrNextOrder', { type: String(definition.kind.type) }],
    postscript: ['addPostScript', 'orderId'],
  },
  checks: [
    ...firstChecks,
    ({ accounts }) => !accounts.length && '请至少添加一个账户！',
    chosen('hmxCompanyId', definition.party.title),
    ({ settlementTypeId }) => !settlementTypeId && definition.words.noType,
    balanced(definition),
    ...(definition.checks ?? []),
  ],
  commands: commands(),
  printData: (_bill, stored) => printDataOf(definition, stored()),
})

const key = Symbol('settlement')
/**
 * The `!` only satisfies the type checker: without an ancestor that called `useSettlementEditor`,
 * this returns undefined.
 */
export const useSettlement = () => inject<ReturnType<typeof useSettlementEditor>>(key)!

/**
 * Call it synchronously in the `setup` of a component, because `provide` needs the current
 * instance.
 */
export function useSettlementEditor(definition: SettlementDefinition) {
  const editor = useBillEditor(billDefinitionOf(definition))
  const { bill } = editor
  const { usual } = settlementTypes[definition.kind.type]
  const openBills = useOpenBills(definition, editor)
  // Unlike on other bills, the user cannot override the credit limit here, so the refusal is only shown.
  editor.join({ refusals: () => ({ [refusalCodes.overCredit]: (message) => showText(message) }) })

  /** Changes the settlement type. This clears the entered amounts, which mean something else under another type. */
  function settlementTypeChange(settlementTypeId: string) {
    // Choosing the same type again must not wipe the entered accounts and lines.
    if (settlementTypeId === bill.value.settlementTypeId) return
    Object.assign(bill.value, { settlementTypeId, accounts: [], lines: [] })
    // Must follow the assignment above, so that the check sees the new type.
    if (isPrepayment(bill.value)) Object.assign(bill.value, { discountPrice: 0, serviceCharge: 0 })
    openBills.getSettlementOrders()
  }

  function partyChange() {
    // Without a type, the party also brings the usual one. That path clears the lines and reads
    // the open items itself, so `listAnew` would only read them twice.
    if (!bill.value.settlementTypeId) return settlementTypeChange(usual)
    openBills.listAnew()
  }

  const settlement = {
    definition,
    editor,
    openBills,
    settlementTypeChange,
    partyChange,
  }
  provide(key, settlement)
  return settlement
}

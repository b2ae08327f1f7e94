import type { BillKind } from '@rules/bill/kinds'
import { commandCodes } from '@rules/bill/numbers'
import { getMessageByChangeOrderStatus } from '@rules/bill/status'
import { billStatus, execution, type Bill, type Consent, type WithExecution } from '@rules/bill/types'
import { notTerminated } from './checks'
import type { Command } from './definition'
import { canEnd } from './more'
import { yesIsOne } from './wire'

/** The two request formats for status commands: one action with a code, or one action for each command. */

type Flag = keyof Consent

export const confirmation = (content: string, title = '操作确认') => ({ title, content, showCancel: true })

/** The consent flags of a request. `named` flags are always sent, others only if the user has given the consent. */
export function consentFlags(consent: Consent, named: Flag[] = []) {
  const accepted = (Object.keys(consent) as Flag[]).filter((flag) => consent[flag])
  return Object.fromEntries([...named, ...accepted].map((flag) => [flag, yesIsOne(consent[flag])]))
}

const audit = { code: commandCodes.audit, name: '审核', right: 'ShenHe' } as const
const cancel = {
  code: commandCodes.cancel,
  name: '作废',
  right: 'ZuoFei',
  question: confirmation('确定要作废当前单据吗？'),
} as const
const unaudit = {
  code: commandCodes.unaudit,
  name: '反审',
  right: 'FanShen',
  question: confirmation('确定要反审当前的单据吗？'),
} as const
const reverse = {
  code: commandCodes.reverse,
  name: '红冲',
  right: 'HongChong',
  question: confirmation('确定要红冲当前单据吗？'),
} as const

interface Flags {
  flags?: Flag[]
  unauditFlags?: Flag[]
}

/** Commands that share one action and send a code. The reply only says whether they succeeded. */
export function commandsByCode({ flags, unauditFlags, key = 'code' }: Flags & { key?: string } = {}) {
  const by = <Given extends { code: number }>(command: Given, status: number, named?: Flag[]) => ({
    ...command,
    request: (consent: Consent): ReturnType<Command['request']> => [
      'changeStatus',
      { [key]: command.code, ...consentFlags(consent, named) },
    ],
    successMessage: getMessageByChangeOrderStatus(command.code),
    becomes: { status },
  })
  const withDebts = confirmation('注：对应的应付款记录将会被自动红冲', '确定要红冲当前单据吗？')
  return {
    audit: by({ ...audit, checks: [notTerminated] }, billStatus.audited, flags),
    cancel: by(cancel, billStatus.voided, flags),
    unaudit: by(unaudit, billStatus.saved, unauditFlags),
    reverse: by({ ...reverse, question: withDebts }, billStatus.reversed, flags),
  } satisfies Record<string, Command>
}

/** Commands with an action each. The reply contains the whole bill. */
export function commandsByAction({ flags, unauditFlags }: Flags = {}) {
  const by = <Given extends { name: string }>(command: Given, action: string, named?: Flag[], params = {}) => ({
    ...command,
    request: (consent: Consent): ReturnType<Command['request']> => [
      action,
      { ...params, ...consentFlags(consent, named) },
    ],
    successMessage: `${command.name}成功！`,
  })
  return {
    audit: by({ ...audit, question: confirmation('确定要审核当前的单据吗？') }, 'audit', flags),
    cancel: by(cancel, 'cancel'),
    unaudit: { ...by(unaudit, 'reverse', unauditFlags, { operationFlag: 1 }), becomes: { status: billStatus.saved } },
    reverse: by(reverse, 'reverse', flags, { operationFlag: 0 }),
  } satisfies Record<string, Command>
}

function stop(code: number, name: string, right: Command['right']): Command<Bill & WithExecution> {
  return {
    code,
    name,
    right,
    question: confirmation(`确定要${name}当前的单据吗?`),
    request: (consent) => ['stopOrder', { code, ...consent }],
    successMessage: getMessageByChangeOrderStatus(code),
    becomes: { execution: code },
  }
}

/** The commands that complete or terminate an order. */
export const endingCommands = {
  terminate: stop(execution.terminated, '终止', 'ZhongZhi'),
  complete: stop(execution.completed, '完成', 'WanCheng'),
}

const endedStatus: Record<number, number> = {
  [execution.terminated]: billStatus.terminated,
  [execution.completed]: billStatus.completed,
}

/** The status to show: for an audited order also completed or terminated. */
export function shownStatus(bill: Bill & Partial<WithExecution>, { more }: Partial<BillKind>): number {
  const { status, execution: ended = 0 } = bill
  const takenBack = status === billStatus.voided || status === billStatus.reversed
  return takenBack || !canEnd(more) ? status : (endedStatus[ended] ?? status)
}

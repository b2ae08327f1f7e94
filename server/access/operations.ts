import { Refusal, text, type Call } from '../core/api'
import { collection } from '../core/collection'
import { keepThroughReset } from '../core/reset'
import { now } from '../core/time'
import { may } from './books'
import { groupOf, operationNames, type Menu, type Operation as OperationCode } from '@rules/menus'

/** The operation log, with an entry for each request that changed an account book. Request bodies are not logged. */

interface Note {
  /** The menu that the operation belongs to. */
  object?: string
  type?: string
  /** The name or number of the changed record. */
  subject?: string
  /** Typed costs, which the log shows only to members who may see costs. */
  costs?: string
}

declare module '../core/api' {
  interface Call {
    operation?: Note
  }
}

interface Operation {
  operationTime: string
  createBy: string
  telephone: string
  createName: string
  operationModule: string
  operationObject: string
  operationType: string
  operationContent: string
  costs?: string
  ipAddress: string
}

export const operations = collection<Operation>(
  'operation',
  ['operationTime', 'createBy', 'operationObject', 'operationType'],
  ['operationContent', 'operationModule', 'operationObject'],
)
keepThroughReset('operation')

/** Adds details to the log entry of a request, such as the name of the changed record. */
export function noteOperation(call: Call, note: Note): void {
  call.operation = { ...call.operation, ...note }
}

/** Refuses a member without the permission. Also sets menu and operation for the log entry of the request. */
export function requireRight(call: Call, menu: Menu, code: OperationCode): void {
  if (!may(call.member, menu, code)) throw new Refusal('没有权限！')
  if (code !== 'view') noteOperation(call, { object: menu, type: operationNames[code] })
}

const longestContent = 200

export function logOperation({ user, member, operation = {}, address = '' }: Call, operationTime = now()): void {
  const { object = '其他', type = '修改', subject, costs } = operation
  operations.add({
    operationTime,
    createBy: user.id,
    telephone: user.phone,
    createName: member.realname,
    operationModule: groupOf(object) ?? '系统设置',
    operationObject: object,
    operationType: type,
    // By characters, since an emoji has a length of two.
    operationContent: [...[type + object, text(subject)].filter(Boolean).join('：')].slice(0, longestContent).join(''),
    costs,
    ipAddress: address,
  })
}

import { getAccountBookId } from '@/common/utils/session'
import { billStatus, type Bill, type ExtensionField } from '@rules/bill/types'
import { delcommafy } from '@rules/exact'

/** Shared helpers for reading replies and writing requests. Missing and null fields are read as empty. */

export type Wire = Record<string, unknown>

export const text = (value: unknown) => (value == null ? '' : String(value))
export const figure = (value: unknown) => delcommafy(value) || 0
export const record = (value: unknown) => (value ?? {}) as Wire
export const records = <T = Wire>(value: unknown) => (Array.isArray(value) ? value : []) as T[]

/** Many flags mean yes with "0", but consent flags mean yes with "1". */
export const yesIsZero = (flag: boolean) => (flag ? '0' : '1')
export const yesIsOne = (flag?: boolean) => (flag ? '1' : '0')
export const isYes = (value: unknown) => value === true || text(value) === '0'

/**
 * Returns the record without the named fields. Bills keep the fields that the phone does not know in this way, to send
 * them back with the next save.
 */
export const withoutFields = (given: Wire, ...known: string[]): Wire =>
  Object.freeze(Object.fromEntries(Object.entries(given).filter(([field]) => !known.includes(field))))

/** The names of head fields that differ between families. */
export interface HeadNames {
  status: string
  date: string
  number?: string
  backDated?: string
  creator?: string
}

const withDefaultNames = (names: HeadNames) => ({
  number: 'orderNumber',
  backDated: 'isReplacementOrder',
  creator: 'createName',
  ...names,
})

/** Reads the head fields that all bills share. */
export function readHead(head: Wire, given: HeadNames, extendFields: unknown): Bill {
  const names = withDefaultNames(given)
  return {
    id: text(head.id),
    draft: '',
    revision: figure(head.revision),
    orderNumber: text(head[names.number]),
    status: figure(head[names.status]),
    date: text(head[names.date]).slice(0, 10),
    isSupplement: isYes(head[names.backDated]),
    sysUserId: text(head.sysUserId),
    sysUserName: text(head.sysUserId_dictText),
    extendFields: records<ExtensionField>(extendFields).map((field) => ({
      ...field,
      fieldValue: text(field.fieldValue),
    })),
    remark: text(head.remark),
    postscript: text(head.postscript),
    attachments: text(head.attachment).split(',').filter(Boolean),
    createName: text(head[names.creator]),
    createOrderDate: text(head.createOrderDate),
  }
}

export function writeHead(bill: Bill, given: HeadNames): Wire {
  const names = withDefaultNames(given)
  return {
    id: bill.id,
    draft: bill.draft,
    revision: bill.revision,
    // This phone shows the questions of the server, and sends the answers as consent.
    canAsk: '1',
    hmxAccountBookId: getAccountBookId(),
    [names.number]: bill.orderNumber,
    [names.status]: String(bill.status === billStatus.fresh ? billStatus.saved : bill.status),
    [names.date]: bill.date,
    isSupplement: bill.isSupplement,
    [names.backDated]: yesIsZero(bill.isSupplement),
    sysUserId: bill.sysUserId,
    remark: bill.remark,
    postscript: bill.postscript,
    attachment: bill.attachments.join(),
    [names.creator]: bill.createName,
    createOrderDate: bill.createOrderDate,
  }
}

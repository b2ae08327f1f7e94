import { billKinds } from '@rules/bill/kinds'
import { getOrderStatusText } from '@rules/bill/status'
import type { Bill, Consent, ExtensionField } from '@rules/bill/types'
import { hiddenFigure } from '@rules/exact'
import { staff, staffName } from '../../access/books'
import { text } from '../../core/api'
import { field, read, type Field } from '../../core/input'
import type { Head } from './store'

/** Reads the head fields that all bills share from requests, and converts them for replies. */

/** A JSON object in a request, with unchecked fields. */
export type RequestRecord = Record<string, unknown>

/** A nested object of a request; empty if it is missing. */
export const nestedRecord = (sent: unknown): RequestRecord =>
  typeof sent === 'object' && sent ? (sent as RequestRecord) : {}

/** Reads an inverted flag, in which "0" means yes. */
export const zeroIsYes: Field<boolean> = (sent) => sent === true || text(sent) === '0'
export const yesAsZero = (flag: boolean) => (flag ? '0' : '1')

/** Returns a function that replaces figures by asterisks if `hidden` is set. */
export const masking = (hidden: boolean) => (figure: unknown) => (hidden ? hiddenFigure : figure)
export type Mask = ReturnType<typeof masking>

const longTextLength = 5000

const extensionFields: Field<ExtensionField[]> = field.list(
  '扩展属性',
  field.record('扩展属性', {
    id: field.text('扩展属性'),
    fieldName: field.text('扩展属性名称'),
    fieldType: field.text('扩展属性类型'),
    fieldValue: (sent) => field.text('扩展属性的值')(Array.isArray(sent) ? sent.map(text).join() : sent),
    visibility: field.optional(field.flag('扩展属性的显示')),
    fieldOptions: field.optional(field.text('扩展属性的选项', longTextLength)),
    fieldOptionsFacade: field.optional(field.list('选项', field.record('选项', { option: field.text('选项') }), 200)),
    sort: field.optional(field.figure('扩展属性的顺序')),
  }),
  20,
)

const headFields = {
  id: field.text('单据'),
  draft: field.text('单据'),
  revision: field.figure('单据版本'),
  sysUserId: field.id('经手人', staff),
  remark: field.text('备注', longTextLength),
  postscript: field.text('附记'),
}

const consentFields = {
  negativeInventory: field.flag('负库存确认'),
  compulsoryCredit: field.flag('信用额度确认'),
  canAsk: field.flag('可以提问'),
}

/** The names of head fields in requests and replies, which differ between kinds of bills. */
export interface HeadNames {
  date: string
  status: string
  /** `isReplacementOrder` unless given. */
  backDated?: string
  /** `createName` unless given. */
  creator?: string
  /** `orderNumber` unless given. */
  number?: string
}

/** Reads the head. The extension fields are in the request body, which for some kinds of bills is the head itself. */
export function readHead(
  head: RequestRecord,
  body: RequestRecord,
  { date, backDated = 'isReplacementOrder' }: HeadNames,
): Partial<Bill> {
  return {
    ...read(headFields, head),
    date: field.day('单据日期')(head[date]),
    isSupplement: zeroIsYes(head[backDated]),
    attachments: field.list('附件', field.text('附件'), 50)(head.attachment),
    extendFields: extensionFields(body.extendFields),
  }
}

export const readConsent = (head: RequestRecord): Consent => read(consentFields, head)

/** A code or id together with its display text in the field `…_dictText`. */
export const withDictText = (name: string, value: unknown, displayText: string) => ({
  [name]: value,
  [`${name}_dictText`]: displayText,
})

export function commonHeadToReply(head: Head, names: HeadNames) {
  const { date, status, backDated = 'isReplacementOrder', creator = 'createName', number = 'orderNumber' } = names
  const { id, revision, summary, remark, postscript, createOrderDate, sysUserId, isSupplement, auditName, auditTime } =
    head
  return {
    id,
    revision,
    summary,
    remark,
    postscript,
    createOrderDate,
    auditName,
    auditTime,
    [number]: head.orderNumber,
    [date]: head.date,
    [creator]: head.createName,
    createTime: createOrderDate,
    attachment: head.attachments.join(),
    orderType_dictText: billKinds[head.kind].name,
    ...withDictText(status, String(head.status), getOrderStatusText(head.status)),
    ...withDictText(backDated, yesAsZero(isSupplement), isSupplement ? '是' : '否'),
    ...withDictText('sysUserId', sysUserId, staffName(sysUserId)),
  }
}

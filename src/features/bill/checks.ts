/*
 * Supplies checks that return a message to refuse a bill and something falsy to let it pass, and
 * runs a list of them in order against the bill and the user's permissions.
 */
import { getSupplementTime } from '@/common/utils/session'
import type { Permissions } from '@/common/utils/permissions'
import { execution, type Bill, type WithExecution } from '@rules/bill/types'
import type { Check } from './definition'

/**
 * A bill without an id is not stored yet, so it passes here.
 */
export const mayEdit: Check = ({ id }, may) => Boolean(id) && !may.XiuGai && '没有修改权限！'
export const mayEnter: Check = (_bill, may) => !may.XinZeng && '没有新增权限！'
export const inPeriod: Check = ({ isSupplement, date }) => isSupplement && getSupplementTime(date)

/** The checks with which most bills begin. */
export const firstChecks = [mayEdit, mayEnter, inPeriod]

export const notTerminated: Check<Bill & Partial<WithExecution>> = (bill) =>
  bill.execution === execution.terminated && '当前业务单据已被终止，不能进行审核操作'

export const chosen =
  <Field extends string>(field: Field, title: string): Check<Record<Field, string>> =>
  (bill) =>
    !bill[field] && `${title}不能为空，请选择！`

/**
 * Awaits each check before starting the next, so one that asks the user runs only if those before
 * it passed. `declined` is truthy and ends the loop too.
 */
export async function firstRefusal<B>(checks: Check<B>[], bill: B, may: Permissions) {
  for (const check of checks) {
    const verdict = await check(bill, may)
    if (verdict) return verdict
  }
}

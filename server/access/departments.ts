import { text } from '../core/api'
import { collection } from '../core/collection'
import { keepThroughReset } from '../core/reset'

/** Departments and positions of the employees. */

export const departments = collection<Record<string, unknown>>('department')
export const positions = collection<Record<string, unknown>>('position')
keepThroughReset('department', 'position')

const { compare } = new Intl.Collator('zh', { numeric: true })

/** Sorts records by the sort code that the user entered; records without one come last. */
export const inOrder = <T extends { id: string; orderCode?: unknown }>(records: T[]) =>
  records.sort((a, b) => Number(!a.orderCode) - Number(!b.orderCode) || compare(text(a.orderCode), text(b.orderCode)))

export const departmentName = (id: unknown) => text(departments.get(id)?.deptName)

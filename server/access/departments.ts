/*
 * Keeps departments and positions in two collections that outlive a reset of the account book, and
 * turns a department id into its name.
 */
import { text } from '../core/api'
import { collection } from '../core/collection'
import { keepThroughReset } from '../core/reset'

/** Departments and positions of the employees. */

export const departments = collection<Record<string, unknown>>('department')
export const positions = collection<Record<string, unknown>>('position')
keepThroughReset('department', 'position')

export const departmentName = (id: unknown) => text(departments.get(id)?.deptName)

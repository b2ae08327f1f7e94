import { collection } from '../core/collection'

/** Where the staff of an account book work, and as what. */

interface Unit {
  hmxAccountBookId: string
  [field: string]: unknown
}

export const departments = collection<Unit>('department', ['hmxAccountBookId'])
export const positions = collection<Unit>('position', ['hmxAccountBookId'])

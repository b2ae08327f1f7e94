/*
 * Adds a row for a bill's step, with the doer's name as it is at that moment, or the phone number
 * if the member has no real name.
 */
import type { Call } from '../core/api'
import { collection } from '../core/collection'

/** Who did what with a bill, step by step. */

interface Step {
  orderId: string
  createTime: string
  operationType: string
  createName: string
}

export const steps = collection<Step>('bill_step', ['orderId'])

export function logStep({ user, member }: Call, orderId: string, operationType: string, createTime: string): void {
  steps.add({ orderId, operationType, createTime, createName: member.realname || user.phone })
}

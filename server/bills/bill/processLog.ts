/*
 * Appends steps to a bill's history, each keeping the user's name as it was at that time.
 */
import type { Call } from '../../core/api'
import { collection } from '../../core/collection'

/** The process log of a bill. */

interface Step {
  orderId: string
  createTime: string
  operationType: string
  createName: string
}

export const steps = collection<Step>('bill_step', ['orderId'])

/**
 * `||` rather than `??`, so that an empty real name also falls back to the phone.
 */
export const nameOfUser = ({ user, member }: Call) => member.realname || user.phone

export function logStep(call: Call, orderId: string, operationType: string, createTime: string): void {
  steps.add({ orderId, operationType, createTime, createName: nameOfUser(call) })
}

import type { Call } from '../core/api'
import { collection } from '../core/collection'

/** The process log of a bill. */

interface Step {
  orderId: string
  createTime: string
  operationType: string
  createName: string
}

export const steps = collection<Step>('bill_step', ['orderId'])

export const nameOfUser = ({ user, member }: Call) => member.realname || user.phone

/** The number of the last step that has saved a bill. That of a later save is higher, also if it is of another bill. */
export const lastSave = (orderId: string) =>
  Number(
    steps
      .find({ orderId })
      .filter(({ operationType }) => ['新增', '修改'].includes(operationType))
      .at(-1)?.id ?? 0,
  )

export function logStep(call: Call, orderId: string, operationType: string, createTime: string): void {
  steps.add({ orderId, operationType, createTime, createName: nameOfUser(call) })
}

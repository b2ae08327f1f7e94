import { billKinds } from '@rules/bill/kinds'
import { anyMember, text, type Routes } from '../core/api'
import { billFor } from './bill/access'
import { families } from './families'
import { steps } from './bill/processLog'

/** The routes of all kinds of bills. The required right depends on the bill, so each action checks it itself. */

const kinds = families.flatMap((family) => family.kinds).sort((one, other) => one - other)

const routes = families.flatMap((family) =>
  family.kinds.flatMap((kind) => {
    const { path } = billKinds[kind]
    const kindsOnPath = kinds.filter((other) => billKinds[other].path === path)
    return Object.entries(family.actions(kind)).map(([name, action]) => [
      name.replace(' ', ` ${path}/`),
      anyMember((call) => action(call, kindsOnPath)),
    ])
  }),
)

export default {
  ...Object.fromEntries(routes),
  'GET /hmxProcessingProcessLog/hmxProcessingProcessLog/queryList': anyMember((call) =>
    text(call.data.orderId) ? steps.find({ orderId: billFor(call, 'view', text(call.data.orderId)).id }) : [],
  ),
} as Routes

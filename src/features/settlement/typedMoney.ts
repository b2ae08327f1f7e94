import { figure } from '@/features/bill/wire'
import { round } from '@rules/exact'

/** In whole cents, as the books keep it. */
export const typedMoney = (typed: unknown, signed: boolean) =>
  round(signed ? figure(typed) : Math.abs(figure(typed)), 2)

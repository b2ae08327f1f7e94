import { collection } from '../core/collection'
import type { Master } from './masters'

/** A formula that computes an extension column in the bill lines of a goods. */
interface Formula extends Master {
  goodsId: string
  name: string
  formula?: string
  formulaJson?: string
}

export const formulas = collection<Formula>('formula', ['goodsId'])

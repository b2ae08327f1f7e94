import { collection } from '../core/collection'

/** A formula that computes an extension column in the bill lines of a goods. */
interface Formula {
  goodsId: string
  name: string
  formula?: string
  formulaJson?: string
}

export const formulas = collection<Formula>('formula', ['goodsId'])

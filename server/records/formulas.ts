import { collection } from '../core/collection'

/** A calculation formula of a goods. */
interface Formula {
  goodsId: string
  name: string
  formula?: string
  formulaJson?: string
}

export const formulas = collection<Formula>('formula', ['goodsId'])

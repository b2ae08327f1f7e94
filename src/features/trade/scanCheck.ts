/** Counting the goods of a bill as they lie there, line by line. */

export interface Counted {
  goodsCode: string
  number: number
  /** Missing until the line is first counted. */
  finishNumber?: number
}

export const isComplete = ({ number, finishNumber = 0 }: Counted) => finishNumber === number

export function resultOf({ number, finishNumber }: Counted): string {
  if (finishNumber === undefined) return '等待核对'
  return finishNumber < number ? '数量不足' : finishNumber > number ? '数量超出' : '核对完成'
}

/** A code counts for the last of its lines that is still short; when none is, for the last of all. */
export function lineForCode<Line extends Counted>(lines: Line[], code: string): Line | undefined {
  const own = lines.filter(({ goodsCode }) => goodsCode === code)
  return own.filter(({ number, finishNumber = 0 }) => finishNumber < number).at(-1) ?? own.at(-1)
}

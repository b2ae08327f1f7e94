/** Checks the goods of a bill by scanning them, and compares the counts with its lines. */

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

/** The line to which a scanned code is added: the last one with this code that is still short, else the last one. */
export function lineForCode<Line extends Counted>(lines: Line[], code: string): Line | undefined {
  const matching = lines.filter(({ goodsCode }) => goodsCode === code)
  return matching.filter(({ number, finishNumber = 0 }) => finishNumber < number).at(-1) ?? matching.at(-1)
}

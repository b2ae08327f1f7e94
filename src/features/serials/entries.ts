import type { SerialNumber } from '@rules/goods/types'

/** Entering serial numbers for incoming goods, one by one or as a run of consecutive numbers. */

const numberFields = ['hmxSerialNumber1', 'hmxSerialNumber2'] as const
type NumberField = (typeof numberFields)[number]
export const numberTabs = numberFields.map((field, index) => ({ tab: `序列号${index + 1}`, field }))

export type SerialEntry = SerialNumber & Record<NumberField | 'hmxSerialNumberRemark', string>

export const entryOf = (first = '', second = '', remark = ''): SerialEntry => ({
  hmxSerialNumber1: first,
  hmxSerialNumber2: second,
  hmxSerialNumberRemark: remark,
})

/** The line of a bill, or a goods in the picker. In the picker, `id` is the id of the goods. */
export interface NumberedLine {
  id?: string
  goodsId?: string
  goodsName?: string
  hmxStorehouseId?: string
  storehouseName?: string
  serialNumberList?: SerialNumber[] | null
  /** The same list as JSON text, in lines that the server has sent. */
  serialNumberJson?: string | null
}

export function entriesOf({ serialNumberList, serialNumberJson }: NumberedLine): SerialEntry[] {
  const serials: SerialNumber[] | null = serialNumberList ?? JSON.parse(serialNumberJson || '[]')
  return (serials ?? []).map(({ goodsId, hmxStorehouseId, ...serial }) => ({
    ...entryOf(serial.hmxSerialNumber1 ?? '', serial.hmxSerialNumber2 ?? '', serial.hmxSerialNumberRemark ?? ''),
    goodsId,
    hmxStorehouseId,
  }))
}

/** Both numbers of an entry. Each stands for the piece. */
const numbersOf = (entry: SerialEntry) => [...new Set(numberFields.map((field) => entry[field]))].filter(Boolean)

/** The first added number that the other entries already contain, or that was added twice. */
export function findRepeat(others: SerialEntry[], added: SerialEntry[]): string | undefined {
  const seen = new Set(others.flatMap(numbersOf))
  return added.flatMap(numbersOf).find((number) => seen.size === seen.add(number).size)
}

type Checks = [wrong: boolean, message: string][]
const firstFault = (checks: Checks) => checks.find(([wrong]) => wrong)?.[1]

const isPlain = (text: string) => /^[A-Za-z\d]*$/.test(text)
const isCount = (text: string) => /^[1-9]\d*$/.test(text)
const maxLength = 40

export const entryFault = (entry: SerialEntry) =>
  firstFault([
    [!entry.hmxSerialNumber1, '请输入序列号1'],
    ...numberTabs.flatMap(({ tab, field }): Checks => [
      [!isPlain(entry[field]), `${tab}仅允许输入数字和字母`],
      [entry[field].length > maxLength, `${tab}不能超过${maxLength}位数`],
    ]),
  ])

/** A run of consecutive numbers, padded with zeros, with a common prefix and suffix. */
export interface NumberRun {
  firstString: string
  lastString: string
  startNum: string
  endNum: string
  /** The number of digits of each number. */
  sum: string
}

export const emptyRun = (): NumberRun => ({ firstString: '', lastString: '', startNum: '', endNum: '', sum: '3' })
export const isEmpty = ({ firstString, lastString, startNum, endNum }: NumberRun) =>
  !(firstString || lastString || startNum || endNum)
const countOf = ({ startNum, endNum }: NumberRun) => Number(endNum) - Number(startNum) + 1

function rangeChecks(name: string, run: NumberRun): Checks {
  const { firstString, lastString, startNum, endNum } = run
  return [
    [!isPlain(firstString), `${name}的前缀仅允许输入数字和字母`],
    [!isPlain(lastString), `${name}的后缀仅允许输入数字和字母`],
    [!isCount(startNum), `${name}的开始号不能为空，且必须为正整数`],
    [!isCount(endNum), `${name}的结束号不能为空，且必须为正整数`],
    [countOf(run) < 1, `${name}的结束号不能小于开始号`],
  ]
}

const digitChecks = (name: string, { startNum, endNum, sum }: NumberRun): Checks => [
  [Math.max(startNum.length, endNum.length) > Number(sum), `${name}的开始号和结束号长度不能大于位数`],
  [!isCount(sum) || Number(sum) > 10, `${name}的位数不能为空，且必须为1-10之间的正整数`],
]

const maxCount = 2000

export function runFault(first: NumberRun, second: NumberRun): string | undefined {
  const secondChecks: Checks = isEmpty(second)
    ? []
    : [
        ...rangeChecks('序列号2', second),
        ...digitChecks('序列号2', second).reverse(),
        [countOf(second) > countOf(first), '序列号2的数量不能大于序列号1'],
      ]
  return firstFault([
    ...rangeChecks('序列号1', first),
    ...digitChecks('序列号1', first),
    ...secondChecks,
    [countOf(first) > maxCount, `批量新增最多${maxCount}个`],
  ])
}

const numberAt = ({ firstString, lastString, startNum, sum }: NumberRun, index: number) =>
  firstString + String(Number(startNum) + index).padStart(Number(sum), '0') + lastString

/** Creates the entries of two runs, for the first and second serial numbers. The second may be shorter or empty. */
export function entriesOfRuns(first: NumberRun, second: NumberRun): SerialEntry[] {
  const seconds = isEmpty(second) ? 0 : countOf(second)
  return Array.from({ length: countOf(first) }, (_, index) =>
    entryOf(numberAt(first, index), index < seconds ? numberAt(second, index) : ''),
  )
}

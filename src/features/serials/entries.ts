import type { SerialNumber } from '@rules/goods/types'

/** Serial numbers as the user writes them down, one by one or as a run. */

const numberFields = ['hmxSerialNumber1', 'hmxSerialNumber2'] as const
type NumberField = (typeof numberFields)[number]
export const numberTabs = numberFields.map((field, index) => ({ tab: `序列号${index + 1}`, field }))

export type SerialEntry = SerialNumber & Record<NumberField | 'hmxSerialNumberRemark', string>

export const entryOf = (first = '', second = '', remark = ''): SerialEntry => ({
  hmxSerialNumber1: first,
  hmxSerialNumber2: second,
  hmxSerialNumberRemark: remark,
})

/** The line of a bill, or the goods of a picker, whose id is then the goods' own. */
export interface NumberedLine {
  id?: string
  goodsId?: string
  goodsName?: string
  hmxStorehouseId?: string
  storehouseName?: string
  serialNumberList?: SerialNumber[] | null
  /** The same list as text, on lines that a server has sent. */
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

/** The first number that the others have already, or that stands twice among the new ones. */
export function findRepeat(others: SerialEntry[], added: SerialEntry[]): string | undefined {
  for (const field of numberFields) {
    const known = new Set(others.map((entry) => entry[field]))
    for (const { [field]: number } of added) {
      if (number && known.has(number)) return number
      known.add(number)
    }
  }
}

type Checks = [wrong: boolean, message: string][]
const firstFault = (checks: Checks) => checks.find(([wrong]) => wrong)?.[1]

const isPlain = (text: string) => /^[A-Za-z\d]*$/.test(text)
const isCount = (text: string) => /^[1-9]\d*$/.test(text)
const longest = 40

export const entryFault = (entry: SerialEntry) =>
  firstFault([
    [!entry.hmxSerialNumber1, '请输入序列号1'],
    ...numberTabs.flatMap(({ tab, field }): Checks => [
      [!isPlain(entry[field]), `${tab}仅允许输入数字和字母`],
      [entry[field].length > longest, `${tab}不能超过${longest}位数`],
    ]),
  ])

/** Consecutive numbers, filled up with zeros, between a text before and one after. */
export interface NumberRun {
  firstString: string
  lastString: string
  startNum: string
  endNum: string
  /** How many digits each number has. */
  sum: string
}

export const emptyRun = (): NumberRun => ({ firstString: '', lastString: '', startNum: '', endNum: '', sum: '3' })
const isEmpty = ({ firstString, lastString, startNum, endNum }: NumberRun) =>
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

const most = 2000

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
    [countOf(first) > most, `批量新增最多${most}个`],
  ])
}

const numberAt = ({ firstString, lastString, startNum, sum }: NumberRun, index: number) =>
  firstString + String(Number(startNum) + index).padStart(Number(sum), '0') + lastString

/** The second run may be shorter than the first, or empty. */
export function writeRun(first: NumberRun, second: NumberRun): SerialEntry[] {
  const seconds = isEmpty(second) ? 0 : countOf(second)
  return Array.from({ length: countOf(first) }, (_, index) =>
    entryOf(numberAt(first, index), index < seconds ? numberAt(second, index) : ''),
  )
}

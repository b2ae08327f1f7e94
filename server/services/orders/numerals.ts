import { accAdd, accMul } from '@rules/exact'

/** Numbers in digits and in Chinese numerals: 12, 2.5, 十二, 两百五, 二点五, 半. */

const digits = '零一二三四五六七八九'
const places: Record<string, number> = { 十: 10, 百: 100, 千: 1000, 万: 10_000 }

/** The units of one character in which goods are counted. */
export const countingCharacters =
  '个只件箱盒包袋瓶罐桶把支枝根条张片块卷捆套台双副付对顶本册辆部粒颗板版提扎打筒盘组听串份次盏架米令刀板筐框壶杯排节樘扇匹棵株朵尾头枚坛盆束幅托垛'

/** At most six digits: longer ones are telephone and bill numbers. */
export const writtenFigure = String.raw`(?<!\d|\d\.)\d{1,6}(?:\.\d+)?(?!\d)`
/** At most as long as 九千九百九十九万九千九百九十九. */
export const spokenFigure = `(?:[一二两三四五六七八九十][${digits}两十百千万]{0,14}(?:点[${digits}]{1,6})?|零点[${digits}]{1,6}|半)`
export const figure = `(?:${writtenFigure}|${spokenFigure})`

const digitOf = (character: string) => (character === '两' ? 2 : digits.indexOf(character))

function wholeNumber(spoken: string): number {
  let [total, digit, lastDigitPlace] = [0, 0, 1]
  for (const character of spoken) {
    const place = places[character]
    if (place) {
      total = character === '万' ? (total + digit) * place : total + (digit || 1) * place
      // A last digit without a place value has that of the next lower place: 两百五 is 250.
      lastDigitPlace = place / 10
    }
    if (character === '零') lastDigitPlace = 1
    digit = place ? 0 : digitOf(character)
  }
  return total + digit * lastDigitPlace
}

export function valueOf(text: string): number {
  if (/^\d/.test(text)) return Number(text)
  if (text === '半') return 0.5
  const [whole, fraction = ''] = text.split('点')
  return Number(`${wholeNumber(whole)}.${[...fraction].map(digitOf).join('')}`)
}

/**
 * Converts lengths such as 一米二 and 3米6 to 1.2米 and 3.6米, unless the last numeral belongs to what follows: 一米二卷, 3米二十根,
 * 3米一起.
 */
export function withLengthsWritten(text: string, unit: string, isName: (rest: string) => boolean): string {
  const ends = String.raw`(?=的|\s*(?:[,;。、，；\n]|$))`
  const precedesName = String.raw`(?!${unit}|[半十百千万起共样])(?=\p{Script=Han})`
  const length = new RegExp(`(${figure})米(?:[1-9一二三四五六七八九]${ends}|[一二三四五六七八九]${precedesName})`, 'gu')
  return text.replace(length, (written, metres: string, at: number) =>
    // In 15米三合一连接件 the second numeral begins the name.
    isName(text.slice(at + written.length - 1)) ? written : `${valueOf(metres)}.${valueOf(written.at(-1)!)}米`,
  )
}

/** Converts a weight such as 1斤2两 to 1.2斤. */
export const withWeightsWritten = (text: string): string =>
  text.replace(
    new RegExp(`(${figure})斤(${figure})两`, 'gu'),
    (_, jin, liang) => `${accAdd(valueOf(jin), accMul(valueOf(liang), 0.1))}斤`,
  )

/** A price as a row has it: 22.5/盒, or only the figure if the order names no unit. */
export const pricePer = (price: number, unit?: string): number | string => (unit ? `${price}/${unit}` : price)

/** The value in yuan of a price such as 3.5, 3块5, 三块五毛 or 8毛. */
export function moneyOf(text: string): number {
  const [first, tenths = 0] = text.match(new RegExp(figure, 'g'))!.map(valueOf)
  const withoutYuan = /[毛角]/.test(text) && !/[元块]/.test(text)
  return accMul(accAdd(first, accMul(tenths, tenths < 10 ? 0.1 : 0.01)), withoutYuan ? 0.1 : 1)
}

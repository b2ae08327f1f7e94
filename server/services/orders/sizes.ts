import { withLettersCounted } from './matching'

/** Tells sizes from the quantities after them, as in 劳保鞋 41*2 42*5 and T恤 M2 L3. */

const letters = String.raw`\d?x{0,4}[sml]`
/** Only matches outside of remarks, which are kept as they are. */
export const outsideRemark = String.raw`(?<!\([^()\n]*|其中[^,;。\n]*|备注[^\n]*)`
const product = new RegExp(String.raw`(?<![\d.*×x])\d{2,3}(?=[*×x]\d{1,4}(?![\d.*×x]))${outsideRemark}`, 'gi')
const sizeBeforeCount = new RegExp(
  String.raw`(?<![\d.*×x-])(\d{2,3})(?:\s*[*×x:/]\s*|[^\S\n]+)(?=(\d{1,4})(?![\d.*×x码]))${outsideRemark}`,
  'gi',
)
const lettersBeforeCount = new RegExp(
  String.raw`(?<![\da-z])${letters}码?(?=[*×x:/\s-]*\d+(?![\dxsml]))${outsideRemark}`,
  'gi',
)
const sizeAtEnd = new RegExp(String.raw`(?:^|\s|(?<=\p{Script=Han}))(\d{2,3}|${letters})码?$`, 'iu')

/**
 * Adds 的 to the sizes that a quantity follows. `names` are those of the goods, and `choices` the sizes that are chosen
 * on the bill.
 */
export function withSizesMarked(text: string, names: string[], unit: string, choices: string[] = []): string {
  const chosen = new Set(choices.map((size) => size.toLowerCase()))
  const lettersBeforeQuantity = new RegExp(
    String.raw`(?<![\da-z])${letters}码?(?=\d+\s*${unit})${outsideRemark}`,
    'giu',
  )
  const folded = names.map((name) => name.toLowerCase().replace(/[×x]/g, '*'))
  const models = new Set(folded.flatMap((name) => name.match(/(?<![\da-z])[a-z]+\d+/g) ?? []))
  const hasThreads = names.some((name) => /m\d/i.test(name))
  const plain = (size: string) => withLettersCounted(size.toLowerCase().replace('码', ''))
  const sizes = new Set([...names, ...chosen].flatMap((name) => plain(sizeAtEnd.exec(name)?.[1] ?? '') || []))
  const isSize = (size: string) => sizes.has(plain(size))
  /** Whether it is part of a name: in 纸尿裤L54 10包 the goods is called L54, in 方管20*20 10根 20*20. */
  function isInModel(size: string, after: string): boolean {
    const model = size.toLowerCase() + /^[*×x]?\d*/.exec(after)![0].replace(/[×x]/, '*')
    return models.has(model) || (model.includes('*') && folded.some((name) => name.includes(model)))
  }

  /**
   * Marks sizes only in a list, since 600*600 is a dimension and M8 a thread, or if they are surely no thread, as in 黑XL5件.
   */
  function markList(before: string, pattern: RegExp, fewest = 2): string {
    const written = new Set([...before.matchAll(pattern)].map(([size]) => size.toLowerCase()))
    if (written.size < fewest) return before
    return [...written].filter(isSize).length < fewest
      ? before
      : before.replace(pattern, (size: string, place: number) =>
          isSize(size) && !isInModel(size, before.slice(place + size.length)) ? `${size}的` : size,
        )
  }
  /** A number that may be the style of a goods, as in 8801*5 and H7*5, but neither M8*80 nor 600*400. */
  const styleBeforeCount = new RegExp(
    String.raw`(?<![\da-z.*×])((?!dn)[a-ln-z]{1,2}\d{1,5}|\d{4,6})[*×x/](?=\d{1,4}(?![\d.*×x/]|\s*${unit}))${outsideRemark}`,
    'giu',
  )
  // Without the blank 8801*5 would be a dimension.
  const withStyles = text.replace(styleBeforeCount, (written, number: string) => {
    const style = number.toLowerCase()
    const isStyle =
      (models.has(style) || folded.some((name) => name.endsWith(style))) &&
      !folded.some((name) => name.includes(`${style}*`))
    return isStyle ? `${number} *` : written
  })
  const marked = withStyles.replace(sizeBeforeCount, (match, size: string, count: string) =>
    chosen.has(size) && !chosen.has(count) ? `${size}的 ` : match,
  )
  const lists = markList(markList(marked, product), lettersBeforeCount)
  return hasThreads ? lists : markList(lists, lettersBeforeQuantity, 1)
}

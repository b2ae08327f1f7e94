/**
 * Cuts texts into lines, wherever they are printed or shared. In texts about goods, a colour stays whole with its sizes. One
 * that is longer than a line is cut after a size, never between a size and its pieces.
 */

const colours = /[^\s,]+,?|./gsu
const sizes = /[^、]+、?|./gsu
/** The name of a colour, and each size with its pieces. */
const names = /[^、：]+[、：]?|./gsu

/** The parts that stay whole if a line has room for them, from the longest to single characters. */
const partsOfText = [/[\w.:-]+,?|./gsu, /./gsu]
const partsOfGoods = [colours, sizes, names, ...partsOfText]

const divide = (text: string, fits: (text: string) => boolean, [parts, ...smaller]: RegExp[]): string[] =>
  (text.match(parts) ?? []).flatMap((part) => (fits(part) || !smaller.length ? part : divide(part, fits, smaller)))

/** Breaks a text at its line breaks, and where a line no longer fits. */
export function cutIntoLines(text: string, fits: (text: string) => boolean, aboutGoods = false): string[] {
  const lines = ['']
  for (const part of divide(text, fits, aboutGoods ? partsOfGoods : partsOfText)) {
    const line = lines.at(-1)!
    if (part === '\n') lines.push('')
    else if (line && !fits(line + part)) lines.push(part.trim())
    else lines[lines.length - 1] += part
  }
  return lines
}

/** The colours in a text about goods, each with its sizes, for pages and papers whose lines the browser cuts. */
export const wholeParts = (text: string): string[][] =>
  (text.match(colours) ?? []).map((colour) => colour.match(names)!)

/** Finds the names of the book's goods in a text, however spaces, capitals and multiplication signs are written. */

const foldCharacter = (character: string) => (/[xX*×]/.test(character) ? '×' : character.toLowerCase())
const normalised = (text: string) => text.normalize('NFKC')
/** Spellings that fold to the same text count as the same name. Most barcodes need no change. */
export const fold = (text: string) =>
  /^\d+$/.test(text) ? text : normalised(text).replace(/\s/g, '').toLowerCase().replace(/[x*]/g, '×')

const longestName = 60

/** A model such as 5W-40 or 205/55R16. */
export const model = /\d[a-z\d.]*(?:[/-][a-z\d.]+)+/i

interface NameInText {
  name: string
  end: number
}

/** Returns a function that lists the names that begin at a position of a text, longest first. */
function nameFinder(names: string[]) {
  const byFolded = new Map([...new Set(names)].map((name) => [fold(name), name]))
  const beginnings = new Set([...byFolded.keys()].map((name) => name[0]))
  return (text: string, start: number): NameInText[] => {
    const found: NameInText[] = []
    const withinWord = /^(?:[a-z]{2}|[\d.]\d)$/i.test(text.slice(Math.max(start - 1, 0), start + 1))
    if (withinWord || !beginnings.has(foldCharacter(text[start]))) return found
    let folded = ''
    for (let end = start + 1; end <= Math.min(text.length, start + longestName); end++) {
      if (/\s/.test(text[end - 1])) continue
      folded += foldCharacter(text[end - 1])
      const name = byFolded.get(folded)
      if (name) found.unshift({ name, end })
    }
    return found
  }
}

function replaceNames(
  text: string,
  findAt: (start: number) => NameInText | undefined,
  replace: (name: NameInText) => string,
) {
  let result = ''
  for (let place = 0; place < text.length;) {
    const name = findAt(place)
    result += name ? replace(name) : text[place]
    place = name?.end ?? place + 1
  }
  return result
}

/** Text recognition loses the space between a size and the quantity after it: 弯头2050只 becomes 弯头 20 50只 again. */
export function restoreBlanks(text: string, names: string[]): string {
  const sizes = names.flatMap((name) => name.split(' ').slice(1)).filter((size) => /[^\d.]/.test(size))
  const namesAt = nameFinder([...names, ...sizes].filter((name) => /\d$/.test(normalised(name))))
  const restore = (cell: string) =>
    replaceNames(
      cell,
      (start) => namesAt(cell, start).find(({ end }) => /^(?:[1-9\s]|$)/.test(cell.slice(end))),
      ({ name }) => `${name} `,
    )
  return normalised(text).replace(/[^\t\n]+/g, restore)
}

const firstPlaceholder = 0xe000
/** A character of Unicode's private use area, which stands for the name of a goods. */
export const placeholder = /[\ue000-\uf8ff]/
/** The source of a regular expression for any other character. */
export const noPlaceholder = String.raw`[^\ue000-\uf8ff]`
const allPlaceholders = new RegExp(placeholder, 'g')

/**
 * `mask` replaces each name of a goods by one placeholder character, so that no part of 十字螺丝刀 or 扳手套装 9件 is taken for a
 * quantity; `unmask` puts the names back. `unit` is the regular expression of a unit: a number before a unit is a
 * quantity and not the end of a name, as in 弯头20只. Numbers of goods are masked if they could be misread: in A12-8 the 8
 * is no quantity.
 */
export function masker(names: string[], unit: string, codes: string[] = []) {
  const hyphenated = codes.filter((code) => /[a-z].*-\d/i.test(code))
  // Sizes that could be misread are masked by themselves, too: 225/45R17 looks like a list, and 先玉335 begins with 先,
  // which elsewhere is a filler word.
  const sizes = names
    .flatMap((name) => name.split(' ').slice(1))
    .filter((size) => /\d[/+-]\d|\p{Script=Han}\d+$|^\p{Script=Han}{3,}$/u.test(size))
  // In 5W-40 and 205/55R16 nothing is a quantity, wherever they stand in the name.
  const models = names.flatMap((name) => normalised(name).match(model) ?? [])
  const namesAt = nameFinder([...sizes, ...models, ...names.map((name) => name.split(' ')[0]), ...names, ...hyphenated])
  const figureGoesOn = new RegExp(String.raw`^(?:\d|\.\d|\s*${unit})`)
  const masked: string[] = []
  const endsHere = (text: string, { name, end }: NameInText) =>
    /\d$/.test(name) ? !figureGoesOn.test(text.slice(end)) : !/^[a-z][a-wyz]/i.test(text.slice(end - 1))

  return {
    mask(original: string): string {
      const text = normalised(original).replace(allPlaceholders, '')
      return replaceNames(
        text,
        (start) => namesAt(text, start).find((found) => endsHere(text, found)),
        ({ name }) => String.fromCharCode(firstPlaceholder + masked.push(name) - 1),
      )
    },
    unmask: (text: string) =>
      text.replace(allPlaceholders, (character) => masked[character.charCodeAt(0) - firstPlaceholder]),
  }
}

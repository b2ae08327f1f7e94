/** The names of a book's goods, found in a text however its blanks, capitals and signs for "times" are written. */

const foldSign = (sign: string) => (/[xX*×]/.test(sign) ? '×' : sign.toLowerCase())
const plain = (text: string) => text.normalize('NFKC')
export const fold = (text: string) => plain(text).replace(/\s/g, '').toLowerCase().replace(/[x*]/g, '×')

const longestName = 60

interface Find {
  name: string
  end: number
}

/** Answers every name that begins at a place of a text, the longest first. */
function finder(names: string[]) {
  const known = new Map([...new Set(names)].map((name) => [fold(name), name]))
  const beginnings = new Set([...known.keys()].map((name) => name[0]))
  return (text: string, start: number): Find[] => {
    const finds: Find[] = []
    const withinWord = /^(?:[a-z]{2}|[\d.]\d)$/i.test(text.slice(Math.max(start - 1, 0), start + 1))
    if (withinWord || !beginnings.has(foldSign(text[start]))) return finds
    let folded = ''
    for (let end = start + 1; end <= Math.min(text.length, start + longestName); end++) {
      if (/\s/.test(text[end - 1])) continue
      folded += foldSign(text[end - 1])
      const name = known.get(folded)
      if (name) finds.unshift({ name, end })
    }
    return finds
  }
}

function replaceFinds(text: string, findAt: (start: number) => Find | undefined, replace: (find: Find) => string) {
  let result = ''
  for (let place = 0; place < text.length;) {
    const find = findAt(place)
    result += find ? replace(find) : text[place]
    place = find?.end ?? place + 1
  }
  return result
}

/** Text recognition runs a size and the quantity after it together: 弯头2050只 is 弯头 20 50只. */
export function restoreBlanks(text: string, names: string[]): string {
  const sizes = names.flatMap((name) => name.split(' ').slice(1)).filter((size) => /[^\d.]/.test(size))
  const find = finder([...names, ...sizes].filter((name) => /\d$/.test(plain(name))))
  const restore = (cell: string) =>
    replaceFinds(
      cell,
      (start) => find(cell, start).find(({ end }) => /^(?:[1-9\s]|$)/.test(cell.slice(end))),
      ({ name }) => `${name} `,
    )
  return plain(text).replace(/[^\t\n]+/g, restore)
}

const firstMask = 0xe000
export const mask = /[\ue000-\uf8ff]/
const masks = new RegExp(mask, 'g')

/**
 * Puts one sign in the place of each name, so that nothing in 十字螺丝刀 or 扳手套装 9件 is taken for a quantity.
 * `unit` is the pattern of a unit: the 20 of 弯头20只 belongs to no name.
 */
export function masker(names: string[], unit: string) {
  // 225/45R17 is one size and no list, and the 先 of 先玉335 no word of the customer.
  const sizes = names
    .flatMap((name) => name.split(' ').slice(1))
    .filter((size) => /\d[/+-]\d|\p{Script=Han}\d+$|^\p{Script=Han}{3,}$/u.test(size))
  const find = finder([...sizes, ...names.map((name) => name.split(' ')[0]), ...names])
  const figureGoesOn = new RegExp(String.raw`^(?:\d|\.\d|\s*${unit})`)
  const hidden: string[] = []
  const endsHere = (text: string, { name, end }: Find) =>
    /\d$/.test(name) ? !figureGoesOn.test(text.slice(end)) : !/^[a-z][a-wyz]/i.test(text.slice(end - 1))

  return {
    hide(given: string): string {
      const text = plain(given).replace(masks, '')
      return replaceFinds(
        text,
        (start) => find(text, start).find((found) => endsHere(text, found)),
        ({ name }) => String.fromCharCode(firstMask + hidden.push(name) - 1),
      )
    },
    show: (text: string) => text.replace(masks, (sign) => hidden[sign.charCodeAt(0) - firstMask]),
  }
}

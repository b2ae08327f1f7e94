/** Encodes text as GBK for receipt printers. Browsers can only decode GBK, so the table is built by decoding it. */

let codes: Map<string, number[]> | undefined

/** Characters that GBK lacks, with those that are printed for them. Ø, ø and ⌀ stand for the diameter of pipes. */
const substitutes = ['¥￥', 'ØΦ', 'øφ', '⌀Φ']

function readTable(): Map<string, number[]> {
  const decoder = new TextDecoder('gbk')
  const table = new Map<string, number[]>()
  for (let lead = 0x81; lead <= 0xfe; lead++) {
    for (let trail = 0x40; trail <= 0xfe; trail++) {
      const character = decoder.decode(Uint8Array.of(lead, trail))
      if (character.length === 1 && character !== '\ufffd' && !table.has(character)) table.set(character, [lead, trail])
    }
  }
  for (const [character, similar] of substitutes) table.set(character, table.get(similar)!)
  return table
}

const [space, questionMark] = [0x20, 0x3f]

function bytesOf(character: string): number[] {
  // A control character in a name would be a command to the printer.
  if (/\p{Cc}/u.test(character)) return [space]
  if (character <= '~') return [character.charCodeAt(0)]
  codes ??= readTable()
  const code = codes.get(character)
  if (code) return code
  // GBK lacks characters such as ² and ½. They are printed as 2 and, with a space so that 1½ is not 11/2, as 1/2.
  const plain = character.normalize('NFKC').replace(/^(\d+)⁄/, ' $1/')
  if (plain !== character) return toGbk(plain)
  return [/\s/.test(character) ? space : questionMark]
}

export const toGbk = (text: string): number[] => [...text].flatMap(bytesOf)

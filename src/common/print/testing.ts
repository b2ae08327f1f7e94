/** Reads what was sent to a receipt printer back into the lines on its paper. */

interface PaperLine {
  /** Each text with the dot at which it starts. */
  pieces: [at: number, text: string][]
  /** The dot at which the last text ends. */
  end: number
  bold: boolean
  underline: boolean
  centred: boolean
  /** Times wider and higher than normal. */
  scale: [wide: number, high: number]
  spacing: number
  /** Dots fed after the line. */
  feed?: number
}

const gbk = new TextDecoder('gbk')

export function readPaper(sent: ArrayLike<number>): PaperLine[] {
  const bytes = Array.from(sent)
  const take = (count = 1) => bytes.splice(0, count)
  const byte = () => take()[0]
  const word = () => byte() + 256 * byte()
  const lines: PaperLine[] = []
  const mode = { bold: false, underline: false, centred: false, scale: [1, 1] as PaperLine['scale'], spacing: 30 }
  let [pieces, at, end, code] = [[] as PaperLine['pieces'], 0, 0, '']

  function print(feed?: number) {
    lines.push({ pieces, end, ...mode, ...(feed && { feed }) })
    ;[pieces, at, end] = [[], 0, 0]
  }

  function text() {
    const length = bytes.findIndex((value) => value < 0x20)
    if (at < end) throw new Error(`The text at dot ${at} is printed over the one before it.`)
    pieces.push([at, gbk.decode(Uint8Array.from(take(length)))])
    at = end = at + length * 12 * mode.scale[0]
  }

  function qrCode() {
    byte()
    const [, operation, , ...content] = take(word())
    if (operation === 0x50) code = Buffer.from(content).toString()
    if (operation === 0x51) pieces.push([0, `[QR ${code}]`])
  }

  const commands: Record<string, () => unknown> = {
    '\n': () => print(),
    '\t': () => undefined,
    '\x1b@': () => undefined,
    '\x1bJ': () => print(byte()),
    '\x1bd': byte,
    '\x1ba': () => (mode.centred = byte() === 1),
    '\x1bE': () => (mode.bold = byte() === 1),
    '\x1b3': () => (mode.spacing = byte()),
    '\x1b-': () => (mode.underline = byte() === 1),
    '\x1c-': byte,
    '\x1b$': () => (at = word()),
    '\x1d!': () => (mode.scale = [(bytes[0] >> 4) + 1, (byte() & 15) + 1]),
    '\x1d(': qrCode,
  }
  while (bytes.length) {
    if (bytes[0] >= 0x20) text()
    else commands[String.fromCharCode(...take(bytes[0] >= 0x1b ? 2 : 1))]()
  }
  return lines
}

/** A line in short: its texts, each behind the dot at which it was placed. */
export const lineText = ({ pieces }: PaperLine) => pieces.map(([at, text]) => (at ? `@${at} ${text}` : text)).join(' ')

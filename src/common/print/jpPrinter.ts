import { toGbk } from './gbk'

/** Collects the ESC/POS commands of one receipt. A mode such as bold stays on until it is switched off. */

const [HT, LF, ESC, FS, GS] = [0x09, 0x0a, 0x1b, 0x1c, 0x1d]

/** How many times wider and higher than normal the characters of each template size are. */
const magnified: Record<number, [wide: number, high: number]> = { 9: [1, 2], 25: [2, 2], 17: [2, 3], 34: [3, 3] }
const magnification = (size = 0) => magnified[size] ?? [1, 1]

/** The width of a Latin character. A Chinese one has two bytes in GBK and is twice as wide. */
const dotsPerByte = 12

/** The width of a text in dots. */
export const textWidth = (text: string, size?: number) => toGbk(text).length * dotsPerByte * magnification(size)[0]

type Flag = boolean | number
const oneByte = (value: number) => Math.min(Math.max(value, 0), 0xff)
const twoBytes = (value: number) => [value & 0xff, value >> 8]

function createNew() {
  const data: number[] = []
  const add = (...bytes: number[]) => void data.push(...bytes)
  const qrCode = (operation: number, ...parameters: number[]) =>
    add(GS, 0x28, 0x6b, ...twoBytes(parameters.length + 2), 0x31, operation, ...parameters)

  return {
    init: () => add(ESC, 0x40),
    setText: (text: string | number) => add(...toGbk(String(text))),
    setPrint: () => add(LF),
    setPrintAndFeed: (dots: number) => add(ESC, 0x4a, oneByte(dots)),
    setPrintAndFeedRow: (lines: number) => add(ESC, 0x64, oneByte(lines)),
    /** 0 left, 1 centred. */
    setSelectJustification: (side: number) => add(ESC, 0x61, side),
    bold: (on?: Flag) => add(ESC, 0x45, on ? 1 : 0),
    setFontSize(size?: number) {
      const [wide, high] = magnification(size)
      add(GS, 0x21, ((wide - 1) << 4) | (high - 1))
    },
    rowSpace: (dots: number) => add(ESC, 0x33, oneByte(dots)),
    setUnderline: (on?: Flag) => add(ESC, 0x2d, on ? 1 : 0),
    /** Underlines Chinese characters, which need a separate command. */
    setUnderline2: (on?: Flag) => add(FS, 0x2d, on ? 1 : 0),
    setAbsolutePrintPosition: (dots = 0) => add(ESC, 0x24, ...twoBytes(dots)),
    setHorTab: () => add(HT),
    setSelectSizeOfModuleForQRCode: (dots: number) => qrCode(0x43, dots),
    setStoreQRCodeData: (text: string) => qrCode(0x50, 0x30, ...new TextEncoder().encode(text.replace(/\p{Cc}/gu, ''))),
    setPrintQRCode: () => qrCode(0x51, 0x30),
    getData: () => [...data],
  }
}

export const jpPrinter = { createNew }
export type Commands = ReturnType<typeof createNew>

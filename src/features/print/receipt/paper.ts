import { jpPrinter, textWidth, type Commands } from '@/common/print/jpPrinter'
import { sendToPrinter } from '@/common/print/send'
import { storedLineSpace, storedPaperWidth, type PaperWidth } from '@/common/print/settings'
import type { Printer } from '@/platform/bluetooth'
import type { PrintData } from '../printedBill'
import type { Template } from '../template/template'
import { fitCells, wrap, type Piece } from './fitting'
import { tab, type Layout, type Row, type Style } from './rows'

/** The dimensions of a paper, in dots. */
interface Paper {
  width: number
  /** The number of dashes in a horizontal line. */
  dashes: number
  /** Where the columns after the first one start. A table with fewer columns uses the last of these positions. */
  stops: number[]
}

export const papers: Record<PaperWidth, Paper> = {
  58: { width: 384, dashes: 31, stops: [120, 200, 280] },
  80: { width: 576, dashes: 48, stops: [140, 280, 420] },
  110: { width: 832, dashes: 48, stops: [160, 340, 500] },
}

/** The line spacing that the user has set. It is read once, so a change takes effect at the next start. */
let lineSpace: number | undefined

/** Sends a mode such as bold only when it changes: a printer receives at most a thousand bytes per second. */
function modeSetter(commands: Commands) {
  const current = new Map<(value: number) => void, number>()
  return ({ bold, size = 0, centred, underline, spacing }: Style) => {
    const modes: [(value: number) => void, number][] = [
      [commands.bold, bold ? 1 : 0],
      [commands.setFontSize, size],
      [commands.setSelectJustification, centred ? 1 : 0],
      [commands.rowSpace, spacing ?? (lineSpace ??= storedLineSpace())],
      [commands.setUnderline, underline ? 1 : 0],
      [commands.setUnderline2, underline ? 1 : 0],
    ]
    for (const [command, value] of modes) {
      if (current.get(command) !== value) command(value)
      current.set(command, value)
    }
  }
}

function printLine(commands: Commands, pieces: Piece[], feed?: number): void {
  for (const { at, text } of pieces) {
    if (at) commands.setAbsolutePrintPosition(at)
    if (text === tab) commands.setHorTab()
    else commands.setText(text)
  }
  if (feed) commands.setPrintAndFeed(feed)
  else commands.setPrint()
}

function printText(commands: Commands, lines: string[], feed?: number): void {
  lines.forEach((text, index) => printLine(commands, [{ at: 0, text }], index === lines.length - 1 ? feed : 0))
}

function printCode(commands: Commands, url: string): void {
  commands.setSelectSizeOfModuleForQRCode(4)
  // Uploaded pictures have an address without a host, but customers who scan the code need the full address.
  commands.setStoreQRCodeData(url.startsWith('/') ? location.origin + url : url)
  commands.setPrintQRCode()
  commands.setPrintAndFeed(40)
}

function printRow(commands: Commands, row: Row, paperWidth: PaperWidth, { width, dashes, stops }: Paper): void {
  switch (row.kind) {
    case 'text':
      return printText(commands, wrap(row.text, width, row.size, row.aboutGoods), row.feed)
    case 'divider':
      return printText(commands, ['-'.repeat(Math.min(dashes, width / textWidth('-', row.size)))])
    case 'code':
      printCode(commands, row.url)
      return printText(commands, wrap(row.title, width))
    case 'cells': {
      const fromRight = (index: number) => (index ? (stops.at(index - row.cells.length) ?? stops[0]) : 0)
      const pieces = row.cells.map((text, index) => ({ text, at: row.stops?.[paperWidth][index] ?? fromRight(index) }))
      return fitCells(pieces, width, row.size).forEach((line) => printLine(commands, line))
    }
  }
}

export type Writer = (bill: PrintData, template: Template, printer: Printer) => Promise<void>

/** Creates the function that prints bills in this layout. It resolves when the printer has received all data. */
export const receiptWriter =
  (layout: Layout, paperSizes = papers): Writer =>
  (bill, template, printer) => {
    const paperWidth = storedPaperWidth()
    const commands = jpPrinter.createNew()
    const setMode = modeSetter(commands)
    commands.init()
    for (const row of layout(bill, template)) {
      setMode(row)
      printRow(commands, row, paperWidth, paperSizes[paperWidth])
    }
    commands.setPrintAndFeedRow(3)
    return sendToPrinter(commands.getData(), printer)
  }

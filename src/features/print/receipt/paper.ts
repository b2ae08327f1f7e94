import { jpPrinter, textWidth, type Commands } from '@/common/print/jpPrinter'
import { sendToPrinter } from '@/common/print/send'
import { storedLineSpace, storedPaperWidth, type PaperWidth } from '@/common/print/settings'
import type { Printer } from '@/platform/bluetooth'
import type { PrintData } from '../printedBill'
import type { Template } from '../template/template'
import { fitCells, wrap, type Piece } from './fitting'
import { tab, type Layout, type Row, type Style } from './rows'

interface Paper {
  /** In dots. */
  width: number
  dashes: number
  /** Where the columns of the goods table start; they are filled from the right. */
  stops: number[]
}

export const papers: Record<PaperWidth, Paper> = {
  58: { width: 384, dashes: 31, stops: [120, 200, 280] },
  80: { width: 576, dashes: 48, stops: [140, 280, 420] },
  110: { width: 832, dashes: 48, stops: [160, 340, 500] },
}

/** A change takes effect when the application is next started. */
let lineSpace: number | undefined

/** Sends a mode only when it changes: a printer takes no more than a thousand bytes in a second. */
function modeSetter(commands: Commands) {
  const set = new Map<(value: number) => void, number>()
  return ({ bold, size = 0, centred, underline, spacing }: Style) => {
    const wanted: [(value: number) => void, number][] = [
      [commands.bold, bold ? 1 : 0],
      [commands.setFontSize, size],
      [commands.setSelectJustification, centred ? 1 : 0],
      [commands.rowSpace, spacing ?? (lineSpace ??= storedLineSpace())],
      [commands.setUnderline, underline ? 1 : 0],
      [commands.setUnderline2, underline ? 1 : 0],
    ]
    for (const [command, value] of wanted) {
      if (set.get(command) !== value) command(value)
      set.set(command, value)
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
  // Who scans the code does not know the server that the picture was uploaded to.
  commands.setStoreQRCodeData(url.startsWith('/') ? location.origin + url : url)
  commands.setPrintQRCode()
  commands.setPrintAndFeed(40)
}

function printRow(commands: Commands, row: Row, paperWidth: PaperWidth, { width, dashes, stops }: Paper): void {
  switch (row.kind) {
    case 'text':
      return printText(commands, wrap(row.text, width, row.size), row.feed)
    case 'rule':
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

/** Prints bills in this layout. The promise is kept when the printer has taken the last byte. */
export const receiptWriter =
  (layout: Layout, ownPapers = papers): Writer =>
  (bill, template, printer) => {
    const paperWidth = storedPaperWidth()
    const commands = jpPrinter.createNew()
    const setMode = modeSetter(commands)
    commands.init()
    for (const row of layout(bill, template)) {
      setMode(row)
      printRow(commands, row, paperWidth, ownPapers[paperWidth])
    }
    commands.setPrintAndFeedRow(3)
    return sendToPrinter(commands.getData(), printer)
  }

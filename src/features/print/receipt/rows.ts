import type { PaperWidth } from '@/common/print/settings'
import type { PrintData } from '../printedBill'
import type { Font, Template } from '../template/template'

/** A receipt is a list of rows. `paper.ts` turns them into commands for the printer, `ReceiptRows.vue` draws them. */

export interface Style extends Partial<Font> {
  centred?: boolean
  /** The line spacing in dots. By default the one that the user has set. */
  spacing?: number
}

/** Where the cells of a row start, in dots, for each paper width. */
export type Stops = Record<PaperWidth, number[]>

export type Row = Style &
  (
    | { kind: 'text'; text: string; feed?: number; aboutGoods?: boolean }
    /** By default, the cells have the positions of the goods table. */
    | { kind: 'cells'; cells: string[]; stops?: Stops }
    | { kind: 'divider' }
    | { kind: 'code'; url: string; title: string }
    /** Shown on the screen, never printed. */
    | { kind: 'logo'; url: string }
  )

/** Turns a bill into the rows of its receipt, as its template says. */
export type Layout = (bill: PrintData, template: Template) => Row[]

export const text = (text: string, feed?: number): Row => ({ kind: 'text', text, feed })
/** A text whose colours and sizes stay together if they can. */
export const goodsText = (text: string): Row => ({ kind: 'text', text, aboutGoods: true })
export const cells = (cells: string[], stops?: Stops): Row => ({ kind: 'cells', cells, stops })
export const divider: Row = { kind: 'divider' }

/** The content of an empty cell in a row of totals. */
export const tab = '\t'

/** Applies a style to rows. What a row has set itself takes precedence. */
export const styled = (style: Style, rows: Row[]): Row[] => rows.map((row) => ({ ...style, ...row }))
export const inFont = ({ size, bold, underline }: Partial<Font>, rows: Row[]) =>
  styled({ size: Number(size) || 0, bold, underline }, rows)
export const bold = (...rows: Row[]) => styled({ bold: true }, rows)
export const centred = (...rows: Row[]) => styled({ centred: true }, rows)

/** The rows if the condition is met, else none. */
export const when = (condition: unknown, ...rows: Row[]) => (condition ? rows : [])

import type { PaperWidth } from '@/common/print/settings'
import type { PrintData } from '../printedBill'
import type { Font, Template } from '../template/template'

/** A receipt is a list of rows. `paper.ts` turns them into commands for the printer, `ReceiptRows.vue` draws them. */

export interface Style extends Partial<Font> {
  centred?: boolean
  /** In dots; without it the spacing that the user has set. */
  spacing?: number
}

/** For each paper, the dots at which the cells of a row start. */
export type Stops = Record<PaperWidth, number[]>

export type Row = Style &
  (
    | { kind: 'text'; text: string; feed?: number }
    /** Without stops, a label and the columns of the goods table. */
    | { kind: 'cells'; cells: string[]; stops?: Stops }
    | { kind: 'rule' }
    | { kind: 'code'; url: string; title: string }
    /** Only a screen shows it. */
    | { kind: 'logo'; url: string }
  )

/** Lays a bill out by its template. */
export type Layout = (bill: PrintData, template: Template) => Row[]

export const text = (text: string, feed?: number): Row => ({ kind: 'text', text, feed })
export const cells = (cells: string[], stops?: Stops): Row => ({ kind: 'cells', cells, stops })
export const rule: Row = { kind: 'rule' }

/** A cell under which nothing is summed. */
export const tab = '\t'

/** What a row says about its own style holds. */
export const styled = (style: Style, rows: Row[]): Row[] => rows.map((row) => ({ ...style, ...row }))
export const inFont = ({ size, bold, underline }: Partial<Font>, rows: Row[]) =>
  styled({ size: Number(size) || 0, bold, underline }, rows)
export const bold = (...rows: Row[]) => styled({ bold: true }, rows)
export const centred = (...rows: Row[]) => styled({ centred: true }, rows)

export const when = (condition: unknown, ...rows: Row[]) => (condition ? rows : [])

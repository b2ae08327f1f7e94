import { h } from 'vue'
import type { PrintData } from '../printedBill'
import type { Writer } from './paper'
import ReceiptPreview from './ReceiptPreview.vue'
import type { Layout } from './rows'

/** What differs between the preview pages of the groups of bill types. */
export interface PreviewDefinition {
  /** Reads the bill from the page parameters. */
  read: (params: Record<string, PrintData | undefined>) => PrintData | undefined
  /** The layout on the screen, which differs slightly from the printed one. */
  screen: Layout
  print: Writer
}

export const previewPage = (definition: PreviewDefinition) => () => h(ReceiptPreview, { definition })

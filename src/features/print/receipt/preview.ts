import { h } from 'vue'
import type { PrintData } from '../printedBill'
import type { Writer } from './paper'
import ReceiptPreview from './ReceiptPreview.vue'
import type { Layout } from './rows'

/** What the preview of a family of bills has of its own. */
export interface PreviewDefinition {
  /** The bill, from what the page was opened with. */
  read: (params: Record<string, PrintData | undefined>) => PrintData | undefined
  screen: Layout
  print: Writer
}

export const previewPage = (definition: PreviewDefinition) => () => h(ReceiptPreview, { definition })

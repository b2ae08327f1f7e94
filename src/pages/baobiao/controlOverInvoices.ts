/*
 * Lists invoice documents in tabs. A missing or non-numeric `currentIndex` opens the first tab.
 */
import { documentList } from '@/features/documents/documentList'
import { invoiceTabs } from '@/features/documents/finance'

export default documentList<{ currentIndex?: number; zhuangtai?: string }>(({ currentIndex, zhuangtai }) => ({
  tabs: () => invoiceTabs(zhuangtai),
  first: Number(currentIndex) || 0,
}))

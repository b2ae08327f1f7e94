/*
 * Lists production documents in tabs, built from the `zhuangtai` parameter and the opening value.
 */
import { documentList } from '@/features/documents/documentList'
import { productionTabs } from '@/features/documents/production'

export default documentList<{ title?: string; zhuangtai?: string }>(({ title, zhuangtai }) => ({
  title,
  tabs: (opening) => productionTabs(zhuangtai, opening),
}))

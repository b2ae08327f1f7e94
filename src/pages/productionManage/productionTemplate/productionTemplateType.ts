/*
 * Renders a category tree whose kind is chosen once, during setup, from the `from` parameter of
 * the page.
 */
import { templateCategories } from '@/features/production/templateRecords'
import CategoryTree from '@/features/record/CategoryTree.vue'
import { usePage } from '@/platform/page'
import { defineComponent, h } from 'vue'

export default defineComponent(() => {
  const kind = templateCategories(usePage<{ from?: string }>().params.from)
  return () => h(CategoryTree, { kind })
})

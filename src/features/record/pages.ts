/*
 * Turns a kind into a page component. Each function returns a wrapper whose setup function gives
 * back a render function, and that draws one generic component with the kind as its prop. The kind
 * is fixed when the page is defined, so pages made from different kinds share the same component.
 */
import { defineComponent, h } from 'vue'
import type { CategoryKind } from './categoryKind'
import CategoryTree from './CategoryTree.vue'
import type { RecordKind } from './recordKind'
import RecordEditor from './RecordEditor.vue'
import RecordList from './RecordList.vue'
import RecordView from './RecordView.vue'
import type { ShortKind } from './shortKind'
import ShortList from './ShortList.vue'

/** Make a page from the definition of a kind of records or categories. */
export const recordList = (kind: RecordKind) => defineComponent(() => () => h(RecordList, { kind }))
export const recordEditor = (kind: RecordKind) => defineComponent(() => () => h(RecordEditor, { kind }))
export const recordView = (kind: RecordKind) => defineComponent(() => () => h(RecordView, { kind }))
export const categoryTree = (kind: CategoryKind) => defineComponent(() => () => h(CategoryTree, { kind }))
export const shortList = (kind: ShortKind) => defineComponent(() => () => h(ShortList, { kind }))

import { defineComponent, h } from 'vue'
import type { ReportDefinition, ReportView } from './definition'
import ReportList from './ReportList.vue'
import ReportViews from './ReportViews.vue'

/** Makes the page of a report from its definition, or from those of its views. */
export const reportList = (definition: ReportDefinition) => defineComponent(() => () => h(ReportList, { definition }))
export const reportViews = (views: ReportView[], usual?: ReportView) =>
  defineComponent(() => () => h(ReportViews, { views, usual }))

import { defineComponent, h } from 'vue'
import type { ReportDefinition, ReportView } from './definition'
import ReportList from './ReportList.vue'
import ReportViews from './ReportViews.vue'

/** Makes the page of a report from its definition. */
export const reportList = (definition: ReportDefinition) => defineComponent(() => () => h(ReportList, { definition }))

/** Makes the page of a report with several views. It opens with `defaultView`, unless its parameters name another. */
export const reportViews = (views: ReportView[], defaultView?: ReportView) =>
  defineComponent(() => () => h(ReportViews, { views, defaultView }))

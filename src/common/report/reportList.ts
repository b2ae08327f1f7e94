import { defineComponent, h } from 'vue'
import type { ReportDefinition } from './definition'
import ReportList from './ReportList.vue'

/** The page of a report that needs nothing beyond its definition. */
export const reportList = (definition: ReportDefinition) => defineComponent(() => () => h(ReportList, { definition }))

import { usePage } from '@/platform/page'
import { defineComponent, h } from 'vue'
import DocumentList from './DocumentList.vue'

type Props = InstanceType<typeof DocumentList>['$props']

/** The page of a list that needs nothing beyond its tabs, which follow from what it was opened with. */
export const documentList = <P>(propsOf: (params: P) => Props) =>
  defineComponent(() => {
    const props = propsOf(usePage<P>().params)
    return () => h(DocumentList, props)
  })

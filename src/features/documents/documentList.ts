import { usePage } from '@/platform/page'
import { defineComponent, h } from 'vue'
import DocumentList from './DocumentList.vue'

type Props = InstanceType<typeof DocumentList>['$props']

/** Makes the page of a document list. `propsOf` derives its tabs from the parameters of the page. */
export const documentList = <P>(propsOf: (params: P) => Props) =>
  defineComponent(() => {
    const props = propsOf(usePage<P>().params)
    return () => h(DocumentList, props)
  })

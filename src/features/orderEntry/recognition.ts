import { postAction, reasonOr, type Reply, RequestFailed, SignedOut } from '@/common/http/interface'
import { showText } from '@/common/utils/toast'
import type { RecognisedRow } from '@rules/recognisedOrder'
import { onUnmounted, ref } from 'vue'

export type Analysis = Reply<{ items?: RecognisedRow[] | null; text?: string } | null>

/** What the tabs for speech, pictures and text emit to their page. */
export interface Recognised {
  list: RecognisedRow[]
  from: '语音' | '图片' | '文本'
  /** What was said, pictured or written. */
  text?: string
}

export const analyseText = (param: string): Promise<Analysis> => postAction('/gptAnalysis/textAnalysis', { param })

/** Shared by the three tabs: runs a recognition and then hands over its rows or shows why it failed. */
export function useRecognition(from: Recognised['from'], handOver: (recognised: Recognised) => void) {
  const submitting = ref(false)
  let unmounted = false
  onUnmounted(() => (unmounted = true))

  /** `work` resolves to undefined if it has already shown an error message. */
  async function recognise(work: () => Promise<Analysis | void>) {
    submitting.value = true
    try {
      const analysis = await work()
      if (unmounted || !analysis) return
      const { items, text } = analysis.result ?? {}
      if (analysis.code === 200) handOver({ list: items ?? [], from, text })
      else showText(reasonOr(analysis.message, '识别失败，请重试'))
    } catch (error) {
      if (!(error instanceof RequestFailed) || error instanceof SignedOut) throw error
      if (!unmounted) showText(error.message)
    } finally {
      submitting.value = false
    }
  }

  return { submitting, recognise }
}

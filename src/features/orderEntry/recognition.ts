import { postAction, reasonOr, type Reply, RequestFailed, SignedOut } from '@/common/http/interface'
import { showText } from '@/common/utils/toast'
import type { RecognisedRow } from '@rules/order'
import { onUnmounted, ref } from 'vue'

export type Analysis = Reply<{ items?: RecognisedRow[] | null } | null>

/** What a tab hands to its page. */
export interface Recognised {
  list: RecognisedRow[]
  from: '语音' | '图片' | '文本'
}

export const analyseText = (param: string): Promise<Analysis> => postAction('/gptAnalysis/textAnalysis', { param })

/** What the three ways of entry share: the wait, and its end in rows or in a message. */
export function useRecognition(from: Recognised['from'], handOver: (recognised: Recognised) => void) {
  const submitting = ref(false)
  let left = false
  onUnmounted(() => (left = true))

  /** Work that answers nothing has told the user why. */
  async function recognise(work: () => Promise<Analysis | void>) {
    submitting.value = true
    try {
      const analysis = await work()
      if (left || !analysis) return
      if (analysis.code === 200) handOver({ list: analysis.result?.items ?? [], from })
      else showText(reasonOr(analysis.message, '识别失败，请重试'))
    } catch (error) {
      if (!(error instanceof RequestFailed) || error instanceof SignedOut) throw error
      if (!left) showText(error.message)
    } finally {
      submitting.value = false
    }
  }

  return { submitting, recognise }
}

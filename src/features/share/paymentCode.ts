import { getAction } from '@/common/http/interface'
import { getAccountBookId } from '@/common/utils/session'
import { showText } from '@/common/utils/toast'
import { ref } from 'vue'

export const collectionCode = 1

/** The picture of the code with which the business collects money, and whether it has yet to apply for one. */
export function usePaymentCode() {
  const paymentCode = ref<string[]>([])
  const paymentApply = ref(true)

  async function getApplyState() {
    const { success, message, result } = await getAction<{ requestType: unknown; qrCode?: string }[] | null>(
      '/hmxRequestForm/hmxRequestForm/accountInfo',
      { accountBookId: getAccountBookId() },
    )
    if (!success) return showText(message)
    const application = result?.find(({ requestType }) => Number(requestType) === collectionCode)
    paymentApply.value = !application
    paymentCode.value = application?.qrCode ? [application.qrCode] : []
  }
  getApplyState()

  return { paymentCode, paymentApply }
}

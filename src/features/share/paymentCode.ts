import { getAction } from '@/common/http/interface'
import { getAccountBookId } from '@/common/utils/session'
import { showText } from '@/common/utils/toast'
import { ref } from 'vue'

/** The `requestType` of an application for a collection code. */
export const collectionCode = 1

/** The picture of the QR code with which partners pay the business, and whether it can still apply for one. */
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

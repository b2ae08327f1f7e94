import { getAction, postAction } from '@/common/http/interface'
import { getAccountBookId } from '@/common/utils/session'
import { showText } from '@/common/utils/toast'

/** A business that may collect online asks the partner to pay the bill that it shares with him. */

const path = '/hmxShareOrderPaymentOrders/hmxShareOrderPaymentOrders'

interface PaymentOrder {
  orderId: string
  orderType: number
  orderMoney: number
}

/** Each of its steps answers the number of the bill's payment order: empty where none is known, nothing on a refusal. */
export function usePaymentOrders() {
  /** By bill: the server tells a number only when it makes the order. */
  const shareOrderNumbers = new Map<string, string>()
  const known = (orderId: string) => shareOrderNumbers.get(orderId) ?? ''

  async function addShareOrder(order: PaymentOrder) {
    const body = { accountBookId: getAccountBookId(), ...order }
    const { success, message, result } = await postAction<{ orderNumber?: string } | null>(`${path}/add`, body)
    if (!success) return void showText(message)
    shareOrderNumbers.set(order.orderId, result?.orderNumber ?? '')
    return known(order.orderId)
  }

  async function getPaymentStatus(order: PaymentOrder) {
    const { orderId, orderType } = order
    const { success, message, result } = await getAction(`${path}/orderPaymentStatus`, { orderId, orderType })
    if (!success) return void showText(message)
    return result ? known(orderId) : addShareOrder(order)
  }

  async function getShareOrder(order: PaymentOrder): Promise<string | undefined> {
    const { code, message, result } = await getAction('/hmxRequestForm/hmxRequestForm/getAuditStatusByAccountBookId', {
      accountBookId: getAccountBookId(),
    })
    if (code !== 200) return void showText(message)
    return result ? getPaymentStatus(order) : known(order.orderId)
  }

  return { getShareOrder }
}

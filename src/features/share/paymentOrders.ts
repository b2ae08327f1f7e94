import { getAction, postAction } from '@/common/http/interface'
import { getAccountBookId } from '@/common/utils/session'
import { showText } from '@/common/utils/toast'

/** Payment orders, with which a partner can pay a shared bill online if the business may collect payments. */

const path = '/hmxShareOrderPaymentOrders/hmxShareOrderPaymentOrders'

interface PaymentOrder {
  orderId: string
  orderType: number
  orderMoney: number
}

/** Each step returns the number of the bill's payment order: '' if none is known, undefined after an error message. */
export function usePaymentOrders() {
  /** Numbers by bill id. They are kept here because the server returns a number only when it creates the order. */
  const shareOrderNumbers = new Map<string, string>()
  const numberOf = (orderId: string) => shareOrderNumbers.get(orderId) ?? ''

  async function addShareOrder(order: PaymentOrder) {
    const body = { accountBookId: getAccountBookId(), ...order }
    const { success, message, result } = await postAction<{ orderNumber?: string } | null>(`${path}/add`, body)
    if (!success) return void showText(message)
    shareOrderNumbers.set(order.orderId, result?.orderNumber ?? '')
    return numberOf(order.orderId)
  }

  async function getPaymentStatus(order: PaymentOrder) {
    const { orderId, orderType } = order
    const { success, message, result } = await getAction(`${path}/orderPaymentStatus`, { orderId, orderType })
    if (!success) return void showText(message)
    return result ? numberOf(orderId) : addShareOrder(order)
  }

  async function getShareOrder(order: PaymentOrder): Promise<string | undefined> {
    const { code, message, result } = await getAction('/hmxRequestForm/hmxRequestForm/getAuditStatusByAccountBookId', {
      accountBookId: getAccountBookId(),
    })
    if (code !== 200) return void showText(message)
    return result ? getPaymentStatus(order) : numberOf(order.orderId)
  }

  return { getShareOrder }
}

import { getAction, postAction } from '@/common/http/interface'
import { showModalSingle, showText } from '@/common/utils/toast'
import { billTypes } from '@rules/bill/numbers'

/** The settings for the web page on which a partner sees a shared bill. The server stores them for each bill. */

/** The bill to share. `billId` may have several ids, separated by commas; `share` is the number of a payment order. */
export interface SharedQuery {
  billId?: string
  billType?: string
  orderType?: string | number
  share?: string
}

type Option = 'showTotalMountOwned' | 'clientMessage' | 'clientConfirm' | 'showPaymentQrCode' | 'showMiniProgramQrCode'
export type ShareSetting = Record<Option, boolean> &
  Record<'merchantName' | 'merchantNumber' | 'miniProgramQrCode', string>

export const settingOf = (stored: Partial<ShareSetting> = {}): ShareSetting => ({
  showTotalMountOwned: Boolean(stored.showTotalMountOwned),
  clientMessage: Boolean(stored.clientMessage),
  clientConfirm: Boolean(stored.clientConfirm),
  showPaymentQrCode: Boolean(stored.showPaymentQrCode),
  showMiniProgramQrCode: Boolean(stored.showMiniProgramQrCode),
  merchantName: stored.merchantName ?? '',
  merchantNumber: stored.merchantNumber ?? '',
  miniProgramQrCode: stored.miniProgramQrCode ?? '',
})

/** Only a delivery can be paid from the shared page. */
export const isDelivery = ({ orderType }: SharedQuery) => Number(orderType) === billTypes.delivery

/** Without the stored settings, the defaults must not be saved: rejects if there is no reply, and shows a refusal. */
export async function getConfig({ billId = '', orderType }: SharedQuery): Promise<ShareSetting | undefined> {
  const query = { orderId: String(billId).split(',')[0], orderType }
  const path = '/hmxOrderRecord/hmxOrderRecord/getConfig'
  const { code, message, result } = await getAction<ShareSetting | null>(path, query)
  return code === 200 ? settingOf(result ?? {}) : void showText(message)
}

/** Returns an error message if the settings cannot be saved. */
async function refusalOf(query: SharedQuery, setting: ShareSetting): Promise<string | undefined> {
  if (isDelivery(query) && setting.showPaymentQrCode) {
    const { success, result } = await getAction('/hmxBank/hmxBank/existOnlinePaymentCollectionBank', {})
    if (!success || !result) return '线上收款账户不存在，无法显示收款码！'
    if (!setting.merchantNumber || !setting.merchantName) return '展示收款码时，商户名称或商户号不能为空！'
  }
  if (setting.showMiniProgramQrCode && !setting.miniProgramQrCode) return '展示小程序商城码时，小程序商城码不能为空！'
}

const refuse = (content: string) => void showModalSingle({ title: '提示', content, confirmText: '知道了' })

const billQuery = ({ billId, billType, orderType, share = '' }: SharedQuery) =>
  `billId=${billId}&billType=${billType}&orderType=${orderType}&share=${share}&tip=1`

async function addFromVnlc(query: SharedQuery, setting: ShareSetting) {
  const body = { orderId: query.billId, orderType: String(query.orderType), ...setting }
  const { success, message, result } = await postAction<string | null>(
    '/hmxjxcsharebill/hmxJxcShareBill/addFromVnlc',
    body,
  )
  if (!success) return refuse(message ?? '')
  const shareId = result?.split('shareId=').at(-1)
  return shareId ? `shareId=${shareId}&tip=vnlc` : billQuery(query)
}

async function editConfig(query: SharedQuery, setting: ShareSetting) {
  const miniProgramQrCode = setting.miniProgramQrCode.startsWith('data:') ? '' : setting.miniProgramQrCode
  const { success, message } = await postAction('/hmxOrderRecord/hmxOrderRecord/editConfig', {
    orderId: query.billId,
    orderType: String(query.orderType),
    hmxShareOrderConfig: { ...setting, paymentQrCode: '', miniProgramQrCode },
  })
  return success ? billQuery(query) : void showText(message)
}

/** Returns the query with which the mini program finds the shared bill. Undefined after an error message. */
export async function saveSetting(query: SharedQuery, setting: ShareSetting): Promise<string | undefined> {
  const refusal = await refusalOf(query, setting)
  if (refusal) return refuse(refusal)
  return (isDelivery(query) ? addFromVnlc : editConfig)(query, setting)
}

import { BASE_URL } from '@/common/http/config'
import { getAction, postAction, reasonOr, sessionHeaders } from '@/common/http/interface'
import { showText } from '@/common/utils/toast'
import { asDataAddress } from '@/platform/files'
import { delays, timeLimit } from '@/platform/timing'
import type { SharedBill } from '@rules/bill/shared'
import type { Partner } from './sharedBill'

/** What the server adds to a shared bill. */

export async function readPartner(id: unknown): Promise<Partner | undefined> {
  const { success, message, result } = await getAction<Partner>('/hmxCompany/hmxCompany/queryById', { id })
  if (success) return result
  showText(message)
}

/** A picture of another origin cannot be drawn into one of our own, so the server hands over its bytes. */
export async function readLogo(url: string): Promise<string> {
  if (!url) return ''
  const headers = { 'Content-Type': 'application/json', 'Hmx-Experience-User': sessionHeaders()['Hmx-Experience-User'] }
  try {
    const address = `${BASE_URL}/sys/common/getImageContentByUrl?${new URLSearchParams({ url })}`
    const response = await fetch(address, { headers, signal: timeLimit(delays.logo) })
    const content = await response.blob()
    if (!response.ok || content.type.includes('json')) return url
    return await asDataAddress(new Blob([content], { type: 'image/jpeg' }))
  } catch {
    return url
  }
}

const workbookType = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'

/** Nothing when the server refuses; the user then knows why. */
export async function readWorkbook(bill: SharedBill): Promise<Blob | undefined> {
  const { success, message, result } = await postAction<string>('/documentsShare/documentsShare/excelExport', bill)
  if (!success) return void showText(reasonOr(message, '文件生成失败，请重试'))
  const bytes = Uint8Array.from(atob(result.replace(/^data:.*?,/, '')), (sign) => sign.charCodeAt(0))
  return new Blob([bytes], { type: workbookType })
}

import { BASE_URL } from '@/common/http/config'
import { postAction, reasonOr, sessionHeaders } from '@/common/http/interface'
import { showText } from '@/common/utils/toast'
import { asDataAddress } from '@/platform/files'
import { delays, timeLimit } from '@/platform/timing'
import type { SharedBill } from '@rules/bill/shared'

/** Requests for what a shared bill needs from the server. */

/** Loads the logo through the server, because browsers do not export a canvas with pictures of another origin. */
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

/** Lets the server create the spreadsheet of a bill. After a refusal, shows its message and returns undefined. */
export async function readWorkbook(bill: SharedBill): Promise<Blob | undefined> {
  const { success, message, result } = await postAction<string>('/documentsShare/documentsShare/excelExport', bill)
  if (!success) return void showText(reasonOr(message, '文件生成失败，请重试'))
  const bytes = Uint8Array.from(atob(result.replace(/^data:.*?,/, '')), (sign) => sign.charCodeAt(0))
  return new Blob([bytes], { type: workbookType })
}

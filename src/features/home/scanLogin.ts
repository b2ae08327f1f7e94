import { postAction } from '@/common/http/interface'
import { showToastNoIcon } from '@/common/utils/util'
import { confirms, showToast, withLoading } from '@/platform/dialogs'
import { scanWithCamera } from '@/platform/scanner'

/** The value of a URL parameter, without decoding it. */
const extractUrlParam = (text: string, name: string) => new RegExp(`[?&]${name}=([^&]*)`).exec(text)?.[1] ?? null

async function handleLogin(scanned: string): Promise<void> {
  const request = { code: extractUrlParam(scanned, 'code'), ip: extractUrlParam(scanned, 'ip'), loginType: 1 }
  const { success, message } = await withLoading(postAction('/sys/scanCodeLogin', request), '正在登录')
  showToast(success ? '登录成功' : message, undefined, success ? 'success' : undefined)
}

/** Signs the user in on another device by scanning the code that it shows. */
export async function handleScan(): Promise<void> {
  const scanned = await scanWithCamera().catch(() => undefined)
  if (!scanned) return showToastNoIcon('扫码失败')
  const confirmed = await confirms({
    title: '扫码成功',
    content: '是否使用该账号登录？',
    confirmText: '登录',
  })
  if (confirmed) await handleLogin(scanned)
  else showToastNoIcon('已取消登录')
}

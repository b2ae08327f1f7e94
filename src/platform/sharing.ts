import { copyText } from './clipboard'
import { showToast } from './dialogs'
import { download } from './files'
import { delays } from './timing'

/** Shares files and links with other applications, through the share sheet of the phone (Web Share API). */

/** Opens the share sheet. Returns false if the browser cannot share this content. */
function openShareSheet(content: ShareData): boolean {
  if (!navigator.canShare?.(content)) return false
  navigator.share(content).catch((reason) => console.warn(reason))
  return true
}

export function shareFile(file: File, title: string): void {
  if (openShareSheet({ title, files: [file] })) return
  download(file, file.name)
  showToast('浏览器不能直接分享，请从手机的下载里发送', delays.noticeToast)
}

type WebPage = Record<'url' | 'title' | 'text' | 'thumbnail', string>

/** Shares a link. Only a native share service shows the thumbnail; the share sheet of a browser cannot. */
export async function shareLink(page: WebPage): Promise<void> {
  const service = shareService('weixin')
  if (service?.sharePage) return service.sharePage(page)
  if (!openShareSheet(page) && (await copyText(page.url)))
    showToast('浏览器不能直接分享，链接已复制', delays.noticeToast)
}

interface ShareService {
  id: string
  launchMiniProgram(program: { id: string; type: string; path: string }): void
  sharePage?(page: WebPage): void
}

declare global {
  /** Native share services. A native app around this one sets them before it starts; browsers have none. */
  var shareServices: ShareService[] | undefined
}

export const shareService = (id: string) => globalThis.shareServices?.find((service) => service.id === id)

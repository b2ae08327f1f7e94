import { miniProgramId } from '@/common/http/config'
import { shareService } from '@/platform/sharing'
import { getAccountBookId } from './session'
import { showModalSingle } from './toast'

const released = '0'

/** Opens the page of the chat application's mini program on which a partner reads shared bills. */
export function wechatMiniShare(query: string): void {
  const path = `/pages/share/index?accountBookId=${getAccountBookId()}&${query}`
  const service = shareService('weixin')
  if (service) service.launchMiniProgram({ id: miniProgramId, type: released, path })
  else showModalSingle({ content: '当前环境不支持微信操作!' })
}

import { getAction, type Page } from '@/common/http/interface'
import {
  downloadPackage,
  installPackage,
  openAddress,
  platformCode,
  removePackage,
  updatePackage,
  versionCode,
} from '@/platform/device'
import { showDialog, showToast } from '@/platform/dialogs'
import { storage } from '@/platform/storage'
import { delays } from '@/platform/timing'
import { watch } from 'vue'

/** Offers a new version of the application, downloads and installs it. */

export interface Update {
  platform: number | string
  versionNumber: number | string
  updateContent: string
  isForcedUpdate: number
  updateLink: string
}

/** The version that the server offers for this platform. Undefined if there is none or the request fails. */
export async function publishedUpdate(): Promise<Update | undefined> {
  const reply = await getAction<Page<Update>>('/hmxappupdates/hmxAppUpdates/list').catch(() => undefined)
  const updates = (reply?.success && reply.result?.records) || []
  return updates.filter(({ platform }) => Number(platform) === platformCode()).at(-1)
}

export const isNewer = (update: Update) => Number(update.versionNumber) > versionCode

const forgetUpdate = () =>
  ['update_installing_version', 'update_download_id', 'update_downloading'].forEach(storage.remove)

/** Checks for a new version. Called each time the application comes to the foreground. */
export async function checkVersionCode(): Promise<void> {
  const update = await publishedUpdate()
  if (!update) return
  if (isNewer(update)) await checkHasUninstalledApk()
  else forgetUpdate()
}

/** Continues an update that the user has accepted. Without one, checks for a new version. */
export async function checkHasUninstalledApk(): Promise<void> {
  const state = updatePackage.value?.state
  if (state === 'downloading' && storage.get('update_downloading'))
    return showToast('更新包下载中，完成后自动安装', delays.updateToast)
  if (state === 'ready' && Number(storage.get('update_installing_version') ?? 0) > versionCode) return installApk()
  removePackage()
  forgetUpdate()
  await getVersionCode()
}

let asking = false

/** Asks the user whether to update. Does not ask again while the question is open. */
export async function getVersionCode(): Promise<void> {
  const update = await publishedUpdate()
  if (asking || !update || !isNewer(update)) return
  asking = true
  const accepted = await showDialog({
    title: '版本更新',
    content: update.updateContent,
    confirmText: '立即更新',
    showCancel: Number(update.isForcedUpdate) !== 1,
  })
  asking = false
  if (accepted) versionUpdate(update)
}

export function versionUpdate({ versionNumber, updateLink }: Update): void {
  storage.set('update_installing_version', versionNumber)
  if (platformCode() === 2) openAddress(updateLink)
  else startUpdate(updateLink)
}

export function startUpdate(address: string): void {
  const id = downloadPackage(address)
  if (!id) return
  storage.set('update_download_id', id)
  storage.set('update_downloading', 'true')
  showToast('已开始后台下载', delays.noticeToast)
}

watch(updatePackage, (current) => {
  if (!current || current.id !== storage.get('update_download_id')) return
  if (current.state === 'ready') void installApk()
  if (current.state === 'failed') giveUp('更新包下载失败，请重试')
})

function giveUp(reason: string): void {
  forgetUpdate()
  showToast(reason)
}

export async function installApk(): Promise<void> {
  if (updatePackage.value?.state !== 'ready') return giveUp('安装包不存在，请重新下载')
  await installPackage().catch(() => giveUp('安装失败，请重试'))
}

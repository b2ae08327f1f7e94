import { version } from '../../package.json'
import { shallowRef } from 'vue'
import { showDialog, showToast } from './dialogs'
import { delays, wait } from './timing'

export const versionName = version
/** 1.2.3 is 10203. */
export const versionCode = version.split('.').reduce((code, part) => code * 100 + Number(part), 0)

/** An iPad calls itself a Mac, but has a touch screen. */
const onIos = () =>
  /iPhone|iPad|iPod/.test(navigator.userAgent) ||
  (/Macintosh/.test(navigator.userAgent) && navigator.maxTouchPoints > 1)

/** Everything but an iPhone or iPad counts as Android. */
export const platformName = () => (onIos() ? 'ios' : 'android')
export const platformCode = () => (onIos() ? 2 : 1)

/** Opens a web address outside the application; whatever else a record may hold there is refused. */
export function openAddress(address: string): void {
  if (/^https?:\/\//i.test(address)) window.open(address, '_blank', 'noopener')
  else showToast('这个链接无法打开')
}

/** A browser does not say whether another application is installed: false when this page is still in front a little later. */
export async function openApplication(address: string): Promise<boolean> {
  location.assign(address)
  await wait(delays.otherApplication)
  return document.hidden || !document.hasFocus()
}

/** The room that the application has: on a desk screen, its column. */
export const screenSize = () => document.getElementById('app')!.getBoundingClientRect()

/** The package of a newer version, which the device fetches or has fetched. */
export interface UpdatePackage {
  id: string
  state: 'downloading' | 'ready' | 'failed'
  received: number
  /** 0 while it is not known. */
  total: number
}

/** A device that can install packages. It holds one at a time, also while the application is closed. */
interface PackageInstaller {
  /** Reports the package at once, and again after each change. */
  follow(report: (current: UpdatePackage | undefined) => void): void
  /** Fetches a package in place of the one before and returns its id. An interrupted download goes on by itself. */
  download(address: string): string
  /** Hands the package to the system, after checking that it has the publisher's signature. */
  install(): Promise<void>
  remove(): void
}

declare global {
  /** Set before the application starts, by a device that has one; no browser does. */
  var packageInstaller: PackageInstaller | undefined
}

const installer = globalThis.packageInstaller

export const updatePackage = shallowRef<UpdatePackage>()
installer?.follow((current) => (updatePackage.value = current))

/** Returns the id of the download, or nothing when the device does not follow it; the user then knows why. */
export function downloadPackage(address: string): string | undefined {
  if (!/^https:\/\//i.test(address)) return void showToast('安装包的地址不安全，无法下载')
  if (installer) return installer.download(address)
  openAddress(address)
  void showDialog({
    title: '版本更新',
    content: '安装包由浏览器下载。浏览器不能安装应用，请在下载完成后打开安装包。',
    confirmText: '知道了',
  })
}

export const installPackage = async () => installer?.install()
export const removePackage = () => installer?.remove()

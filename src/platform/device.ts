import { version } from '../../package.json'
import { shallowRef } from 'vue'
import { showDialog, showToast } from './dialogs'
import { delays, wait } from './timing'

export const versionName = version
/** The version of the application as a number that can be compared: 10203 for 1.2.3. */
export const versionCode = version.split('.').reduce((code, part) => code * 100 + Number(part), 0)

/** Whether this is an iPhone or iPad. An iPad has the user agent of a Mac, but a touch screen. */
const onIos = () =>
  /iPhone|iPad|iPod/.test(navigator.userAgent) ||
  (/Macintosh/.test(navigator.userAgent) && navigator.maxTouchPoints > 1)

/** The platform of the phone. Every device but an iPhone or iPad counts as Android. */
export const platformName = () => (onIos() ? 'ios' : 'android')
export const platformCode = () => (onIos() ? 2 : 1)

/** The `inputmode` for figures that are seldom negative. The decimal keyboard of iPhones has no minus sign. */
export const signedKeyboard = () => (onIos() ? 'text' : 'decimal')

/** Opens a web address in a new tab. Other schemes, such as `javascript:`, are refused, since users enter addresses. */
export function openAddress(address: string): void {
  if (/^https?:\/\//i.test(address)) window.open(address, '_blank', 'noopener')
  else showToast('这个链接无法打开')
}

/**
 * Opens another application by its URL scheme. Browsers do not tell whether it is installed, so this returns false if
 * our page still has the focus a little later.
 */
export async function openApplication(address: string): Promise<boolean> {
  location.assign(address)
  await wait(delays.otherApplication)
  return document.hidden || !document.hasFocus()
}

/** The position and size of the application, which on a desktop screen is a column in the middle. */
export const screenSize = () => document.getElementById('app')!.getBoundingClientRect()

/** The download of an installation package with a new version of the application. */
export interface UpdatePackage {
  id: string
  state: 'downloading' | 'ready' | 'failed'
  received: number
  /** The size of the package; 0 while it is unknown. */
  total: number
}

/** Native installer for updates. It keeps one package at a time, and downloads even while the application is closed. */
interface PackageInstaller {
  /** Calls `report` with the state of the package, now and after each change. */
  follow(report: (current: UpdatePackage | undefined) => void): void
  /** Downloads a package, which replaces the previous one, and returns its id. Interrupted downloads are resumed. */
  download(address: string): string
  /** Checks the signature of the package, and starts its installation by the operating system. */
  install(): Promise<void>
  remove(): void
}

declare global {
  /** Set by a native app around this one before it starts; browsers have none. */
  var packageInstaller: PackageInstaller | undefined
}

const installer = globalThis.packageInstaller

export const updatePackage = shallowRef<UpdatePackage>()
installer?.follow((current) => (updatePackage.value = current))

/** Downloads an update. Returns the id of the download, or undefined if it cannot be tracked; the user is told why. */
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
